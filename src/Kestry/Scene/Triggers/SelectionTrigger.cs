namespace Kestry.Triggers.Behaviours;

/// <summary>
/// Raises events when its object is selected, when it is deselected, and when another object is selected after that.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public sealed class SelectionTrigger
    : Component, ISelectionTrigger, ISelectHandler, IDeselectHandler, IUpdateSelectedHandler
{
    [Authored] private SelectionTriggerEventFlags _eventMask = SelectionTriggerEventFlags.None;
    [Authored] private Listeners<ISelectionTrigger, EventData> _deselected = new();
    [Authored] private Listeners<ISelectionTrigger, EventData> _selected = new();
    [Authored] private Listeners<ISelectionTrigger, EventData> _supplanted = new();
    [Authored] private Listeners<ISelectionTrigger, EventData> _updated = new();

    private bool _isAwaitingSelectionChange;

    public event Action<ISelectionTrigger, EventData> Deselected
    {
        add => _deselected.Add(value);
        remove => _deselected.Remove(value);
    }
    public event Action<ISelectionTrigger, EventData> Selected
    {
        add => _selected.Add(value);
        remove => _selected.Remove(value);
    }
    /// <summary>Raised when another object is selected after this one was deselected. This can be much later.</summary>
    public event Action<ISelectionTrigger, EventData> Supplanted
    {
        add => _supplanted.Add(value);
        remove => _supplanted.Remove(value);
    }
    /// <summary>Raised in each frame while the object is selected.</summary>
    public event Action<ISelectionTrigger, EventData> Updated
    {
        add => _updated.Add(value);
        remove => _updated.Remove(value);
    }

    public bool IsSelected { get; private set; }
    public bool IsEnabled { get => IsActiveAndEnabled; set => Enabled = value; }

    public void Select()
    {
        if (EventSystem.Current is { } system && system.Selected != Object) system.Select(Object);
    }

    public void Deselect()
    {
        if (EventSystem.Current is { } system && system.Selected == Object) system.Select(null);
    }

    /// <summary>
    /// Resets <see cref="IsSelected"/> if another object was selected while this trigger was disabled.
    /// </summary>
    protected override void OnEnabled() => IsSelected &= EventSystem.Current?.Selected == Object;

    void ISelectHandler.OnSelect(EventData e)
    {
        if (IsSelected) return;
        (_isAwaitingSelectionChange, IsSelected) = (false, true);
        Raise(e, SelectionTriggerEventFlags.Selected, _selected);
    }

    void IDeselectHandler.OnDeselect(EventData e)
    {
        if (!IsSelected) return;
        (_isAwaitingSelectionChange, IsSelected) = (true, false);
        Raise(e, SelectionTriggerEventFlags.Deselected, _deselected);
    }

    void IUpdateSelectedHandler.OnUpdateSelected(EventData e) => Raise(e, SelectionTriggerEventFlags.Updated, _updated);

    protected override void Update()
    {
        if (!_isAwaitingSelectionChange) return;
        if (EventSystem.Current is not { Selected: { } selected } system || selected == Object) return;
        _isAwaitingSelectionChange = false;
        Raise(new EventData(system), SelectionTriggerEventFlags.Supplanted, _supplanted);
    }

    private void Raise(
        EventData eventData,
        SelectionTriggerEventFlags flag,
        Listeners<ISelectionTrigger, EventData> listeners)
    {
        ArgumentNullException.ThrowIfNull(eventData);
        if ((_eventMask & flag) != 0) listeners.Invoke(this, eventData);
    }
}
