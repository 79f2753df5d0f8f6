using Kestry.Debugging;
using Kestry.Initialization;
using Kestry.Saving;

namespace Kestry.Configurations.Initialization;

/// <summary>Starts the client of the data server, and the configuration manager.</summary>
public sealed class ConfigurationsInitializer : ModuleInitializer<ConfigurationsSettings>
{
    public override bool IsModuleInitialized =>
        !DataServerClient.IsInstanceNull && !ConfigurationManager.IsInstanceNull;

    protected override void InitializeModule()
    {
        if (Settings is not { HasAppKeys: true } settings)
        {
            Tracewell.LogError("DataServerClient: No app keys for the current platform exist. Please write the brand's and the app's names for it into the configurations settings.");
            OnFailure();
            return;
        }
        DataServerClient.IsOffline = settings.IsOffline;
        DataServerClient.Instance.Initialize(settings, null, DataServerCallbackMode.Additive);
        ConfigurationManager.Instance.Initialize();
        _ = new SaveDataOverrides(SaveManager.Instance);
        OnSuccess();
    }
}
