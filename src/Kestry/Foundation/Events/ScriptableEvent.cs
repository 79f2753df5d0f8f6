namespace Kestry.Events;

/// <summary>
/// An event that is stored as a settings file, so that components can raise and handle it without references to each
/// other.
/// </summary>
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

/// <summary>
/// Calls the listeners that are set in the content each time that <see cref="Event"/> is raised while this component is
/// enabled.
/// </summary>
public abstract class ScriptableEventHandler<T> : Component
{
    [Authored] private ScriptableEvent<T>? _event = null;
    [Authored] private Listeners<T?>? _response = null;

    public ScriptableEvent<T>? Event
    {
        get => _event;
        set
        {
            SetSubscribed(false);
            _event = value;
            if (IsActiveAndEnabled) SetSubscribed(true);
        }
    }

    protected override void OnEnabled() => SetSubscribed(true);
    protected override void OnDisabled() => SetSubscribed(false);

    private void SetSubscribed(bool isSubscribed)
    {
        if (_event == null) return;
        _event.Invoked -= OnInvoked;
        if (isSubscribed) _event.Invoked += OnInvoked;
    }

    private void OnInvoked(T? arguments) => _response?.Invoke(arguments);
}

/// <summary>Raises an event. Called by UI controls and animation clips.</summary>
/// <remarks>Not used by this app.</remarks>
public abstract class ScriptableEventInvoker<T> : Component
{
    [Authored] private ScriptableEvent<T>? _event = null;

    public void Invoke(T? arguments)
    {
        if (_event != null) _event.Invoke(arguments);
    }
}
