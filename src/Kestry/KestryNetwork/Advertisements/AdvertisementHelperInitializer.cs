using Kestry.Analytics;
using Kestry.Initialization;

namespace Kestry.Advertisements;

public sealed class AdvertisementHelperSettings : ModuleSettings;

/// <summary>Starts the ad services.</summary>
/// <remarks><see cref="IsModuleInitialized"/> is true once remote configuration for ads has been received.</remarks>
public sealed class AdvertisementHelperInitializer : ModuleInitializer<AdvertisementHelperSettings>
{
    [Authored] private List<ModuleInitializer?> _adServices = [];

    public override bool IsModuleInitialized => AdvertisementHelper.Initialized;

    protected override void InitializeModule()
    {
        AdvertisementConsole.ToggleGUIConsole(KestryTelemetry.IsConsoleEnabled);
        foreach (var service in _adServices)
            if (service != null) service.Initialize();
        // Does not wait until all services are registered: they can also register later.
        AdvertisementHelper.Initialize();
        OnSuccess();
    }
}
