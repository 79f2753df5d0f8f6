using System.Web;
using Kestry.UI;

namespace Kestry.Settings;

/// <summary>
/// Opens a web page. If none is configured, shows a text from the app instead, which needs neither an age gate nor the
/// internet.
/// </summary>
public abstract class UrlAltPopupButtonEffect : OpenUrlButtonEffect
{
    [Authored] public bool IsMessageTextScrollable = true;

    protected abstract string Title { get; }
    protected abstract string Text { get; }

    protected override void OnButtonReleased(IKUIButton button)
    {
        if (IsWebViewAvailable()) base.OnButtonReleased(button);
        else OpenAlternatePopup();
    }

    public bool IsWebViewAvailable() => GetUrl().Length > 0;

    public void OpenAlternatePopup()
    {
        new DialogBuilder
        {
            TitleText = Title, MessageText = IsMessageTextScrollable ? "" : Text, ScrollMessageText = IsMessageTextScrollable ? Text : "",
            ConfirmButtonText = KUIText.GetLocalizedText("CONFIRM_BUTTON_MSG", "OK")
        }.ShowDialog();
    }
}

public sealed class PrivacyPolicyButtonEffect : UrlAltPopupButtonEffect
{
    protected override string Title => Settings?.GetPrivacyPolicyTitle() ?? "";
    protected override string Text => Settings?.GetPrivacyPolicy() ?? "";
}

public sealed class UserAgreementButtonEffect : UrlAltPopupButtonEffect
{
    protected override string Title => Settings?.GetUserAgreementTitle() ?? "";
    protected override string Text => Settings?.GetUserAgreement() ?? "";
}

public sealed class HelpAndFaqOpenUrlButtonEffect : UrlAltPopupButtonEffect
{
    protected override string Title => Settings?.GetHelpAndFaqTitle() ?? "";
    protected override string Text => Settings?.GetHelpAndFaq() ?? "";

    /// <summary>
    /// Adds a variable with the operating system and the device model to the script, which can enter them into the form
    /// on the page.
    /// </summary>
    protected override string ProcessJavascript(string source)
    {
        var system = HttpUtility.JavaScriptStringEncode(Device.OperatingSystem);
        var model = HttpUtility.JavaScriptStringEncode(Device.Model);
        return $"var kestryFormData='{system}\\n{model}';\n{source}";
    }
}
