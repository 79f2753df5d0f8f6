using Kestry.Core;
using Kestry.Initialization;

namespace Kestry.Saving.Cloud;

public sealed class CloudSettings : ModuleSettings;

/// <summary>Starts cloud saving.</summary>
/// <remarks>Has to run before the modules that wait for the initial download, such as localization.</remarks>
public sealed class CloudInitializer : ModuleInitializer<CloudSettings>
{
    // Remote configuration can disable cloud saving, so no other module may depend on it. Returning false makes the
    // initialization of such a module fail.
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
