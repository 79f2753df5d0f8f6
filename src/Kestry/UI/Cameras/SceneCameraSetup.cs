namespace Kestry.Cameras;

/// <summary>How much the standing cameras see on which screen.</summary>
public sealed class SceneCameraSetup : SettingsAsset
{
    private const string Path = "Prefabs/Cameras/SceneCameraSetup";

    [Authored] private bool _respectSafeAreas = true;
    [Authored] private float _defaultCameraOrthographicSize = 384;
    [Authored] private float _minSupportAspectRatio = 1.3333334f;
    [Authored] private float _orthographicSize = 320;
    [Authored] private List<string> _sceneKeys = [];

    private string? _sceneKey;

    public static SceneCameraSetup? GetCameraSetup() => Resources.Load<SceneCameraSetup>(Path);

    public void RefreshCamerasForScene(string? sceneKey)
    {
        _sceneKey = sceneKey;
        if (!ShouldApplyCameraChanges()) return;
        if (ContainsKeyForScene(sceneKey)) CameraManager.Instance.ChangeOrthographicSize(_orthographicSize);
        else ReloadDefaults();
    }

    /// <summary>The window has another shape, and the cameras the sizes that fit it: the screen that was last refreshed may want its own.</summary>
    internal void FollowWindow()
    {
        if (_sceneKey is not null) RefreshCamerasForScene(_sceneKey);
    }

    /// <summary>On a screen of exactly the smallest ratio the cameras are right as they are.</summary>
    public bool ShouldApplyCameraChanges() =>
        _respectSafeAreas && CameraManager.Instance.GUICamera is { } camera && Math.Abs(camera.Aspect - _minSupportAspectRatio) > float.Epsilon;

    public bool ContainsKeyForScene(string? sceneKey) => sceneKey is not null && _sceneKeys.Contains(sceneKey);
    public void ReloadDefaults() => CameraManager.Instance.ChangeOrthographicSize(_defaultCameraOrthographicSize);
}
