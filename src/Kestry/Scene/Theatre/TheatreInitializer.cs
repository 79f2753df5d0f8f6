using Kestry.Core;
using Kestry.Initialization;

namespace Kestry.Theatre;

public sealed class TheatreInitializer : ModuleInitializer
{
    public override bool IsModuleInitialized => CoreServices.Get<ITheatreService>() is not null;

    protected override void InitializeModule()
    {
        CoreServices.Set<ITheatreService>(new TheatreService());
        OnSuccess();
    }
}
