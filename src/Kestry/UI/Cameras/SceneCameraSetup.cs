namespace Kestry.Cameras;

/// <summary>Sets the orthographic size of the main camera and the UI camera for each view.</summary>
public sealed class SceneCameraSetup : SettingsAsset
{
    private const string Path = "Prefabs/Cameras/SceneCameraSetup";

    /// <summary>If false, this asset doesn't change the cameras.</summary>
    [Authored] private bool _respectSafeAreas = true;
    [Authored] private float _defaultCameraOrthographicSize = 384;
    [Authored] private float _minSupportAspectRatio = 1.3333334f;
    /// <summary>The size for the views in <see cref="_sceneKeys"/>. All other views have the default size.</summary>
    [Authored] private float _orthographicSize = 320;
    /// <summary>Keys of views, not of scenes.</summary>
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

    /// <summary>
    /// Sets the orthographic size for the current view again, after <see cref="CameraManager"/> has changed it to fit a
    /// resized window.
    /// </summary>
    internal void ReapplySize()
    {
        if (_sceneKey is not null) RefreshCamerasForScene(_sceneKey);
    }

    /// <summary>
    /// Returns false if the display has exactly the minimum aspect ratio: the cameras already fit it.
    /// </summary>
    public bool ShouldApplyCameraChanges()
    {
        if (!_respectSafeAreas || CameraManager.Instance.GUICamera is not { } camera) return false;
        return Math.Abs(camera.Aspect - _minSupportAspectRatio) > float.Epsilon;
    }

    public bool ContainsKeyForScene(string? sceneKey) => sceneKey is not null && _sceneKeys.Contains(sceneKey);
    public void ReloadDefaults() => CameraManager.Instance.ChangeOrthographicSize(_defaultCameraOrthographicSize);
}
