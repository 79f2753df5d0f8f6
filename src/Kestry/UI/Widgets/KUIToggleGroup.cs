namespace Kestry.UI;

/// <summary>A toggle group that raises one event for each change of the active toggle.</summary>
public class KUIToggleGroup : ToggleGroup
{
    public event Action<Toggle?>? ActiveToggleChanged;

    public void AddToggle(Toggle? toggle)
    {
        if (toggle != null) toggle.Group = this;
    }

    public void RemoveToggle(Toggle? toggle)
    {
        if (toggle != null && toggle.Group == this) toggle.Group = null;
    }

    public override void Register(Toggle toggle)
    {
        if (Toggles.Contains(toggle)) return;
        var before = GetActiveToggle();
        base.Register(toggle);
        toggle.Changed.Add(OnToggleChanged);
        // The new toggle was already on, so it has replaced the active one.
        if (before is { Value: false }) Guard.Raise(ActiveToggleChanged, toggle);
    }

    public override void Unregister(Toggle toggle)
    {
        base.Unregister(toggle);
        toggle.Changed.Remove(OnToggleChanged);
    }

    public Toggle? GetActiveToggle() => ActiveToggles.FirstOrDefault();

    /// <summary>Raises the event only once when one toggle replaces another, although both of them change.</summary>
    private void OnToggleChanged(bool value)
    {
        var active = GetActiveToggle();
        if (value || active is null) Guard.Raise(ActiveToggleChanged, active);
    }
}
