using Kestry.Core;
using Kestry.Localization;
using Kestry.UI;
using Kestry.Voiceovers;

namespace Kestry.Settings;

/// <summary>Lets parents choose the language of the game.</summary>
public sealed class LanguageSection : SettingsSection
{
    [Authored] private KUIToggleGroup? _toggleGroup = null;
    [Authored] private LanguageToggleButton? _buttonTemplate = null;

    private readonly List<LanguageToggleButton> _buttons = [];
    private ILocalizationService? _service;

    protected override void OnWake()
    {
        base.OnWake();
        _service = CoreServices.Get<ILocalizationService>();
    }

    protected override void OnEnabled()
    {
        CreateButtons();
        base.OnEnabled();
    }

    protected override void Initialize(SettingsConfiguration configuration)
    {
        // While the language buttons are being replaced, another button becomes active. The event handlers would then
        // change the language, so unregister them first.
        UnregisterDelegates();
        CreateButtons();
        if (IsActiveAndEnabled) RegisterDelegates();
    }

    protected override void RegisterDelegates()
    {
        base.RegisterDelegates();
        if (_service is not null) _service.LocaleUpdated += OnLocaleUpdated;
        if (_toggleGroup != null) _toggleGroup.ActiveToggleChanged += OnActiveToggleChanged;
    }

    protected override void UnregisterDelegates()
    {
        base.UnregisterDelegates();
        if (_service is not null) _service.LocaleUpdated -= OnLocaleUpdated;
        if (_toggleGroup != null) _toggleGroup.ActiveToggleChanged -= OnActiveToggleChanged;
    }

    // ---- The buttons ----

    private void CreateButtons()
    {
        if (_toggleGroup == null || _buttonTemplate == null) return;
        foreach (var button in _buttons)
        {
            _toggleGroup.RemoveToggle(button);
            button.Transform.SetParent(null, keepWorld: false);
            Objects.Destroy(button.Object);
        }
        _buttons.Clear();
        var locales = _service?.SupportedLocales?.OfType<Locale>().ToList() ?? [];
        foreach (var locale in locales)
        {
            var button = Objects.Copy(_buttonTemplate, _toggleGroup.Transform);
            button.Object.KeepOutOfCopies().Name = locale.ID;
            button.Object.SetActive(true);
            bool isQualified = locales.Count(other => other.Language == locale.Language) > 1;
            button.SetLocale(locale, LanguageData.GetEndonym(locale, isQualified));
            _toggleGroup.AddToggle(button);
            _buttons.Add(button);
        }
        if (_service?.Locale is { } current) SetActiveButton(_buttons, current);
    }

    public static void SetActiveButton(IEnumerable<LanguageToggleButton> buttons, Locale locale)
    {
        ArgumentNullException.ThrowIfNull(buttons);
        ArgumentNullException.ThrowIfNull(locale);
        if (buttons.FirstOrDefault(IsForLocale) is { } chosen) chosen.Value = true;

        bool IsForLocale(LanguageToggleButton button) => button.Locale is { } own
            && own.Language == locale.Language && own.Region == locale.Region && own.Script == locale.Script;
    }

    // ---- The choice ----

    private void OnLocaleUpdated(Locale? locale)
    {
        if (locale is not null) SetActiveButton(_buttons, locale);
    }

    private static void OnActiveToggleChanged(Toggle? toggle)
    {
        if (toggle is LanguageToggleButton { Locale: { } locale }) SetLocale(locale);
        if (!VoiceoverManager.IsInstanceNull) VoiceoverManager.Instance.ClearCached();
    }

    /// <summary>Changes the language, also for future launches.</summary>
    public static void SetLocale(Locale locale)
    {
        ArgumentNullException.ThrowIfNull(locale);
        if (CoreServices.Get<ILocalizationService>() is not { } service || service.Locale?.ID == locale.ID) return;
        service.Locale = locale;
        service.PreferredLocale = locale;
    }
}
