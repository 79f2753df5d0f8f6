namespace Desktop.Drawing;

/// <summary>Reduces the resolution of stages if frames take too long, as with a large screen and a weak GPU.</summary>
internal sealed class DynamicResolution
{
    private const int CheckInterval = 60;                   // frames
    private const float SlowFrameTime = 1 / 45f, Factor = 0.85f, MinPart = 0.55f;

    private int frames, slowFrames;

    /// <summary>Resolution of stages, as a fraction of the screen's.</summary>
    public float Scale { get; private set; } = 1;

    /// <param name="seconds">Duration of the last frame.</param>
    public void AddFrame(float seconds)
    {
        if (seconds > SlowFrameTime) slowFrames++;
        if (++frames < CheckInterval) return;
        if (slowFrames > CheckInterval / 2) Scale = Math.Max(MinPart, Scale * Factor);
        frames = slowFrames = 0;
    }
}
