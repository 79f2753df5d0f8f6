namespace Kestry.UI;

/// <summary>An animation of the object <see cref="Subject"/>. Reports its start and its end.</summary>
public interface ITransition
{
    event Action<ITransition>? Started;
    event Action<ITransition>? Stopped;
    /// <summary>Not raised by any transition of this app.</summary>
    event Action<ITransition, float>? Updated;
    float Delay { get; set; }
    float Duration { get; set; }
    EngineObject? Subject { get; set; }
    void StartTransition();
    void StopTransition();
}

/// <summary>A transition that is stored in an asset.</summary>
/// <remarks>It holds the state of its running animation, so each animated object needs its own copy.</remarks>
public abstract class TransitionAsset : SettingsAsset, ITransition
{
    [Authored] private float _delay = 0, _duration = 0;
    private EngineObject? _subject;

    public virtual event Action<ITransition>? Started;
    public virtual event Action<ITransition>? Stopped;
    public virtual event Action<ITransition, float>? Updated;

    public virtual float Delay { get => _delay; set => _delay = value; }
    public virtual float Duration { get => _duration; set => _duration = value; }
    public virtual EngineObject? Subject { get => _subject; set => _subject = value; }

    public abstract void StartTransition();
    public abstract void StopTransition();

    protected void OnStarted() => Guard.Raise(Started, this);
    protected void OnStopped() => Guard.Raise(Stopped, this);
    protected void OnUpdated(float progress) => Guard.Raise(Updated, this, progress);
}
