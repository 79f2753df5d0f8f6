using System.Text.RegularExpressions;
using Kestry.Extensions;
using Kestry.Patterns.Pooling;

namespace Kestry.UI;

/// <summary>A longer text, line by line. A line with the tag of a picture, such as &lt;img src="Credits/Logo.png"/&gt;, shows that picture.</summary>
public partial class KUITextContent : Component
{
    [Authored] private Alignment _textAlignment = Alignment.MiddleCenter;
    [Authored] private FontData _fontData = FontData.Default;
    [Authored] private KUIImagePool? _imagePool = null;
    [Authored] private KUITextPool? _textPool = null;
    private CanvasElementEvents? _canvasElementEvents;
    private string? _earlyValue;                             // given before it was there, and its pools with it

    /// <summary>All lines have their place.</summary>
    public event Action? LayoutCompleted;

    public string? Value { set => SetContent(value); }

    [GeneratedRegex("""<img src=['"](?<src>[^"']*)?["']\s*/>""", RegexOptions.IgnoreCase | RegexOptions.CultureInvariant)]
    private static partial Regex Img { get; }

    public void SetContent(string? value)
    {
        _earlyValue = _canvasElementEvents is null ? value : null;
        if (_canvasElementEvents is null) return;
        ClearExistingContent();
        if (!string.IsNullOrEmpty(value))
            foreach (var piece in value.Split('\n'))
                if (Img.Match(piece) is { Success: true } tag) AddChildImage(Transform, LoadSprite(tag.Groups["src"].Value));
                else AddChildText(Transform, piece);
        ForceLayoutRebuild();
    }

    // ---- How its lines look ----

    public void SetFontData(FontData fontData)
    {
        if (_textPool == null) return;
        fontData.Alignment = _textAlignment;
        _textPool.FontData = _fontData;
    }

    public void ResetFontAlignment() => _fontData.Alignment = _textAlignment;

    // ---- Life ----

    protected override void OnWake()
    {
        _canvasElementEvents = Object.GetOrAddComponent<CanvasElementEvents>();
        SetFontData(_fontData);
    }

    protected override void OnStart()
    {
        if (_earlyValue is not null) SetContent(_earlyValue);
    }

    protected override void OnEnabled() => _canvasElementEvents!.LayoutCompleted += OnLayoutCompleted;
    protected override void OnDisabled() => _canvasElementEvents!.LayoutCompleted -= OnLayoutCompleted;

    // ---- Pieces ----

    /// <summary>They are borrowed from the pools.</summary>
    public void ClearExistingContent()
    {
        foreach (var tag in Object.AllInChildren<GameObjectPoolTag>(inactive: true))
            if (tag.Object.ActiveSelf) tag.Release();        // the idle ones lie here, too, where the pools do
    }

    public void AddChildImage(Transform parent, Sprite? sprite)
    {
        if (sprite == null || _imagePool == null || _imagePool.Get() is not { } piece) return;
        piece.Name = sprite.Name;
        piece.Transform.SetParent(parent, keepWorld: false);
        piece.Need<KUIImage>().Sprite = sprite;
    }

    public void AddChildText(Transform parent, string textValue)
    {
        if (_textPool == null || _textPool.Get() is not { } piece) return;
        piece.Transform.SetParent(parent, keepWorld: false);
        piece.Need<KUIText>().SetValue(textValue);
    }

    /// <summary>Null when the content has no such picture.</summary>
    public static Texture? LoadTexture(string? filePath) =>
        string.IsNullOrEmpty(filePath) || Path.GetFileName(filePath) is not { Length: > 0 } name ? null : Resources.Load<Texture>(filePath.Replace(name, Path.GetFileNameWithoutExtension(name)));

    public static Sprite? LoadSprite(string? path) => LoadTexture(path) is { } texture ? Sprite.Of(texture) : null;

    public void ForceLayoutRebuild()
    {
        if (_canvasElementEvents != null) _canvasElementEvents.ForceRebuild();
    }

    public void OnLayoutCompleted() => Guard.Raise(LayoutCompleted);
}
