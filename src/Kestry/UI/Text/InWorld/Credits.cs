using System.Globalization;
using System.Xml;
using System.Xml.Linq;
using Kestry.TouchInput;
using Kestry.UI.Scrollers;

namespace Kestry.UI.Components.Text;

public enum CreditsTextType { SectionTitle, Heading, Name, Copyright, Image }

public delegate void OnCreditsOverDelegate();

/// <summary>A line of the credits: a text, or one of the pictures.</summary>
public record struct CreditsInfo(string Text, CreditsTextType TextType, int ImageIndex = 0)
{
    public void AddText(string text, CreditsTextType type) => (Text, TextType) = (text, type);
    public void AddImage(int index) => (ImageIndex, TextType) = (index, CreditsTextType.Image);
}

/// <summary>Those who made all this, rising through a window. A finger can hold, drag and fling the roll.</summary>
public class Credits : Component, ITouchable
{
    public const string SectionElementTag = "section", TextElementTag = "text", TypeElementTag = "type";

    private const float LineGap = 1.5f, PictureGap = 1.2f;
    private const int MaxShown = 100;

    [Authored] public string FileName = "";
    [Authored] public SceneObject? CreditsTextLineObj;
    [Authored] public Transform? TopLimitTransform;
    [Authored] public Transform? BottomLimitTransform;
    [Authored] public Transform? TopClipLimitTransform;
    [Authored] public Transform? BottomClipLimitTransform;
    [Authored] public float ScrollSpeed = 50;
    [Authored] public float SectionNameTextSize = 10;
    [Authored] public float HeadingTextSize = 10;
    [Authored] public float NameTextSize = 10;
    [Authored] public float CopyrightTextSize = 10;
    [Authored] public Color TextColor = Color.White;
    [Authored] public bool IsAutoScroll;
    [Authored] public bool IsLooping;
    [Authored] public Shader? ClippingTextMeshShader;
    [Authored] public Shader? ClippingImageShader;
    [Authored] public SceneObject[] ImageObjects = [];
    [Authored] public TouchPriority TouchPriority = TouchPriority.Interface6;

    private readonly List<SceneObject> _shown = [];          // from the top
    private List<CreditsInfo>? _lines;
    private int _next;
    private bool _isRolling;
    private readonly Fling _fling = new();
    private TouchableComponent? _touchable;

    public OnCreditsOverDelegate? OnCreditsOver { get; set; }

    // ---- Life ----

    protected override void OnStart()
    {
        _touchable = new TouchableComponent(this, swallowsTouches: false);
        _touchable.RegisterTouchComponent(TouchPriority);
    }

    protected override void OnDestroyed()
    {
        _touchable?.UnregisterTouchComponent();
        (_touchable, OnCreditsOver, _lines) = (null, null, null);
        _shown.Clear();
    }

    protected override void Update()
    {
        if (_isRolling) Roll();
        else if (_fling.IsGliding)
        {
            Move(_fling.Glide());
            RollOn();
        }
    }

    /// <summary>Begins with the first line. Without any it is over at once, and does not begin again.</summary>
    public void StartCredits(OnCreditsOverDelegate? creditsOverCallBack)
    {
        FlushCredits();
        _lines ??= Read();
        _next = 0;
        while (_next < _lines.Count && (_next < MaxShown || !IsAutoScroll)) AddLine(isFirstLayout: true);      // only a roll that rises has room for more later
        if (_shown.Count == 0) Guard.CallEach(creditsOverCallBack, static listener => listener());
        else (OnCreditsOver, _isRolling) = (creditsOverCallBack, IsAutoScroll);
    }

    public void FlushCredits()
    {
        _isRolling = false;
        _fling.Stop();
        foreach (var line in _shown) Objects.DestroyNow(line);
        _shown.Clear();
    }

    private void End()
    {
        var over = OnCreditsOver;
        (OnCreditsOver, _isRolling) = (null, false);
        Guard.CallEach(over, static listener => listener());
        if (IsLooping && _lines is not null && _shown.Count == 0) StartCredits(over);    // unless whoever was told has begun it anew, or ended it
    }

    // ---- The file ----

    private List<CreditsInfo> Read()
    {
        if (Resources.Load<TextAsset>("XML/Credits/EN/" + FileName) is not { } file) return [];
        try
        {
            var root = XDocument.Parse(file.Text).Root!;
            var sections = root.Elements(SectionElementTag).ToList();
            return [.. (sections.Count > 0 ? sections.Elements(TextElementTag) : root.Elements(TextElementTag)).Select(Read)];
        }
        catch (XmlException e)
        {
            Log.Warning($"The credits \"{FileName}\" cannot be read, nobody is named: {e.Message}", this);
            return [];
        }
    }

