using Kestry.Cameras;

namespace Kestry.UI;

/// <summary>
/// The picture that shows the screens, in units of the world: a window of another shape has bars beside it, which are no part of it. Who keeps what
/// follows from its size asks again on <see cref="CameraManager.OnOrthograpicCameraSizeChanged"/>.
/// </summary>
public static class ScreenUtility
{
    private static float s_screenHeight, s_screenWidth;

    public static float ScreenHeight
    {
        get
        {
            UpdateDimensions();
            return s_screenHeight;
        }
    }

    public static float ScreenWidth
    {
        get
        {
            UpdateDimensions();
            return s_screenWidth;
        }
    }

    /// <summary>Width to height. Before there is such a picture, the whole window counts.</summary>
    public static float Aspect => (CameraManager.IsInstanceNull ? null : CameraManager.Instance.GUICamera)?.Aspect ?? Display.Main.RenderingSize.X / Display.Main.RenderingSize.Y;

    public static float HalfScreenHeight => ScreenHeight / 2;
    public static float HalfScreenWidth => ScreenWidth / 2;

    /// <summary>Asked each time: a window may change its size at any moment.</summary>
    public static void UpdateDimensions()
    {
        if (CameraManager.Instance.GUICamera is not { } camera) return;
        s_screenHeight = 2 * camera.OrthographicSize;
        s_screenWidth = camera.Aspect * s_screenHeight;
    }

    /// <summary>A buffer below 0 leaves out a strip along the edges.</summary>
    public static bool IsPointOnScreen(Vector3 point, float edgeBuffer) =>
        Math.Abs(point.X) <= HalfScreenWidth + edgeBuffer && Math.Abs(point.Y) <= HalfScreenHeight + edgeBuffer;
}
