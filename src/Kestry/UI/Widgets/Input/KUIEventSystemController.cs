namespace Kestry.UI;

/// <summary>
/// Registers an event system with the <see cref="InputSystemHandler"/>, using the name of its own object as the ID.
/// </summary>
public class KUIEventSystemController : Component, IInputSystemController
{
    [Authored] public EventSystem? EventSystem;
    [Authored] private bool _registerOnAwake = true, _activeOnRegistered = true;
    private string _id = "";

    public new string Id => _id;

    public void EnableInputSystem() => SetEventSystemEnabled(true);
    public void DisableInputSystem() => SetEventSystemEnabled(false);

    private void SetEventSystemEnabled(bool isEnabled)
    {
        if (EventSystem != null) EventSystem.Enabled = isEnabled;
    }

    protected override void OnFieldsRestored()
    {
        if (EventSystem == null) EventSystem = Get<EventSystem>();
    }

    protected override void OnWake()
    {
        _id = Name;
        if (_registerOnAwake) InputSystemHandler.RegisterSystem(this, _activeOnRegistered);
    }

    protected override void OnDestroyed() => InputSystemHandler.DeregisterSystem(this);
}
