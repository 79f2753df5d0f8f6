namespace Engine;

/// <summary>Tells taps from other touches.</summary>
/// <remarks>
/// Small children tap slowly, and don't hold a finger still. <c>src/README.md</c> lists what a finger means on each
/// kind of object.
/// </remarks>
public static class TapLimits
{
    // Seconds
    /// <summary>For objects that only react to taps. A longer touch is meant for the ground.</summary>
    public const float Duration = 0.35f;
    /// <summary>For the ground, and objects that a finger may rub or that can slide away from under it.</summary>
    /// <remarks>A finger that has not moved for longer is resting.</remarks>
    public const float SlowDuration = 0.7f;

    /// <summary>How far a finger may move during a tap, as a fraction of the screen's height.</summary>
    public const float Drift = 0.04f;

    /// <summary>Returns whether a finger has moved farther than during a tap.</summary>
    public static bool HasDrifted(Vector2 from, Vector2 to) =>
        Vector2.Distance(from, to) >= Drift * Display.Main.RenderingSize.Y;
}
