namespace Kestry.Benchmarking;

/// <summary>How many frames a second there are: now, and over up to a second.</summary>
public sealed class FrameRateStatistics : Component
{
    private const int Cycle = 60;
    private const float ShortestFrame = 0.0001f;

    private int _frameCount;

    public float AverageFrameRate { get; private set; } = 60;
    public float InstantaneousFrameRate { get; private set; } = 60;

    /// <summary>Both lie above it.</summary>
    public bool Holds(int frameRate) => InstantaneousFrameRate > frameRate && AverageFrameRate > frameRate;

    protected override void Update()
    {
        _frameCount = _frameCount % Cycle + 1;
        InstantaneousFrameRate = 1 / Math.Max(Clock.UnscaledDelta, ShortestFrame);
        AverageFrameRate += (InstantaneousFrameRate - AverageFrameRate) / _frameCount;
    }
}
