using Kestry.Core;
using Kestry.Localization;
using Kestry.UI;

namespace Kestry.Settings;

/// <summary>Shows one of the longer texts that come with the program.</summary>
public sealed class DocumentButtonEffect : KUIButtonEffect, ISettingsConfigurable
{
    [Authored] private SettingsUrlType _document = SettingsUrlType.None;
    private SettingsConfiguration? _configuration;

    public SettingsConfiguration Configuration { set => _configuration = value; }

    protected override void OnButtonReleased(IKUIButton button)
    {
        base.OnButtonReleased(button);
        if (_configuration is null) return;
        var (title, text) = _document switch
        {
            SettingsUrlType.PrivacyPolicy => (_configuration.GetPrivacyPolicyTitle(), _configuration.GetPrivacyPolicy()),
            SettingsUrlType.UserAgreement => (_configuration.GetUserAgreementTitle(), _configuration.GetUserAgreement()),
            SettingsUrlType.MoreFaq => (_configuration.GetHelpAndFaqTitle(), _configuration.GetHelpAndFaq()),
            _ => ("", "")
        };
        if (text.Length == 0) return;
        var dialog = new DialogBuilder
        {
            TitleText = title, ScrollMessageText = text.TrimEnd('\n'), ConfirmButtonText = CoreServices.Get<ILocalizationService>()?.GetText("CONFIRM_BUTTON_MSG", "OK") ?? "OK"
        };
        dialog.Confirmed += DialogPromptView.CloseView;
        dialog.ShowDialog();
    }
}
