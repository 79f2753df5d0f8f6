using Kestry.Authentication.Services;
using Kestry.Core;
using Kestry.Initialization;

namespace Kestry.Authentication.Initialization;

public sealed class AuthenticationInitializer : ModuleInitializer
{
    public override bool IsModuleInitialized => CoreServices.Get<IAuthenticationService>() is not null;

    protected override void InitializeModule()
    {
        var service = new AndroidInternalAppAuthenticationService();
        service.Refresh();
        CoreServices.Set<IAuthenticationService>(service);
        OnSuccess();
    }
}
