using Kestry.Utilities;

namespace Kestry.Saving.Cloud;

/// <summary>Tries something again after 5 seconds, then after 10, up to a minute, and then no more in this run.</summary>
internal sealed class Retry
{
    private const float Step = 5, Longest = 60;

    private float _delay;
    private Timer? _timer;

    /// <summary>False when it was tried often enough.</summary>
    public bool Schedule(Action again)
    {
        if (_timer is not null) return true;
        if (_delay >= Longest) return false;
        _timer = new Timer(_delay += Step)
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
