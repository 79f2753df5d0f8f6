using Kestry.UI;

namespace Kestry.Flow;

/// <summary>A message in world-space text, with up to two buttons.</summary>
/// <remarks>Not used by this app.</remarks>
public class DialogView : View
{
    [Authored] protected TextMesh? Title = null;
    [Authored] protected TextMesh? Message = null;
    /// <summary>Used for a message without a title, or a title without a message.</summary>
    [Authored] protected TextMesh? SingleMessage = null;
    [Authored] protected TextMesh? YesButton = null;
    [Authored] protected TextMesh? NoButton = null;

    protected override void OnWake()
    {
        base.OnWake();
        foreach (var label in (TextMesh?[])[Title, Message, SingleMessage, YesButton, NoButton])
            if (label != null) label.Value = "";
    }

    public override void OnViewLoaded(Dictionary<string, object?>? parameters)
    {
        base.OnViewLoaded(parameters);
        var given = parameters ?? [];
        bool isLocalized = given.GetValueOrDefault("IS_LOCALIZED") is true;
        string message = Read("MESSAGE"), title = Read("TITLE");
        if (message.Length == 0 != (title.Length == 0)) SetText(SingleMessage, title + message);
        else
        {
            SetText(Title, title);
            SetText(Message, message);
        }
        SetText(YesButton, Read("YES_BUTTON"));
        SetText(NoButton, Read("NO_BUTTON"));

        string Read(string key)
        {
            var text = GetText(given, key);
            return isLocalized && text.Length > 0 ? KUIText.GetLocalizedText(text, text)! : text;
        }
    }

    /// <summary>
    /// Turns each backslash followed by an "n" into a line break, because content writes line breaks like that.
    /// </summary>
    protected virtual string GetText(Dictionary<string, object?> parameters, string key) =>
        (parameters.GetValueOrDefault(key) as string ?? "").Replace("\\n", "\n");

    protected virtual void SetText(TextMesh? label, string text)
    {
        if (label != null && text.Length > 0) label.Value = text;
    }
}
