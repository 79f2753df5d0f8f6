namespace Kestry.UI;

/// <summary>Tells which of its toggles is on, once for each change. Those belong to it that are added, and those that name it as their group.</summary>
public class KUIToggleGroup : ToggleGroup
{
    private readonly List<Toggle> _toggles = [];
    private Toggle? _selectedToggle;

    public event Action<Toggle?>? ActiveToggleChanged;

    public void AddToggle(Toggle? toggle)
    {
        if (toggle == null || _toggles.Contains(toggle)) return;
        _toggles.Add(toggle);
        toggle.Group = this;
        toggle.Changed.Add(OnToggleChanged);
        _selectedToggle = GetActiveToggle();
    }

    public override void Register(Toggle toggle)
    {
        base.Register(toggle);
        AddToggle(toggle);
    }

    public void RemoveToggle(Toggle? toggle)
    {
        if (toggle is null || !_toggles.Remove(toggle)) return;
        toggle.Changed.Remove(OnToggleChanged);
        toggle.Group = null;
    }

    public Toggle? GetActiveToggle() => ActiveToggles.FirstOrDefault();

    private void OnToggleChanged(bool value)
    {
        var active = GetActiveToggle();
        if (active == _selectedToggle) return;
        _selectedToggle = active;
        Guard.Tell(ActiveToggleChanged, active);
    }
}
