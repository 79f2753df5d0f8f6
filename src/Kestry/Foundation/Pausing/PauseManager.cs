using Kestry.Patterns.Singleton;

namespace Kestry.Pausing;

public interface IPausable
{
    void OnPause();
    void OnResume();
}

/// <summary>Drives something that can be paused.</summary>
public class PausableComponent
{
    protected IPausable? PausableObj { get; set; }
    private bool _isPaused;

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

/// <summary>The pause of the whole game. It is a word to those who listen, no stop of the clock.</summary>
public sealed class PauseManager : Singleton<PauseManager>
{
    private readonly List<PausableComponent?> _listeners = [];
    private readonly CoalescedChange<bool> _wish;

    public PauseManager() => _wish = new(Change);

    static PauseManager() => Statics.Resetting += static () =>
    {
        Paused = Resumed = null;
        Patterns.States.Context.IsPaused = false;
    };

    public static event Action? Paused;
    public static event Action? Resumed;

    /// <summary>Still false while <see cref="Paused"/> is raised.</summary>
    public bool IsPaused { get; private set; }

    public void Pause() => _wish.Request(true);
    public void Resume() => _wish.Request(false);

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

/// <summary>A component that follows the pause while it is enabled.</summary>
public abstract class PausableBehaviour : Component
{
    private bool _isPaused;

    protected override void OnEnabled()
    {
        PauseManager.Paused += Pause;
        PauseManager.Resumed += Resume;
        if (_isPaused && !PauseManager.Instance.IsPaused) Resume();            // the pause has ended while it was away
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
