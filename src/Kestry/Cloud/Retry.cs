using Kestry.Utilities;

namespace Kestry.Saving.Cloud;

/// <summary>Tries something again after 5 seconds, then after 10, up to a minute, and then no more in this run.</summary>
internal sealed class Retry
{
    private const float Step = 5, Longest = 60;

    private Timer? _timer;

    public bool IsScheduled => _timer is not null;
    /// <summary>The last one, in seconds.</summary>
    public float Delay { get; private set; }

    /// <summary>False when it was tried often enough.</summary>
    public bool Schedule(Action again)
    {
        if (_timer is not null) return true;
        if (Delay >= Longest) return false;
        _timer = new Timer(Delay += Step)
        {
            OnDone = () =>
            {
                Cancel();
                again();
            }
        };
        _timer.Start();
        return true;
    }

    public void Cancel() => _timer = null;
    public void Update() => _timer?.Update();
}
