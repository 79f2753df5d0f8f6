using Kestry.Timing;

namespace Kestry.Vellox.Tokens;

/// <summary>Collects a token automatically if the player has not picked it up after some time.</summary>
public sealed class TokenAutoCollector : Component
{
    /// <summary>Seconds.</summary>
    [Authored] private float _delay = 5;
    [Authored] private TokenBehaviour? _token = null;
    private AutoTimer? _timer;

    public float Delay { get => _delay; set => _delay = value; }

    protected override void OnFieldsRestored() => _token ??= Get<TokenBehaviour>();
    protected override void OnWake() => _timer = new(this, 0);

    protected override void OnEnabled()
    {
        _timer!.Completed += OnTimerCompleted;
        if (_token == null) return;
        _token.CollectionStarted += OnCollectionStarted;
        _token.SpawningEnded += OnSpawningEnded;
    }

    protected override void OnDisabled()
    {
        _timer!.Completed -= OnTimerCompleted;
        if (_token is null) return;
        _token.CollectionStarted -= OnCollectionStarted;
        _token.SpawningEnded -= OnSpawningEnded;
    }

    protected override void OnDestroyed() => _timer?.Dispose();

    public void StartTimer()
    {
        _timer!.Duration = Delay;
        _timer.Start();
    }

    /// <summary>Collects the token without its animation.</summary>
    /// <remarks>Does nothing if the timer that would collect it automatically is not running.</remarks>
    public void CollectInstantly()
    {
        if (!_timer!.IsStarted) return;
        _timer.Stop();
        if (_token != null) _token.Collect(true);
    }

    private void OnSpawningEnded(IToken token) => StartTimer();
    private void OnCollectionStarted(IToken token) => _timer!.Stop();

    private void OnTimerCompleted(ITimer timer)
    {
        if (_token != null) _token.Collect(false);
    }
}
