using Kestry.UI;

namespace Kestry.Settings.ButtonEffects;

/// <summary>Opens the rating board's web page about the game when the board's logo is pressed.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class ESRBButtonEffect : UrlAltPopupButtonEffect
{
    protected override string Title => "";
    protected override string Text => "";

    public override SettingsConfiguration Configuration
    {
        set
        {
            base.Configuration = value;
            ShowOrHide();
        }
    }

    protected override void OnWake()
    {
        base.OnWake();
        ShowOrHide();
    }

    private void ShowOrHide() => Object.SetActive(Settings is { ESRBLogo.Show: true });

    protected override void OnButtonReleased(IKUIButton button)
    {
        if (Settings is not { ESRBLogo: { CanTap: true, Url.Length: > 0 } logo }) return;
        UseAgeGate = logo.UseAgeGate;
        base.OnButtonReleased(button);
    }

    protected override string GetUrl() => Settings?.ESRBLogo.Url ?? "";
}
