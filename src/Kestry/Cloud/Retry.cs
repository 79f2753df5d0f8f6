using Kestry.Utilities;

namespace Kestry.Saving.Cloud;

/// <summary>
/// Repeats a failed operation after 5 seconds, then after 10, 15 and so on, up to 60. After that, there are no more retries in this session.
/// </summary>
internal sealed class Retry
{
    private const float DelayStep = 5, MaxDelay = 60;            // seconds

    private Timer? _timer;

    public bool IsScheduled => _timer is not null;
    /// <summary>Delay of the most recent retry, in seconds. 0 if there was none.</summary>
    public float Delay { get; private set; }

    /// <summary>False if there are no more retries.</summary>
    public bool Schedule(Action action)
    {
        if (_timer is not null) return true;
        if (Delay >= MaxDelay) return false;
        _timer = new Timer(Delay += DelayStep)
        {
            OnDone = () =>
            {
                Cancel();
                action();
            }
        };
        _timer.Start();
        return true;
    }

    public void Cancel() => _timer = null;
    public void Update() => _timer?.Update();
}
