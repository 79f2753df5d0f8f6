namespace Kestry.Events;

/// <summary>An event that lives in a settings file: components that do not know each other raise and answer it.</summary>
public abstract class ScriptableEvent : SettingsAsset
{
    public abstract void Invoke();
}

public abstract class ScriptableEvent<T> : ScriptableEvent
{
    public event Action<T?>? Invoked;

    public override void Invoke() => Invoke(default);
    public void Invoke(T? arguments) => Guard.Raise(Invoked, arguments);
}

/// <summary>Answers an event while it is enabled, in the way that content says.</summary>
public abstract class ScriptableEventHandler<T> : Component
{
    [Authored] private ScriptableEvent<T>? _event = null;
    [Authored] private Listeners<T?>? _response = null;

    public ScriptableEvent<T>? Event
    {
        get => _event;
        set
        {
            Listen(false);
            _event = value;
            if (IsActiveAndEnabled) Listen(true);
        }
    }

    protected override void OnEnabled() => Listen(true);
    protected override void OnDisabled() => Listen(false);

    private void Listen(bool on)
    {
        if (_event == null) return;
        _event.Invoked -= Answer;
        if (on) _event.Invoked += Answer;
    }

    private void Answer(T? arguments) => _response?.Invoke(arguments);
}

/// <summary>Raises an event, for controls and clips to call.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public abstract class ScriptableEventInvoker<T> : Component
{
    [Authored] private ScriptableEvent<T>? _event = null;

    public void Invoke(T? arguments)
    {
        if (_event != null) _event.Invoke(arguments);
    }
}
