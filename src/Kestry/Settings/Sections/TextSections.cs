using System.Text;
using Kestry.Core;
using Kestry.Localization;
using Kestry.UI;

namespace Kestry.Settings;

/// <summary>A part that unfolds a longer text. The text is set when somebody wants to read it, and again in another language.</summary>
public abstract class TextSection : SettingsSection
{
    [Authored] private KUIExpandableLayoutElement? _expandableElement = null;
    [Authored] private KUITextContent? _textContent = null;
    private SettingsConfiguration? _shown;
    private ILocalizationService? _service;                  // the one that is listened to
    private string _pendingText = "";
    private bool _isLayoutUpdateRequested;

    /// <summary>In the player's language.</summary>
    protected abstract string TextOf(SettingsConfiguration configuration);

    protected override void OnWake()
    {
        base.OnWake();
        if (_expandableElement != null) _expandableElement.OpenStarted += ShowPendingText;
    }

    protected override void SetConfiguration(SettingsConfiguration configuration)
    {
        _shown = configuration;
        base.SetConfiguration(configuration);
    }

    /// <summary>A row that opens onto nothing is none.</summary>
    protected override bool IsSectionEnabled() => base.IsSectionEnabled() && TextOf(_shown!).Length > 0;

    protected override void Initialize(SettingsConfiguration configuration) => _pendingText = TextOf(configuration);

    protected override void RegisterDelegates()
    {
        base.RegisterDelegates();
        if (_textContent != null) _textContent.LayoutCompleted += OnLayoutCompleted;
        _service = CoreServices.Get<ILocalizationService>();
        if (_service is not null) _service.LocaleUpdated += OnLocaleUpdated;
        ShowAnew();                                          // it may have been away when the language changed
    }

    protected override void UnregisterDelegates()
    {
        base.UnregisterDelegates();
        if (_textContent != null) _textContent.LayoutCompleted -= OnLayoutCompleted;
        if (_service is not null) _service.LocaleUpdated -= OnLocaleUpdated;
        _service = null;
    }

    private void OnLocaleUpdated(Locale locale) => ShowAnew();

    private void ShowAnew()
    {
        if (_shown is null) return;
        _pendingText = TextOf(_shown);
        ShowPendingText();
    }

    private void ShowPendingText()
    {
        if (_pendingText.Length > 0 && _textContent != null) _textContent.Value = _pendingText;
        _pendingText = "";
    }

    private void OnLayoutCompleted() => _isLayoutUpdateRequested = true;

    /// <summary>Only now the lines have their heights. What is just unfolding is measured when it has.</summary>
    protected override void Update()
    {
        if (!_isLayoutUpdateRequested || _expandableElement != null && !_expandableElement.IsOpen() && !_expandableElement.IsClosed()) return;
        _isLayoutUpdateRequested = false;
        if (_expandableElement != null && _expandableElement.IsOpen()) _expandableElement.UpdateConstraints();
    }
}

public sealed class CreditsSection : TextSection
{
    protected override string TextOf(SettingsConfiguration configuration) => configuration.GetCredits();
}

public sealed class HowToPlaySection : TextSection
{
    protected override string TextOf(SettingsConfiguration configuration) => Format(configuration.GetHowToPlay());

    /// <summary>The questions are bold.</summary>
    public static string Format(IReadOnlyDictionary<string, string> answers)
    {
        var text = new StringBuilder();
        foreach (var (questionKey, answerKey) in answers)
        {
            string question = GetText(questionKey), answer = GetText(answerKey);
            if (question.Length > 0 && answer.Length > 0)
            {
                foreach (var line in question.Split('\n')) text.Append($"<b>{line}</b>\n");
                text.Append(answer).Append('\n');
            }
            text.Append('\n');
        }
        return text.ToString().Trim('\n');

        static string GetText(string key) => key.Length > 0 ? CoreServices.Get<ILocalizationService>()?.GetText(key, "") ?? "" : "";
    }
}
