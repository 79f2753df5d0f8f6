namespace Kestry.Cameras;

/// <summary>
/// Disables all cameras except that of the GUI while a view covers the whole screen, because nobody can see what they
/// draw.
/// </summary>
public sealed class CoveredCameras
{
    private const string GUICamera = "GUICamera";

    private readonly List<Camera> _disabledCameras = [];

    public void Disable()
    {
        if (_disabledCameras.Count > 0 || CameraManager.IsInstanceNull) return;
        var others = CameraManager.Instance.GetCamerasExcept(GUICamera);
        _disabledCameras.AddRange(others.Where(static camera => camera.Enabled));
        foreach (var camera in _disabledCameras) camera.Enabled = false;
    }

    /// <summary>Enables the cameras again that <see cref="Disable"/> has disabled.</summary>
    public void Restore()
    {
        foreach (var camera in _disabledCameras)
            if (camera != null) camera.Enabled = true;
        _disabledCameras.Clear();
    }
}
