using Kestry.Initialization;

namespace Kestry.UI;

public sealed class KUIModuleSettings : ModuleSettings
{
    [Authored] private SceneObject? _defaultEventSystem = null;

    public SceneObject? DefaultEventSystem => _defaultEventSystem;
}

/// <summary>Creates the default event system, which is enabled while no view has an event system of its own.</summary>
public sealed class KUIModuleInitializer : ModuleInitializer<KUIModuleSettings>
{
    private IInputSystemController? _defaultEventSystemController;

    public override bool IsModuleInitialized => true;

    protected override void InitializeModule()
    {
        if (Settings?.DefaultEventSystem.OrNull() is { } template)
        {
            var instance = Objects.Copy(template);
            instance.Name = template.Name;
            instance.KeepAcrossScenes();
            _defaultEventSystemController = instance.Get<IInputSystemController>();
            if (_defaultEventSystemController is not null)
                InputSystemHandler.RegisterDefaultSystem(_defaultEventSystemController);
        }
        OnSuccess();
    }
}
