using Kestry.Extensions;

namespace Kestry.Timing;

/// <summary>Measures a duration with the system clock, in whole seconds or whole milliseconds.</summary>
public sealed class DurationTracker
{
    private double _startTime, _endTime;

    public void Begin() => _startTime = Clock.UtcNow.ToUnixTime();
    public void BeginInMilliseconds() => _startTime = Clock.UtcNow.ToUnixTimeMilliseconds();

    /// <summary>Returns the seconds since <see cref="Begin"/>, and continues to measure.</summary>
    public double CurrentTimeElapsed()
    {
        _endTime = Clock.UtcNow.ToUnixTime();
        return _endTime - _startTime;
    }

    public double End()
    {
        double elapsed = CurrentTimeElapsed();
        _startTime = _endTime = 0;
        return elapsed;
    }

    public double EndInMilliseconds()
    {
        double elapsed = Clock.UtcNow.ToUnixTimeMilliseconds() - _startTime;
        _startTime = _endTime = 0;
        return elapsed;
    }
}
