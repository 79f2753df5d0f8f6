using Kestry.Initialization;

namespace Kestry.UI;

public sealed class KUIModuleSettings : ModuleSettings
{
    [Authored] private SceneObject? _defaultEventSystem = null;

    public SceneObject? DefaultEventSystem => _defaultEventSystem;
}

/// <summary>Makes the event system that listens when no screen has one of its own.</summary>
public sealed class KUIModuleInitializer : ModuleInitializer<KUIModuleSettings>
{
    private IInputSystemController? _defaultEventSystemController;

    public override bool IsModuleInitialized => true;

    protected override void InitializeModule()
    {
        if (Settings?.DefaultEventSystem is { } template && template != null)
        {
            var made = Objects.Copy(template);
            made.Name = template.Name;
            made.KeepAcrossScenes();
            _defaultEventSystemController = made.Get<IInputSystemController>();
            if (_defaultEventSystemController is not null) InputSystemHandler.RegisterDefaultSystem(_defaultEventSystemController);
        }
        OnSuccess();
    }
}
