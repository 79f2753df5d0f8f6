using System.Text.RegularExpressions;
using Kestry.Extensions;
using Kestry.Patterns.Pooling;

namespace Kestry.UI;

/// <summary>A longer text, with a separate object for each line.</summary>
/// <remarks>Lines with an image tag, such as &lt;img src="Credits/Logo.png"/&gt;, show an image.</remarks>
public partial class KUITextContent : Component
{
    [Authored] private Alignment _textAlignment = Alignment.MiddleCenter;
    [Authored] private FontData _fontData = FontData.Default;
    [Authored] private KUIImagePool? _imagePool = null;
    [Authored] private KUITextPool? _textPool = null;
    private CanvasElementEvents? _canvasElementEvents;
    // A value that was set before OnWake; it is only shown in OnStart, when the pools are ready.
    private string? _earlyValue;

    /// <summary>Raised when all lines have their final positions.</summary>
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
            foreach (var line in value.Split('\n'))
                if (Img.Match(line) is { Success: true } tag)
                    AddChildImage(Transform, LoadSprite(tag.Groups["src"].Value));
                else
                    AddChildText(Transform, line);
        ForceLayoutRebuild();
    }

    // ---- Font ----

    /// <summary>
    /// Passes the font data of this component to the text pool, even if the parameter is a different object.
    /// </summary>
    public void SetFontData(FontData fontData)
    {
        if (_textPool == null) return;
        fontData.Alignment = _textAlignment;
        _textPool.FontData = _fontData;
    }

    public void ResetFontAlignment() => _fontData.Alignment = _textAlignment;

    // ---- Lifecycle ----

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

    // ---- Lines and images ----

    /// <summary>Removes all lines and images, and returns them to their pools for reuse.</summary>
    public void ClearExistingContent()
    {
        foreach (var tag in Object.AllInChildren<GameObjectPoolTag>(inactive: true))
            // Inactive objects are skipped, because they are already in their pool, which may be a child of this
            // object.
            if (tag.Object.ActiveSelf) tag.Release();
    }

    public void AddChildImage(Transform parent, Sprite? sprite)
    {
        if (sprite == null || _imagePool == null || _imagePool.Get() is not { } child) return;
        child.Name = sprite.Name;
        child.Transform.SetParent(parent, keepWorld: false);
        child.Need<KUIImage>().Sprite = sprite;
    }

    public void AddChildText(Transform parent, string textValue)
    {
        if (_textPool == null || _textPool.Get() is not { } child) return;
        child.Transform.SetParent(parent, keepWorld: false);
        child.Need<KUIText>().SetValue(textValue);
    }

    /// <summary>Returns null if the content has no such image.</summary>
    public static Texture? LoadTexture(string? filePath)
    {
        if (string.IsNullOrEmpty(filePath) || Path.GetFileName(filePath) is not { Length: > 0 } name) return null;
        return Resources.Load<Texture>(filePath.Replace(name, Path.GetFileNameWithoutExtension(name)));
    }

    public static Sprite? LoadSprite(string? path) => LoadTexture(path) is { } texture ? Sprite.Of(texture) : null;

    public void ForceLayoutRebuild()
    {
        if (_canvasElementEvents != null) _canvasElementEvents.ForceRebuild();
    }

    public void OnLayoutCompleted() => Guard.Raise(LayoutCompleted);
}
