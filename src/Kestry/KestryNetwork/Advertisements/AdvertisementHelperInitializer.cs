using Kestry.Analytics;
using Kestry.Initialization;

namespace Kestry.Advertisements;

public sealed class AdvertisementHelperSettings : ModuleSettings;

/// <summary>Starts the services that can show something. It counts as started when the maker's servers have said whether they may.</summary>
public sealed class AdvertisementHelperInitializer : ModuleInitializer<AdvertisementHelperSettings>
{
    [Authored] private List<ModuleInitializer?> _adServices = [];

    public override bool IsModuleInitialized => AdvertisementHelper.Initialized;

    protected override void InitializeModule()
    {
        AdvertisementConsole.ToggleGUIConsole(KestryTelemetry.IsConsoleEnabled);
        foreach (var service in _adServices)
            if (service != null) service.Initialize();
        AdvertisementHelper.Initialize();                    // whoever is not here by now is not waited for
        OnSuccess();
    }
}
