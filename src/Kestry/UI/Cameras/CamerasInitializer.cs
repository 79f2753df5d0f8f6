using Kestry.Initialization;

namespace Kestry.Cameras;

public sealed class CamerasSettings : ModuleSettings
{
    [Authored] private bool _isOverlayEnabled = true;
    [Authored] private SceneObject?[] _overlayTemplates = [];

    public bool IsOverlayEnabled => _isOverlayEnabled;
    /// <summary>Objects that are created at startup and shown in front of every view until the app quits.</summary>
    public SceneObject?[] OverlayTemplates => _overlayTemplates;
}

public sealed class CamerasInitializer : ModuleInitializer<CamerasSettings>
{
    public override bool IsModuleInitialized => !CameraManager.IsInstanceNull;

    protected override void InitializeModule()
    {
        CameraManager.Init();
        if (Settings is { IsOverlayEnabled: true })
            InitializerUtility.DontDestroyOnLoad(InitializerUtility.Instantiate(Settings.OverlayTemplates));
        OnSuccess();
    }
}
