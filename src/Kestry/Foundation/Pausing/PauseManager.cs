using Kestry.Patterns.Singleton;

namespace Kestry.Pausing;

public interface IPausable
{
    void OnPause();
    void OnResume();
}

/// <summary>Pauses and resumes an <see cref="IPausable"/>, and remembers whether it is paused.</summary>
/// <remarks>Not used by this app.</remarks>
public class PausableComponent
{
    private bool _isPaused;

    protected IPausable? PausableObj { get; set; }

    public bool IsPaused => _isPaused;

    public void PauseBegin()
    {
        PausableObj?.OnPause();
        _isPaused = true;
    }

    public void PauseEnd()
    {
        PausableObj?.OnResume();
        _isPaused = false;
    }
}

/// <summary>Pauses the whole game by notifying all objects that have subscribed to this manager.</summary>
/// <remarks>The game's clock keeps running.</remarks>
public sealed class PauseManager : Singleton<PauseManager>
{
    // Always empty in this app: its objects subscribe to the events instead.
    private readonly List<PausableComponent?> _listeners = [];
    private readonly CoalescedChange<bool> _pauseChange;

    public PauseManager() => _pauseChange = new(Change);

    static PauseManager() => Statics.Resetting += static () =>
    {
        Paused = Resumed = null;
        Patterns.States.Context.IsPaused = false;
    };

    public static event Action? Paused;
    public static event Action? Resumed;

    /// <summary>Still false while the handlers of <see cref="Paused"/> are called.</summary>
    public bool IsPaused { get; private set; }

    public void Pause() => _pauseChange.Request(true);
    public void Resume() => _pauseChange.Request(false);

    private void Change(bool isPaused)
    {
        if (isPaused == IsPaused) return;
        if (isPaused) Begin();
        else End();
    }

    private void Begin()
    {
        Guard.Raise(Paused);
        IsPaused = true;
        Patterns.States.Context.IsPaused = true;
        foreach (var listener in _listeners) listener?.PauseBegin();
    }

    private void End()
    {
        foreach (var listener in _listeners) listener?.PauseEnd();
        IsPaused = false;
        Patterns.States.Context.IsPaused = false;
        Guard.Raise(Resumed);
    }

    public void ClearAll() => _listeners.Clear();

    public override void Clear()
    {
        base.Clear();
        ClearAll();
    }
}

/// <summary>Base class for components that react when the whole game is paused or resumed.</summary>
/// <remarks>They only react while they are enabled.</remarks>
public abstract class PausableBehaviour : Component
{
    private bool _isPaused;

    protected override void OnEnabled()
    {
        PauseManager.Paused += Pause;
        PauseManager.Resumed += Resume;
        // The pause ended while the component was disabled.
        if (_isPaused && !PauseManager.Instance.IsPaused) Resume();
    }

    protected override void OnDisabled()
    {
        PauseManager.Paused -= Pause;
        PauseManager.Resumed -= Resume;
    }

    private void Pause()
    {
        _isPaused = true;
        OnPaused();
    }

    private void Resume()
    {
        _isPaused = false;
        OnResumed();
    }

    protected abstract void OnPaused();
    protected abstract void OnResumed();
}
