using Kestry.AgeGates;
using Kestry.UI;
using Kestry.WebViews;

namespace Kestry.Legal
{
    public interface ILegalPopupUIElement
    {
        void Setup(PopupItem item);
    }

    /// <summary>A row in the dialog about the legal terms, with a link to a web page.</summary>
    public sealed class LegalLink : Component, ILegalPopupUIElement
    {
        [Authored] private KUIText? _linkText = null;
        [Authored] private OpenLinkButtonEffect? _linkEffect = null;

        public void Setup(PopupItem item)
        {
            if (_linkText != null) _linkText.LocalizationKey = item.TextKey;
            if (_linkEffect == null) return;
            _linkEffect.Url = item.UrlMap.Url;
            _linkEffect.UseAgeGate = item.UseAgeGate;
        }
    }

    /// <summary>
    /// Opens a web page when the button is pressed, with an age gate before it unless <see cref="UseAgeGate"/> is
    /// false.
    /// </summary>
    public class OpenLinkButtonEffect : KUIButtonEffect
    {
        [Authored] private KUIText? _linkText = null;
        [Authored] public string Url = "";
        [Authored] public bool UseAgeGate = true;

        protected override void OnButtonPressed(IKUIButton button)
        {
            base.OnButtonPressed(button);
            if (!NetworkReachabilityDialog.EvaluateConnectivity(null, null)) return;
            if (!UseAgeGate)
            {
                OpenURL();
                return;
            }
            var gate = new AgeGateBuilder();
            gate.Succeeded += OpenURL;
            gate.ShowAgeGate();
        }

        protected virtual void OpenURL()
        {
            LogTelemetry();
            NativeWebViewManager.Instance.OpenNativeWebView(Url);
        }

        protected virtual void LogTelemetry() =>
            LegalPopupTelemetry.LogEvent("Link", new() { ["Link"] = _linkText != null ? _linkText.Value : "" });
    }
}

namespace Kestry.Legal.UI
{
    /// <summary>
    /// Opens the rating board's web page when its logo is pressed, if the remote configuration allows this.
    /// </summary>
    public sealed class ESRBButtonEffect : OpenLinkButtonEffect
    {
        protected override void OnButtonPressed(IKUIButton button)
        {
            if (LegalRequirementsManager.Configuration is not { ESRB: { CanTap: true, Url.Length: > 0 } logo }) return;
            (UseAgeGate, Url) = (logo.UseAgeGate, logo.Url);
            base.OnButtonPressed(button);
        }

        protected override void LogTelemetry() => LegalPopupTelemetry.LogEvent("Logo", new() { ["Logo"] = "ESRB" });
    }
}