    private static CreditsInfo Read(XElement text) => text.Attribute(TypeElementTag)?.Value switch
    {
        "sectionTitle" => new(text.Value, CreditsTextType.SectionTitle),
        "heading" => new(text.Value, CreditsTextType.Heading),
        "copyright" => new(text.Value, CreditsTextType.Copyright),
        "image" => new("", CreditsTextType.Image, int.TryParse(text.Value, NumberStyles.Integer, CultureInfo.InvariantCulture, out int index) ? index : -1),
        _ => new(text.Value, CreditsTextType.Name)
    };

    public void ConsoleLog()
    {
        var rule = new string('-', 47);
        foreach (var line in _lines ?? []) Log.Info($"{rule}\n|----- Type: {line.TextType}\n|------- Text : {line.Text}\n{rule}");
    }

    // ---- Lines ----

    private void AddLine(bool isFirstLayout)
    {
        var info = _lines![_next++];
        if (Make(info) is not { } line) return;
        float height = HeightOf(line), y;
        if (_shown.Count == 0) y = (IsAutoScroll || !isFirstLayout ? BottomLimitTransform : TopLimitTransform)?.Position.Y ?? Transform.Position.Y;
        else if (!isFirstLayout) y = _shown[^1].Transform.Position.Y - height * LineGap;
        else y = _shown[^1].Transform.Position.Y - HeightOf(_shown[^1]) - (info.TextType == CreditsTextType.Heading ? height : 0);
        line.Transform.Position = line.Transform.Position with { Y = y };
        _shown.Add(line);
    }

    private SceneObject? Make(CreditsInfo info)
    {
        bool isPicture = info.TextType == CreditsTextType.Image;
        var template = !isPicture ? CreditsTextLineObj : info.ImageIndex >= 0 && info.ImageIndex < ImageObjects.Length ? ImageObjects[info.ImageIndex] : null;
        if (template == null) return null;
        var line = Objects.Copy(template, Transform).KeepOutOfCopies();
        line.Transform.LocalPosition = Vector3.Zero;
        line.Layer = Object.Layer;
        if (line.Get<TextMesh>() is { } label && !isPicture) (label.Value, label.CharacterSize) = (info.Text, SizeOf(info.TextType));
        if (line.InChildren<Renderer>() is not { } renderer) return line;
        var room = renderer.DrawnMesh?.Bounds ?? default;
        var box = line.Add<BoxCollider>();
        (box.Center, box.Size) = (room.Center, room.Size * new Vector3(1, isPicture ? PictureGap : 1, 1));
        if (renderer.Material is not { } material) return line;
        if ((isPicture ? ClippingImageShader : ClippingTextMeshShader) is { } shader) material.Shader = shader;
        if (!isPicture) material.Color = TextColor;
        if (TopClipLimitTransform != null) material.Set("_PositionTop", TopClipLimitTransform.Position.Y);
        if (BottomClipLimitTransform != null) material.Set("_PositionBottom", BottomClipLimitTransform.Position.Y);
        return line;
    }

    private float SizeOf(CreditsTextType type) => type switch
    {
        CreditsTextType.SectionTitle => SectionNameTextSize,
        CreditsTextType.Heading => HeadingTextSize,
        CreditsTextType.Copyright => CopyrightTextSize,
        _ => NameTextSize
    };

    private static float HeightOf(SceneObject line) => line.Get<BoxCollider>()?.Bounds.Size.Y ?? 0;

    private void Move(float way)
    {
        foreach (var line in _shown) line.Transform.LocalPosition += new Vector3(0, way, 0);
    }

    private void Roll()
    {
        while (_shown.Count > 0 && TopLimitTransform != null && _shown[0].Transform.Position.Y > TopLimitTransform.Position.Y)
        {
            if (_next < _lines!.Count) AddLine(isFirstLayout: false);
            Objects.DestroyNow(_shown[0]);
            _shown.RemoveAt(0);
        }
        if (_shown.Count == 0) End();
        else Move(ScrollSpeed * Clock.Delta);
    }

    /// <summary>By itself, once the finger has let go of it and it has come to rest.</summary>
    private void RollOn() => _isRolling = IsAutoScroll && !_fling.IsGliding && _shown.Count > 0;

    // ---- A finger ----

    public bool OnTouchBegan(TouchEvent touch)
    {
        _isRolling = false;
        _fling.Begin(touch.Position.Y);
        return true;
    }

    public void OnTouchMoved(TouchEvent touch) => Move(_fling.Follow(touch.Position.Y, _touchable!.TouchHandler));

    public void OnTouchEnded(TouchEvent touch)
    {
        _fling.End();
        RollOn();
    }

    public static bool IsRunning4XResolution() => ScrollableView.IsRunning4XResolution();
}
