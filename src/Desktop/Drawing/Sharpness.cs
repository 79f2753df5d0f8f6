namespace Desktop.Drawing;

/// <summary>The part of the screen's resolution that places are drawn in: less where frames take too long, as on a fine screen with a weak card.</summary>
internal sealed class Sharpness
{
    private const int Look = 60;                             // frames
    private const float Late = 1 / 45f, Step = 0.85f, Least = 0.55f;

    private int frames, late;

    public float Part { get; private set; } = 1;

    /// <param name="seconds">That the last frame took.</param>
    public void Follow(float seconds)
    {
        if (seconds > Late) late++;
        if (++frames < Look) return;
        if (late > Look / 2) Part = Math.Max(Least, Part * Step);
        frames = late = 0;
    }
}
