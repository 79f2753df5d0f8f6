namespace Kestry.UI;

/// <summary>
/// Links all controls below this object by their positions, so that the arrow keys move from one to another.
/// </summary>
public class NavigationGroup : Component
{
    private Selectable[] _selectables = [];

    public Selectable[] Selectables => _selectables;

    public void UpdateChildSelectables() => _selectables = Object.AllInChildren<Selectable>(inactive: true);

    public void UpdateNavigationLinks()
    {
        UpdateChildSelectables();
        foreach (var selectable in _selectables)
            if (selectable.Navigation.Mode != NavigationMode.None)
                selectable.Navigation = new NavigationLinks
                {
                    Mode = NavigationMode.Explicit,
                    Up = selectable.FindSelectableOnUp(_selectables), Down = selectable.FindSelectableOnDown(_selectables),
                    Left = selectable.FindSelectableOnLeft(_selectables), Right = selectable.FindSelectableOnRight(_selectables)
                };
    }
}
