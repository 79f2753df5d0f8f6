using Kestry.Initialization;

namespace Kestry.Saving.Initialization;

/// <summary>Starts the save manager.</summary>
public sealed class SavingInitializer : ModuleInitializer
{
    public override bool IsModuleInitialized => !SaveManager.IsInstanceNull;

    protected override void InitializeModule()
    {
        SaveManager.Instance.Load();
        OnSuccess();
    }
}
