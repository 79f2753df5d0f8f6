namespace Engine;

/// <summary>How a video is scaled to fit the area in which it is shown.</summary>
public enum VideoAspect { NoScaling, FitVertically, FitHorizontally, FitInside, FitOutside, Stretch }

public static class VideoAspects
{
    /// <summary>Returns the size at which a video is shown in an area.</summary>
    public static Vector2 Fit(this VideoAspect aspect, Vector2 video, Vector2 area)
    {
        bool isWider = video.X * area.Y > area.X * video.Y;
        return aspect switch
        {
            VideoAspect.NoScaling => video,
            VideoAspect.Stretch => area,
            _ when video.X <= 0 || video.Y <= 0 => Vector2.Zero,
            VideoAspect.FitVertically => video * (area.Y / video.Y),
            VideoAspect.FitHorizontally => video * (area.X / video.X),
            _ => video * (isWider == (aspect == VideoAspect.FitInside) ? area.X / video.X : area.Y / video.Y)
        };
    }
}
