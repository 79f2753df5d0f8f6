using Kestry.Core;
using Kestry.Hardware;
using Kestry.UI;

namespace Kestry.Settings;

/// <summary>The title of the settings, and the button that closes them.</summary>
public sealed class SettingsHeader : Component, IKUIStylable, ISettingsConfigurable
{
    [Authored] private KUIImage? _background = null;
    [Authored] private KUIText? _title = null;
    [Authored] private string _landscapeLocalizationKey = "SETTINGS_TITLE_LABEL", _portraitLocalizationKey = "SETTINGS_TITLE_LABEL_PORTRAIT";
    [Authored] private FlowButtonEffect? _homeButton = null;

    public SettingsConfiguration Configuration
    {
        set
        {
            if (value is not null && _homeButton != null) _homeButton.Action = value.HomeButtonFlowAction;
        }
    }

    public KUIStyleResource? Style
    {
        set
        {
            if (value == null) return;
            if (_background != null) _background.Color = value.NeutralColor;
            if (_title != null) _title.Color = value.PrimaryColor;
        }
    }

    protected override void OnWake()
    {
        bool isPortrait = CoreServices.Get<IHardwareService>()?.GetDevice<IDisplay>(0) is { IsPortrait: true };
        var key = isPortrait ? _portraitLocalizationKey : _landscapeLocalizationKey;
        if (_title != null && key.Length > 0) _title.LocalizationKey = key;
    }
}
