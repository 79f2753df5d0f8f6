using Kestry.Authentication.Services;
using Kestry.Configurations;
using Kestry.Core;
using Kestry.Flow;
using Kestry.Platforms;
using Kestry.UI;

namespace Kestry.Settings;

public sealed class SettingsVersionText : Component
{
    [Authored] private KUIText? _text = null;

    protected override void OnWake()
    {
        if (_text != null) _text.Value = GetVersion();
    }

    public static string GetVersion()
    {
        if (CoreServices.Get<IApplicationService>() is not { } program) return "dev";
        if (string.IsNullOrWhiteSpace(program.Version) || string.IsNullOrWhiteSpace(program.Revision)) return "dev";
        return $"{program.Version} {program.Revision}";
    }
}

/// <summary>Hides the logo of the rating board if the configuration says so.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class ESRBTag : Component
{
    [Authored] private LayoutRect? _tag = null;
    private SettingsConfiguration? _configuration;

    protected override void OnWake()
    {
        _configuration = SettingsInitializer.Configuration;
        if (_configuration is null) return;
        _configuration.Updated += OnUpdated;
        OnUpdated(_configuration);
    }

    protected override void OnDestroyed()
    {
        if (_configuration is not null) _configuration.Updated -= OnUpdated;
    }

    private void OnUpdated(DynamicConfiguration updated)
    {
        if (_tag != null) _tag.Object.SetActive(_configuration!.ShowESRB);
    }
}

/// <summary>Shows a text if the app runs on an internal device, which belongs to the publisher.</summary>
public sealed class InternalDeviceText : Component
{
    [Authored] private KUIText? _text = null;

    protected override void OnWake()
    {
        if (_text == null) return;
        _text.Value = CoreServices.Get<IAuthenticationService>() is { IsAuthenticated: true } ? "This is an internal device" : "";
        if (_text.Value.Length == 0) _text.Object.SetActive(false);
    }
}

/// <summary>Does nothing. It only exists because views that were made for phones with a notch contain it.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class SettingsNotchDodger : Component
{
    protected override void OnWake() => Objects.Destroy(this);
}

/// <summary>Shows the row for advertisements in the settings whenever the view regains focus.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class AdvertisementsSectionViewComponent : ViewComponent
{
    [Authored] private LayoutRect? _sectionContainer = null;

    public override void OnFocusGain()
    {
        base.OnFocusGain();
        if (_sectionContainer != null) _sectionContainer.Object.SetActive(true);
    }
}
