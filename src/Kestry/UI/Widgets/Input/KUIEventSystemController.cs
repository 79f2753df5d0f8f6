namespace Kestry.UI;

/// <summary>Takes part in the input systems for one event system, under the name of its object.</summary>
public class KUIEventSystemController : Component, IInputSystemController
{
    [Authored] public EventSystem? EventSystem;
    [Authored] private bool _registerOnAwake = true, _activeOnRegistered = true;
    private string _id = "";

    public new string Id => _id;

    public void EnableInputSystem() => Switch(true);
    public void DisableInputSystem() => Switch(false);

    private void Switch(bool on)
    {
        if (EventSystem != null) EventSystem.Enabled = on;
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
