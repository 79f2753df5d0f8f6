using System.Text;
using Kestry.Core;
using Kestry.Localization;
using Kestry.UI;

namespace Kestry.Settings;

/// <summary>Base class of rows that expand to show a long text.</summary>
/// <remarks>The text is set when the row is opened, and again when the language changes.</remarks>
public abstract class TextSection : SettingsSection
{
    private const float ScrollDuration = 0.2f;

    [Authored] private KUIExpandableLayoutElement? _expandableElement = null;
    [Authored] private KUITextContent? _textContent = null;
    private SettingsConfiguration? _settings;
    // The service whose LocaleUpdated event this row currently handles.
    private ILocalizationService? _service;
    private string _pendingText = "";
    private bool _isLayoutUpdateRequested, _isScrollRequested;

    /// <summary>Returns the text in the player's language.</summary>
    protected abstract string GetText(SettingsConfiguration configuration);

    protected override void OnWake()
    {
        base.OnWake();
        if (_expandableElement == null) return;
        _expandableElement.OpenStarted += ShowPendingText;
        _expandableElement.Opened += () => _isScrollRequested = true;
    }

    protected override void SetConfiguration(SettingsConfiguration configuration)
    {
        _settings = configuration;
        base.SetConfiguration(configuration);
    }

    /// <summary>Hides the row if there is no text.</summary>
    protected override bool IsSectionEnabled() => base.IsSectionEnabled() && GetText(_settings!).Length > 0;

    protected override void Initialize(SettingsConfiguration configuration) => _pendingText = GetText(configuration);

    protected override void RegisterDelegates()
    {
        base.RegisterDelegates();
        if (_textContent != null) _textContent.LayoutCompleted += OnLayoutCompleted;
        _service = CoreServices.Get<ILocalizationService>();
        if (_service is not null) _service.LocaleUpdated += OnLocaleUpdated;
        UpdateText();                                          // the language may have changed while the row was hidden
    }

    protected override void UnregisterDelegates()
    {
        base.UnregisterDelegates();
        if (_textContent != null) _textContent.LayoutCompleted -= OnLayoutCompleted;
        if (_service is not null) _service.LocaleUpdated -= OnLocaleUpdated;
        _service = null;
    }

    private void OnLocaleUpdated(Locale locale) => UpdateText();

    private void UpdateText()
    {
        if (_settings is null) return;
        _pendingText = GetText(_settings);
        ShowPendingText();
    }

    private void ShowPendingText()
    {
        if (_pendingText.Length > 0 && _textContent != null) _textContent.Value = _pendingText;
        _pendingText = "";
    }

    private void OnLayoutCompleted() => _isLayoutUpdateRequested = true;

    /// <summary>
    /// Adapts the height of the row after the layout, because the height of the lines isn't known before. Waits while
    /// the row is opening or closing.
    /// </summary>
    protected override void Update()
    {
        if (!_isLayoutUpdateRequested && !_isScrollRequested) return;
        if (_expandableElement != null && !_expandableElement.IsOpen() && !_expandableElement.IsClosed()) return;
        _isLayoutUpdateRequested = false;
        if (_expandableElement != null && _expandableElement.IsOpen()) _expandableElement.UpdateConstraints();
        if (_isScrollRequested) ScrollToText();
    }

    /// <summary>
    /// Moves the heading to the top of the list if the text ends below the visible part. Otherwise, opening the last
    /// visible row would show no text.
    /// </summary>
    private void ScrollToText()
    {
        _isScrollRequested = false;
        if (Object.InParents<KUIScrollRect>() is not { Content: { } content, View: var view } list) return;
        if (Transform is not LayoutRect row) return;
        Layout.RebuildNow(content);
        float hidden = content.Size.Y - view.Size.Y, top = view.ToLocal(row.ToWorld(new(row.Rect.Max, 0))).Y;
        if (hidden <= 0 || top - row.Size.Y >= view.Rect.Min.Y) return;
        float position = Math.Clamp(list.VerticalNormalized - (view.Rect.Max.Y - top) / hidden, 0, 1);
        Tweens.Value(list.VerticalNormalized, position, ScrollDuration, to => list.VerticalNormalized = to)
            .Ease(Ease.OutQuad).Target(list);
    }
}

public sealed class CreditsSection : TextSection
{
    protected override string GetText(SettingsConfiguration configuration) => configuration.GetCredits();
}

public sealed class HowToPlaySection : TextSection
{
    protected override string GetText(SettingsConfiguration configuration) => Format(configuration.GetHowToPlay());

    /// <summary>Returns all questions and answers as one text, with the questions in bold.</summary>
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

        static string GetText(string key) =>
            key.Length > 0 ? CoreServices.Get<ILocalizationService>()?.GetText(key, "") ?? "" : "";
    }
}
