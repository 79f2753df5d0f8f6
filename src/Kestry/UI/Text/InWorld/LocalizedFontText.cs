using Kestry.Core;
using Kestry.Localization;

namespace Kestry.UI.Components.Text;

/// <summary>Gives a label the font that the player's language needs.</summary>
/// <remarks>Not used by this app.</remarks>
public class LocalizedFontText : Component
{
    [Authored] public Vector3 DefaultObjectScale = Vector3.One;

    private bool _isInitialized;
    private Vector3 _originalPosition;
    private Font? _initialFont;
    private float _size, _sizeMin;                           // before they are multiplied by the scale of a font
    private TextMesh? _textMesh;
    private BoundedText? _boundedText;

    protected override void OnWake()
    {
        Initialize();
        if (CoreServices.Get<ILocalizationService>() is { } service) service.LocaleUpdated += OnLocaleUpdated;
    }

    protected override void OnDestroyed()
    {
        if (CoreServices.Get<ILocalizationService>() is { } service) service.LocaleUpdated -= OnLocaleUpdated;
    }

    private void OnLocaleUpdated(Locale locale) => ForceRefresh();

    public void Initialize()
    {
        if (_isInitialized) return;
        _isInitialized = true;
        _originalPosition = Transform.LocalPosition;
        (_textMesh, _boundedText) = (Get<TextMesh>(), Get<BoundedText>());
        if (_textMesh is null) return;
        _initialFont = _textMesh.Font;
        _size = _textMesh.CharacterSize;
        _sizeMin = _boundedText?.CharacterSizeMin ?? 0;
        UpdateFont();
    }

    private LocalizedFont? Replacement
    {
        get
        {
            var service = CoreServices.Get<ILocalizationService>();
            return service?.Locale is { } locale ? service.GetFont(locale, _initialFont) : null;
        }
    }

    /// <summary>Applies the font and the size for the player's language.</summary>
    /// <remarks>
    /// The size is always calculated from the label's original size, or from that of <see cref="SetCharacterSize"/>.
    /// </remarks>
    public void UpdateFont()
    {
        Initialize();
        if (_textMesh is null || CoreServices.Get<ILocalizationService>() is null) return;
        var replacement = Replacement is { Font: not null } found ? found : null;
        _textMesh.Font = replacement?.Font ?? _initialFont;
        Resize(_size * (replacement?.Scale ?? 1), _sizeMin * (replacement?.Scale ?? 1));
        Transform.LocalScale = DefaultObjectScale;
        bool isReplaced = replacement is not null && replacement.Font != _initialFont;
        Transform.LocalPosition = isReplaced ? _originalPosition + replacement!.Offset : _originalPosition;
    }

    /// <summary>Has no effect while the player's language doesn't need a different font.</summary>
    /// <remarks>The size is kept when the language changes.</remarks>
    public void SetCharacterSize(float size)
    {
        Initialize();
        if (_textMesh is null || Replacement is not { Font: not null } replacement) return;
        _size = size;
        Resize(size * replacement.Scale, size * replacement.Scale);
        Transform.LocalScale = DefaultObjectScale;
    }

    private void Resize(float size, float sizeMin)
    {
        _textMesh!.CharacterSize = size;
        if (_boundedText is null) return;
        (_boundedText.CharacterSizeMin, _boundedText.DefaultCharacterSize) = (sizeMin, size);
        UpdateBoundedText(_boundedText, _textMesh.Value);
    }

    public void ForceRefresh()
    {
        UpdateFont();
        Refresh();
    }

    public void Refresh()
    {
        Initialize();
        if (_textMesh is not null) Get<LocalizedText>()?.RefreshText();
    }

    /// <summary>
    /// Fits a text into its box again, even if it has not changed. A label ignores a text that it already shows, so the
    /// label is cleared first.
    /// </summary>
    public static void UpdateBoundedText(BoundedText boundedText, string text)
    {
        boundedText.UpdateText("");
        boundedText.UpdateText(text);
    }
}
