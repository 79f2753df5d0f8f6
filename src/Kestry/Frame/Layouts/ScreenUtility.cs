using Kestry.Cameras;

namespace Kestry.UI;

/// <summary>The screen as the camera of the interface sees it, in units of the world.</summary>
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
