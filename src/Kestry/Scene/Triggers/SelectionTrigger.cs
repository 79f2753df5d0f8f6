namespace Kestry.Triggers.Behaviours;

/// <summary>Tells when its object is selected, and when another one takes its place.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public sealed class SelectionTrigger : Component, ISelectionTrigger, ISelectHandler, IDeselectHandler, IUpdateSelectedHandler
{
    [Authored] private SelectionTriggerEventFlags _eventMask = SelectionTriggerEventFlags.None;
    [Authored] private Listeners<ISelectionTrigger, EventData> _deselected = new();
    [Authored] private Listeners<ISelectionTrigger, EventData> _selected = new();
    [Authored] private Listeners<ISelectionTrigger, EventData> _supplanted = new();
    [Authored] private Listeners<ISelectionTrigger, EventData> _updated = new();

    private bool _isAwaitingSelectionChange;

    public event Action<ISelectionTrigger, EventData> Deselected { add => _deselected.Add(value); remove => _deselected.Remove(value); }
    public event Action<ISelectionTrigger, EventData> Selected { add => _selected.Add(value); remove => _selected.Remove(value); }
    /// <summary>After it was deselected, when another object is selected, be it much later.</summary>
    public event Action<ISelectionTrigger, EventData> Supplanted { add => _supplanted.Add(value); remove => _supplanted.Remove(value); }
    /// <summary>In each frame in which it is selected.</summary>
    public event Action<ISelectionTrigger, EventData> Updated { add => _updated.Add(value); remove => _updated.Remove(value); }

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

    /// <summary>While it was off, it has not heard of another one.</summary>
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
        if (!_isAwaitingSelectionChange || EventSystem.Current is not { Selected: { } selected } system || selected == Object) return;
        _isAwaitingSelectionChange = false;
        Raise(new EventData(system), SelectionTriggerEventFlags.Supplanted, _supplanted);
    }

    private void Raise(EventData eventData, SelectionTriggerEventFlags flag, Listeners<ISelectionTrigger, EventData> told)
    {
        ArgumentNullException.ThrowIfNull(eventData);
        if ((_eventMask & flag) != 0) told.Invoke(this, eventData);
    }
}
