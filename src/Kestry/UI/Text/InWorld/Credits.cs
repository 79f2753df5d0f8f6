using System.Globalization;
using System.Xml;
using System.Xml.Linq;
using Kestry.TouchInput;
using Kestry.UI.Scrollers;

namespace Kestry.UI.Components.Text;

public enum CreditsTextType { SectionTitle, Heading, Name, Copyright, Image }

public delegate void OnCreditsOverDelegate();

/// <summary>A line of the credits: a text, or the index of an image.</summary>
public record struct CreditsInfo(string Text, CreditsTextType TextType, int ImageIndex = 0)
{
    public void AddText(string text, CreditsTextType type) => (Text, TextType) = (text, type);
    public void AddImage(int index) => (ImageIndex, TextType) = (index, CreditsTextType.Image);
}

/// <summary>Credits that scroll through a window. The player can hold, drag and fling them.</summary>
public class Credits : Component, ITouchable
{
    public const string SectionElementTag = "section", TextElementTag = "text", TypeElementTag = "type";

    private const float LineHeightFactor = 1.5f, ImageHeightFactor = 1.2f;
    private const int MaxShown = 100;

    [Authored] public string FileName = "";
    [Authored] public SceneObject? CreditsTextLineObj;
    // If the credits scroll automatically, they begin at the bottom limit and disappear at the top limit. If not, they
    // begin at the top limit.
    [Authored] public Transform? TopLimitTransform;
    [Authored] public Transform? BottomLimitTransform;
    // The clipping shaders hide everything outside these limits.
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

    private readonly List<SceneObject> _visibleLines = [];   // from top to bottom
    private List<CreditsInfo>? _lines;
    private int _nextIndex;
    private bool _isScrolling;
    private readonly Fling _fling = new();
    private TouchableComponent? _touchable;

    public OnCreditsOverDelegate? OnCreditsOver { get; set; }

    // ---- Lifecycle ----

    protected override void OnStart()
    {
        _touchable = new TouchableComponent(this, swallowsTouches: false);
        _touchable.RegisterTouchComponent(TouchPriority);
    }

    protected override void OnDestroyed()
    {
        _touchable?.UnregisterTouchComponent();
        (_touchable, OnCreditsOver, _lines) = (null, null, null);
        _visibleLines.Clear();
    }

    protected override void Update()
    {
        if (_isScrolling) Scroll();
        else if (_fling.IsGliding)
        {
            Move(_fling.Glide());
            ResumeScrolling();
        }
    }

    /// <summary>Starts with the first line.</summary>
    /// <remarks>If there are no lines, the callback is called immediately, and the credits don't loop.</remarks>
    public void StartCredits(OnCreditsOverDelegate? creditsOverCallBack)
    {
        FlushCredits();
        _lines ??= Read();
        _nextIndex = 0;
        // If the credits scroll automatically, only the first lines are created here, and Scroll adds the others later.
        while (_nextIndex < _lines.Count && (_nextIndex < MaxShown || !IsAutoScroll)) AddLine(isFirstLayout: true);
        if (_visibleLines.Count == 0) Guard.CallEach(creditsOverCallBack, static listener => listener());
        else (OnCreditsOver, _isScrolling) = (creditsOverCallBack, IsAutoScroll);
    }

    public void FlushCredits()
    {
        _isScrolling = false;
        _fling.Stop();
        foreach (var line in _visibleLines) Objects.DestroyNow(line);
        _visibleLines.Clear();
    }

    private void End()
    {
        var over = OnCreditsOver;
        (OnCreditsOver, _isScrolling) = (null, false);
        Guard.CallEach(over, static listener => listener());
        // A handler may already have restarted or ended the credits.
        if (IsLooping && _lines is not null && _visibleLines.Count == 0) StartCredits(over);
    }

    // ---- File ----

    private List<CreditsInfo> Read()
    {
        if (Resources.Load<TextAsset>("XML/Credits/EN/" + FileName) is not { } file) return [];
        try
        {
            var root = XDocument.Parse(file.Text).Root!;
            var sections = root.Elements(SectionElementTag).ToList();
            var texts = sections.Count > 0 ? sections.Elements(TextElementTag) : root.Elements(TextElementTag);
            return [.. texts.Select(Read)];
        }
        catch (XmlException e)
        {
            Log.Warning($"The credits \"{FileName}\" cannot be read, so they stay empty: {e.Message}", this);
            return [];
        }
    }

