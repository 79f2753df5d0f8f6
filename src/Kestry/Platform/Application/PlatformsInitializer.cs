using Kestry.Core;
using Kestry.Initialization;

namespace Kestry.Platforms;

public sealed class PlatformsInitializer : ModuleInitializer
{
    public override bool IsModuleInitialized =>
        CoreServices.Get<IApplicationService>() is not null && CoreServices.Get<IPlatformService>() is not null;

    protected override void InitializeModule()
    {
        CoreServices.Set<IApplicationService>(new AndroidApplicationService());
        CoreServices.Set<IPlatformService>(new AndroidPlatformService());
        CoreServices.Set<IDistributionService>(new GoogleDistributionService());
        OnSuccess();
    }
}
