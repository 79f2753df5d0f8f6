namespace Engine;

/// <summary>How a picture is fitted to the place where it is shown.</summary>
public enum VideoAspect { NoScaling, FitVertically, FitHorizontally, FitInside, FitOutside, Stretch }

public static class VideoAspects
{
    /// <summary>The size at which a picture is shown in a place of that size.</summary>
    public static Vector2 Fit(this VideoAspect aspect, Vector2 picture, Vector2 place)
    {
        bool isWider = picture.X * place.Y > place.X * picture.Y;
        return aspect switch
        {
            VideoAspect.NoScaling => picture,
            VideoAspect.Stretch => place,
            _ when picture.X <= 0 || picture.Y <= 0 => Vector2.Zero,
            VideoAspect.FitVertically => picture * (place.Y / picture.Y),
            VideoAspect.FitHorizontally => picture * (place.X / picture.X),
            _ => picture * (isWider == (aspect == VideoAspect.FitInside) ? place.X / picture.X : place.Y / picture.Y)
        };
    }
}
