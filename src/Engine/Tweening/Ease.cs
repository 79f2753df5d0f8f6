namespace Engine;

/// <summary>How an animation speeds up and slows down.</summary>
/// <remarks>Back and elastic curves overshoot: on their way, they leave the range from 0 to 1.</remarks>
public enum Ease
{
    Linear,
    InSine, OutSine, InOutSine,
    InQuad, OutQuad, InOutQuad,
    InCubic, OutCubic, InOutCubic,
    InQuart, OutQuart, InOutQuart,
    InQuint, OutQuint, InOutQuint,
    InExpo, OutExpo, InOutExpo,
    InCirc, OutCirc, InOutCirc,
    InBack, OutBack, InOutBack,
    InElastic, OutElastic, InOutElastic,
    InBounce, OutBounce, InOutBounce
}

public static class Easing
{
    /// <summary>Converts elapsed time into progress, both from 0 (start) to 1 (end).</summary>
    public static float At(this Ease ease, float time)
    {
        if (ease == Ease.Linear) return time;
        // Some of the formulas below only come close to 0 at the start and to 1 at the end, so these two values are
        // returned directly.
        if (time <= 0) return 0;
        if (time >= 1) return 1;
        if (ease == Ease.OutQuad) return time * (2 - time); // a faster formula for the default easing of tweens
        int family = ((int)ease - 1) / 3;
        return (((int)ease - 1) % 3) switch
        {
            0 => In(family, time),
            1 => 1 - In(family, 1 - time),
            _ => time < 0.5f ? In(family, time * 2) / 2 : 1 - In(family, 2 - time * 2) / 2
        };
    }

    private static float In(int family, float t) => family switch
    {
        0 => 1 - MathF.Cos(t * MathF.PI / 2),
        1 => t * t,
        2 => t * t * t,
        3 => t * t * t * t,
        4 => t * t * t * t * t,
        5 => MathF.Pow(2, 10 * t - 10),
        6 => 1 - MathF.Sqrt(1 - t * t),
        7 => t * t * (2.70158f * t - 1.70158f),
        8 => -MathF.Pow(2, 10 * t - 10) * MathF.Sin((t * 10 - 10.75f) * MathF.Tau / 3),
        _ => 1 - Bounce(1 - t)
    };

    private static float Bounce(float t)
    {
        const float steepness = 7.5625f, width = 2.75f;
        if (t < 1 / width) return steepness * t * t;
        var (shift, floor) = t < 2 / width ? (1.5f, 0.75f) : t < 2.5f / width ? (2.25f, 0.9375f) : (2.625f, 0.984375f);
        t -= shift / width;
        return steepness * t * t + floor;
    }
}
