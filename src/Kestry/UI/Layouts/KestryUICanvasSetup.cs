using Kestry.Cameras;

namespace Kestry.UI;

public enum CameraTypes { Main, GUI }

/// <summary>Hangs the canvas before one of the standing cameras.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public class KestryUICanvasSetup : Component
{
    [Authored] private CameraTypes _cameraToAttachTo = CameraTypes.Main;

    protected override void OnEnabled()
    {
        if (Get<Canvas>() is not { } canvas) return;
        canvas.Mode = RenderMode.ScreenCamera;
        canvas.Camera = _cameraToAttachTo == CameraTypes.GUI ? CameraManager.Instance.GUICamera : CameraManager.Instance.MainCamera;
    }
}
