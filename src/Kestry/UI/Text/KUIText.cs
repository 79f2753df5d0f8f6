using Kestry.Core;
using Kestry.Localization;

namespace Kestry.UI;

/// <summary>A text that can follow the language: if it has a localization key, it shows the translation.</summary>
/// <remarks>It uses the font that the language needs.</remarks>
public class KUIText : Text, ICanvasElement
{
    private const string Space = " ", ZeroWidthSpace = "\u200B";

    // The fonts for these languages have no readable italic or bold style.
    private static readonly string[] s_cjkLanguageCodes = ["zh", "ja", "ko"];
    private static readonly string[] s_languagesThatDontUseSpaces = ["zh", "zh-Hant"];

    [Authored] private string _localizationKey = "";
    private FontStyle _fontStyle;
    private string _defaultValue = "";
    private Font? _previousFont;
    private bool _hasDefaults, _hasLocaleFont, _requiresReformating;
    // The service whose LocaleUpdated event this text handles, or null.
    private ILocalizationService? _service;

    // ---- Text ----

    public string LocalizationKey { get => _localizationKey; set => SetLocalizationKey(value); }
    public bool IsLocalized => _localizationKey.Length > 0;

    /// <summary>
    /// The displayed text. When it is set, zero-width spaces are removed or replaced with normal spaces, depending on
    /// the language.
    /// </summary>
    /// <remarks>
    /// Hides the property <see cref="Engine.Text.Value"/> of the base class, which does not change zero-width spaces.
    /// </remarks>
    public new string Value { get => base.Value; set => SetValue(value); }
    public string GetValue() => Value;

    /// <summary>U+200B marks where a line may break.</summary>
    /// <remarks>It is removed in Chinese, and becomes a space in other languages.</remarks>
    public void SetValue(string? value)
    {
        value ??= "";
        if (value.Length > 0 && !UsesSpaces())
        {
            value = value.Replace(ZeroWidthSpace, "");
            RequireReformating();
        }
        else value = value.Replace(ZeroWidthSpace, Space);
        base.Value = value;
    }

    private static bool UsesSpaces()
    {
        var locale = CoreServices.Get<ILocalizationService>()?.Locale;
        return locale is null || !s_languagesThatDontUseSpaces.Contains(locale.ID);
    }

    /// <summary>Sets the localization key and shows its translation. An empty key leaves the text unchanged.</summary>
    public void SetLocalizationKey(string? key)
    {
        _localizationKey = key ?? "";
        UnregisterDelegates();
        RegisterDelegates();
        UpdateLocalization();
    }

    public static string? GetLocalizedText(string key, string? defaultValue)
    {
        if (CoreServices.Get<ILocalizationService>() is not { } service) return defaultValue;
        if (service.GetText(key, null) is { } text) return text;
        if (service.Locale is { } locale)
            Log.WarnOnce($"\"Configs/Localization/{locale.ID}/strings\" has no text \"{key}\"");
        return defaultValue;
    }

    public static void SafeInvoke<T>(Action<T>? action, T value) => Guard.Raise(action, value);

    // ---- Font and style ----

    public FontStyle FontStyle { get => GetStyle(); set => SetStyle(value); }
    public FontStyle GetStyle() => Style;

    /// <summary>Sets the font style.</summary>
    /// <remarks>It has no effect in Chinese, Japanese and Korean, which are always shown in the normal style.</remarks>
    public void SetStyle(FontStyle style)
    {
        RememberDefaults();
        _fontStyle = style;
        ApplyStyle();
    }

    private void ApplyStyle()
    {
        var language = CoreServices.Get<ILocalizationService>()?.Locale?.Language.GetTag();
        Style = s_cjkLanguageCodes.Contains(language) ? FontStyle.Normal : _fontStyle;
    }

    /// <summary>Applies the text, the font and the style for the current language.</summary>
    public void UpdateLocalization()
    {
        RememberDefaults();
        if (IsLocalized && GetLocalizedText(_localizationKey, null) is { Length: > 0 } text)
            SetValue(text == _localizationKey ? _defaultValue : text);
        if (CoreServices.Get<ILocalizationService>() is not { } service) return;
        ApplyStyle();
        if (_hasLocaleFont) (Font, _hasLocaleFont) = (_previousFont, false);
        var defaultFont = Font ?? Font.Default;
        if (service.Locale is not { } locale) return;
        if (service.GetFont(locale, defaultFont)?.Font is not { } font || font == defaultFont) return;
        (_previousFont, _hasLocaleFont) = (Font, true);
        Font = font;
    }

    // ---- Lifecycle ----

    protected override void OnWake()
    {
        base.OnWake();
        RememberDefaults();
    }

    /// <summary>
    /// Stores the original text and style. This may be needed before OnWake is called, because other code can set a
    /// localization key earlier.
    /// </summary>
    private void RememberDefaults()
    {
        if (_hasDefaults) return;
        _hasDefaults = true;
        _fontStyle = Style;
        _defaultValue = Value;
    }

    protected override void OnEnabled()
    {
        base.OnEnabled();
        RegisterDelegates();
        UpdateLocalization();
        if (_requiresReformating) RequireReformating();
    }

    protected override void OnDisabled()
    {
        base.OnDisabled();
        UnregisterDelegates();
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        UnregisterDelegates();
        CanvasElements.Unregister(this);
    }

    public void RegisterDelegates()
    {
        if (!IsLocalized || !IsActiveAndEnabled || _service is not null) return;
        _service = CoreServices.Get<ILocalizationService>();
        if (_service is not null) _service.LocaleUpdated += OnLocaleUpdated;
    }

    public void UnregisterDelegates()
    {
        if (_service is not null) _service.LocaleUpdated -= OnLocaleUpdated;
        _service = null;
    }

    public virtual void OnLocaleUpdated(Locale locale) => UpdateLocalization();

    // ---- Line breaks: corrected in the layout pass, when the size of the rectangle is known ----

    private void RequireReformating()
    {
        _requiresReformating = true;
        if (IsActiveAndEnabled) CanvasElements.RegisterForLayout(this);
    }

    void ICanvasElement.Rebuild(CanvasPass pass)
    {
        if (!_requiresReformating || !IsActiveAndEnabled) return;
        _requiresReformating = false;
        TextLineBreakFormatter.FormatText(this);
    }

    void ICanvasElement.LayoutComplete() { }
    void ICanvasElement.GraphicUpdateComplete() { }
}
