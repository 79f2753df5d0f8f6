using Kestry.Core;
using Kestry.Initialization;

namespace Kestry.Saving.Cloud;

public sealed class CloudSettings : ModuleSettings;

/// <summary>Starts before what waits for its first reading, such as the localization.</summary>
public sealed class CloudInitializer : ModuleInitializer<CloudSettings>
{
    // Nobody can depend on it: whether it runs is decided from afar.
    public override bool IsModuleInitialized => false;

    protected override void InitializeModule()
    {
        var service = new CloudSaving();
        service.Initialize(() =>
        {
            CoreServices.Set<ICloudSaving>(service);
            OnSuccess();
        }, OnFailure);
    }
}
