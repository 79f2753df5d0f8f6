namespace Kestry.Video;

/// <summary>
/// Returns the size at which an image is shown. <c>source</c> is the size of the image, and <c>target</c> is the size
/// of the available area.
/// </summary>
public delegate Vector2 ScalingMethod(Vector2 source, Vector2 target);

public static class ScalingMethods
{
    public static Vector2 NoScaling(Vector2 source, Vector2 target) => VideoAspect.NoScaling.Fit(source, target);
    public static Vector2 FitVertically(Vector2 source, Vector2 target) =>
        VideoAspect.FitVertically.Fit(source, target);
    public static Vector2 FitHorizontally(Vector2 source, Vector2 target) =>
        VideoAspect.FitHorizontally.Fit(source, target);
    public static Vector2 FitInside(Vector2 source, Vector2 target) => VideoAspect.FitInside.Fit(source, target);
    public static Vector2 FitOutside(Vector2 source, Vector2 target) => VideoAspect.FitOutside.Fit(source, target);
    public static Vector2 Stretch(Vector2 source, Vector2 target) => VideoAspect.Stretch.Fit(source, target);

    /// <summary>Returns null for an unknown mode.</summary>
    public static ScalingMethod? GetMethod(VideoAspect mode) => mode switch
    {
        VideoAspect.NoScaling => NoScaling,
        VideoAspect.FitVertically => FitVertically,
        VideoAspect.FitHorizontally => FitHorizontally,
        VideoAspect.FitInside => FitInside,
        VideoAspect.FitOutside => FitOutside,
        VideoAspect.Stretch => Stretch,
        _ => null
    };
}
