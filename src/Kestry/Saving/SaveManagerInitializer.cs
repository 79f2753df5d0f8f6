using Kestry.Initialization;

namespace Kestry.Saving.Initialization;

/// <summary>Creates the save manager and loads the save data.</summary>
public sealed class SavingInitializer : ModuleInitializer
{
    public override bool IsModuleInitialized => !SaveManager.IsInstanceNull;

    protected override void InitializeModule()
    {
        SaveManager.Instance.Load();
        OnSuccess();
    }
}
