namespace Kestry.UI;

/// <summary>Tells which of its toggles is on, once for each change.</summary>
public class KUIToggleGroup : ToggleGroup
{
    private readonly List<Toggle> _toggles = [];
    private Toggle? _selectedToggle;

    public event Action<Toggle?>? ActiveToggleChanged;

    public void AddToggle(Toggle? toggle)
    {
        if (toggle == null || _toggles.Contains(toggle)) return;
        toggle.Group = this;
        toggle.Changed.Add(OnToggleChanged);
        _toggles.Add(toggle);
        _selectedToggle = GetActiveToggle();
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
