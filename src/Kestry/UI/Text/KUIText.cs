using Kestry.Core;
using Kestry.Localization;

namespace Kestry.UI;

/// <summary>A text that can follow the language: it knows the key of what it says, and takes the letters that the language needs.</summary>
public class KUIText : Text, ICanvasElement
{
    private const string Space = " ", ZeroWidthSpace = "\u200B";

    // Their letters have no slanted or bold cut that is good to read.
    private static readonly string[] s_cjkLanguageCodes = ["zh", "ja", "ko"];
    private static readonly string[] s_languagesThatDontUseSpaces = ["zh", "zh-Hant"];

    [Authored] private string _localizationKey = "";
    private FontStyle _fontStyle;
    private string _defaultValue = "";
    private Font? _previousFont;
    private bool _hasDefaults, _hasLocaleFont, _requiresReformating;
    private ILocalizationService? _service;                  // the one that is listened to

    // ---- What it says ----

    public string LocalizationKey { get => _localizationKey; set => SetLocalizationKey(value); }
    public bool IsLocalized => _localizationKey.Length > 0;

    /// <summary>As a plain <see cref="Engine.Text"/> it shows exactly what it is given.</summary>
    public new string Value { get => base.Value; set => SetValue(value); }
    public string GetValue() => Value;

    /// <summary>U+200B says where a line may end: in Chinese nothing is seen there, elsewhere a space.</summary>
    public void SetValue(string? value)
    {
        value ??= "";
        if (value.Length > 0 && CoreServices.Get<ILocalizationService>()?.Locale is { } locale && s_languagesThatDontUseSpaces.Contains(locale.ID))
        {
            value = value.Replace(ZeroWidthSpace, "");
            RequireReformating();
        }
        else value = value.Replace(ZeroWidthSpace, Space);
        base.Value = value;
    }

    /// <summary>An empty one keeps the text as it is.</summary>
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
        if (service.Locale is { } locale) Log.WarnOnce($"\"Configs/Localization/{locale.ID}/strings\" has no text \"{key}\"");
        return defaultValue;
    }

    public static void SafeInvoke<T>(Action<T>? action, T value) => Guard.Raise(action, value);

    // ---- How it looks ----

    public FontStyle FontStyle { get => GetStyle(); set => SetStyle(value); }
    public FontStyle GetStyle() => Style;

    /// <summary>It is seen in each language whose letters have styles.</summary>
    public void SetStyle(FontStyle style)
    {
        RememberDefaults();
        _fontStyle = style;
        ShowStyle();
    }

    private void ShowStyle() => Style = s_cjkLanguageCodes.Contains(CoreServices.Get<ILocalizationService>()?.Locale?.Language.GetTag()) ? FontStyle.Normal : _fontStyle;

    /// <summary>Takes the text, the font and the style that the present language asks for.</summary>
    public void UpdateLocalization()
    {
        RememberDefaults();
        if (IsLocalized && GetLocalizedText(_localizationKey, null) is { Length: > 0 } text) SetValue(text == _localizationKey ? _defaultValue : text);
        if (CoreServices.Get<ILocalizationService>() is not { } service) return;
        ShowStyle();
        if (_hasLocaleFont) (Font, _hasLocaleFont) = (_previousFont, false);
        var usual = Font ?? Font.Default;
        if (service.Locale is not { } locale || service.GetFont(locale, usual)?.Font is not { } font || font == usual) return;
        (_previousFont, _hasLocaleFont) = (Font, true);
        Font = font;
    }

    // ---- Life ----

    protected override void OnWake()
    {
        base.OnWake();
        RememberDefaults();
    }

    /// <summary>How it was made; it may be told of a key before it wakes.</summary>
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

    // ---- Line ends: set right in the layout pass, when the rectangle has its size ----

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
