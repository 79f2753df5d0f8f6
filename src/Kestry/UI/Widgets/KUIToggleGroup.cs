namespace Kestry.UI;

/// <summary>Tells which of its toggles is on, once for each change.</summary>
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
        if (before is { Value: false }) Guard.Raise(ActiveToggleChanged, toggle);             // it was on when it came
    }

    public override void Unregister(Toggle toggle)
    {
        base.Unregister(toggle);
        toggle.Changed.Remove(OnToggleChanged);
    }

    public Toggle? GetActiveToggle() => ActiveToggles.FirstOrDefault();

    /// <summary>Of one that makes room for another, only that other one tells.</summary>
    private void OnToggleChanged(bool value)
    {
        var active = GetActiveToggle();
        if (value || active is null) Guard.Raise(ActiveToggleChanged, active);
    }
}
