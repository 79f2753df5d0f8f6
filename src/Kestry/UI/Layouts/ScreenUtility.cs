using Kestry.Cameras;

namespace Kestry.UI;

/// <summary>
/// The size of the area that displays the UI, in world units. Bars at the edges of the window are not part of this
/// area.
/// </summary>
/// <remarks>
/// If you store values that depend on the screen size, update them on
/// <see cref="CameraManager.OnOrthograpicCameraSizeChanged"/>.
/// </remarks>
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

    /// <summary>Width divided by height.</summary>
    /// <remarks>Before the GUI camera exists, this is the aspect ratio of the whole window.</remarks>
    public static float Aspect
    {
        get
        {
            var camera = CameraManager.IsInstanceNull ? null : CameraManager.Instance.GUICamera;
            return camera?.Aspect ?? Display.Main.RenderingSize.X / Display.Main.RenderingSize.Y;
        }
    }

    public static float HalfScreenHeight => ScreenHeight / 2;
    public static float HalfScreenWidth => ScreenWidth / 2;

    /// <summary>Called each time that the size is read, because the window can be resized at any time.</summary>
    public static void UpdateDimensions()
    {
        if (CameraManager.Instance.GUICamera is not { } camera) return;
        s_screenHeight = 2 * camera.OrthographicSize;
        s_screenWidth = camera.Aspect * s_screenHeight;
    }

    /// <summary>Returns whether a point is on the screen. A negative buffer excludes a strip along the edges.</summary>
    public static bool IsPointOnScreen(Vector3 point, float edgeBuffer) =>
        Math.Abs(point.X) <= HalfScreenWidth + edgeBuffer && Math.Abs(point.Y) <= HalfScreenHeight + edgeBuffer;
}
