namespace Kestry.Video;

/// <summary>The size at which a picture is shown in a place of that size.</summary>
public delegate Vector2 ScalingMethod(Vector2 source, Vector2 target);

public static class ScalingMethods
{
    /// <summary>None for a mode that nobody knows.</summary>
    public static ScalingMethod? GetMethod(VideoAspect mode) => Enum.IsDefined(mode) ? (source, target) => mode.Fit(source, target) : null;
}
