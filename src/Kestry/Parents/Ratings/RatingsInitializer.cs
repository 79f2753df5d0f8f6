using Kestry.Initialization;

namespace Kestry.Ratings;

public sealed class RatingsInitializer : ModuleInitializer
{
    public override bool IsModuleInitialized => !RateThisAppManager.IsInstanceNull;

    protected override void InitializeModule()
    {
        RateThisAppManager.PrewarmInstance();
        OnSuccess();
    }
}
