namespace Kestry.Benchmarking;

/// <summary>Measures the frame rate of the last frame, and the average of up to 60 frames.</summary>
public sealed class FrameRateStatistics : Component
{
    private const int MaxAveragedFrames = 60;
    private const float MinFrameTime = 0.0001f;

    private int _frameCount;

    public float AverageFrameRate { get; private set; } = 60;
    public float InstantaneousFrameRate { get; private set; } = 60;

    public bool IsAbove(int frameRate) => InstantaneousFrameRate > frameRate && AverageFrameRate > frameRate;

    protected override void Update()
    {
        _frameCount = _frameCount % MaxAveragedFrames + 1;
        InstantaneousFrameRate = 1 / Math.Max(Clock.UnscaledDelta, MinFrameTime);
        AverageFrameRate += (InstantaneousFrameRate - AverageFrameRate) / _frameCount;
    }
}