    private static CreditsInfo Read(XElement text) => text.Attribute(TypeElementTag)?.Value switch
    {
        "sectionTitle" => new(text.Value, CreditsTextType.SectionTitle),
        "heading" => new(text.Value, CreditsTextType.Heading),
        "copyright" => new(text.Value, CreditsTextType.Copyright),
        "image" => new("", CreditsTextType.Image, ReadIndex(text.Value)),
        _ => new(text.Value, CreditsTextType.Name)
    };

    private static int ReadIndex(string text) =>
        int.TryParse(text, NumberStyles.Integer, CultureInfo.InvariantCulture, out int index) ? index : -1;

    public void ConsoleLog()
    {
        var rule = new string('-', 47);
        foreach (var line in _lines ?? [])
            Log.Info($"{rule}\n|----- Type: {line.TextType}\n|------- Text : {line.Text}\n{rule}");
    }

    // ---- Lines ----

    private void AddLine(bool isFirstLayout)
    {
        var info = _lines![_nextIndex++];
        if (CreateLine(info) is not { } line) return;
        float height = HeightOf(line), y;
        if (_visibleLines.Count == 0)
        {
            var start = IsAutoScroll || !isFirstLayout ? BottomLimitTransform : TopLimitTransform;
            y = (start ?? Transform).Position.Y;
        }
        else
        {
            var last = _visibleLines[^1];
            y = last.Transform.Position.Y;
            if (!isFirstLayout) y -= height * LineHeightFactor;
            else y = y - HeightOf(last) - (info.TextType == CreditsTextType.Heading ? height : 0);
        }
        line.Transform.Position = line.Transform.Position with { Y = y };
        _visibleLines.Add(line);
    }

    private SceneObject? CreateLine(CreditsInfo info)
    {
        bool isImage = info.TextType == CreditsTextType.Image;
        var template = isImage ? ImageObjects.ElementAtOrDefault(info.ImageIndex) : CreditsTextLineObj;
        if (template == null) return null;
        var line = Objects.Copy(template, Transform).KeepOutOfCopies();
        line.Transform.LocalPosition = Vector3.Zero;
        line.Layer = Object.Layer;
        if (line.Get<TextMesh>() is { } label && !isImage)
            (label.Value, label.CharacterSize) = (info.Text, SizeOf(info.TextType));
        if (line.InChildren<Renderer>() is not { } renderer) return line;
        var bounds = renderer.DrawnMesh?.Bounds ?? default;
        var box = line.Add<BoxCollider>();
        (box.Center, box.Size) = (bounds.Center, bounds.Size * new Vector3(1, isImage ? ImageHeightFactor : 1, 1));
        if (renderer.Material is not { } material) return line;
        if ((isImage ? ClippingImageShader : ClippingTextMeshShader) is { } shader) material.Shader = shader;
        if (!isImage) material.Color = TextColor;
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

    private void Move(float distance)
    {
        foreach (var line in _visibleLines) line.Transform.LocalPosition += new Vector3(0, distance, 0);
    }

    private void Scroll()
    {
        if (TopLimitTransform == null) return;
        while (_visibleLines.Count > 0 && _visibleLines[0].Transform.Position.Y > TopLimitTransform.Position.Y)
        {
            if (_nextIndex < _lines!.Count) AddLine(isFirstLayout: false);
            Objects.DestroyNow(_visibleLines[0]);
            _visibleLines.RemoveAt(0);
        }
        if (_visibleLines.Count == 0) End();
        else Move(ScrollSpeed * Clock.Delta);
    }

    /// <summary>
    /// Scrolls automatically again, once the player has released the credits and they have stopped gliding.
    /// </summary>
    private void ResumeScrolling() => _isScrolling = IsAutoScroll && !_fling.IsGliding && _visibleLines.Count > 0;

    // ---- Touch ----

    public bool OnTouchBegan(TouchEvent touch)
    {
        _isScrolling = false;
        _fling.Begin(touch.Position.Y);
        return true;
    }

    public void OnTouchMoved(TouchEvent touch) => Move(_fling.Follow(touch.Position.Y, _touchable!.TouchHandler));

    public void OnTouchEnded(TouchEvent touch)
    {
        _fling.End();
        ResumeScrolling();
    }

    public static bool IsRunning4XResolution() => ScrollableView.IsRunning4XResolution();
}
