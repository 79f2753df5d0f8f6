using Kestry.Utilities;

namespace Kestry.Saving.Cloud;

/// <summary>
/// Repeats an operation that has failed: after 5 seconds, then after another 10, 15 and so on, up to 5 minutes. A
/// service that fails may be overloaded, so it is asked less and less often.
/// </summary>
internal sealed class Retry
{
    private const float DelayStep = 5, MaxDelay = 300;           // seconds

    private Timer? _timer;

    public bool IsWaiting => _timer is not null;
    /// <summary>Delay of the most recent retry, in seconds. 0 if the operation has succeeded since then.</summary>
    public float Delay { get; private set; }

    public void Schedule(Action operation)
    {
        _timer = new Timer(Delay = Math.Min(Delay + DelayStep, MaxDelay))
        {
            OnDone = () =>
            {
                Cancel();
                operation();
            }
        };
        _timer.Start();
    }

    /// <summary>Called when the operation starts before the delay is over.</summary>
    public void Cancel() => _timer = null;

    /// <summary>Called when the operation has succeeded, or when the internet is back.</summary>
    /// <remarks>The next delay is short again.</remarks>
    public void Reset()
    {
        Cancel();
        Delay = 0;
    }

    public void Update() => _timer?.Update();
}
