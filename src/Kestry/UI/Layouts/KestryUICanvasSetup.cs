using Kestry.Cameras;

namespace Kestry.UI;

public enum CameraTypes { Main, GUI }

/// <summary>Displays the canvas through the main camera or the GUI camera.</summary>
/// <remarks>Not used by this app.</remarks>
public class KestryUICanvasSetup : Component
{
    [Authored] private CameraTypes _cameraToAttachTo = CameraTypes.Main;

    protected override void OnEnabled()
    {
        if (Get<Canvas>() is not { } canvas) return;
        canvas.Mode = RenderMode.ScreenCamera;
        var cameras = CameraManager.Instance;
        canvas.Camera = _cameraToAttachTo == CameraTypes.GUI ? cameras.GUICamera : cameras.MainCamera;
    }
}
