using Kestry.UI;

namespace Kestry.Settings;

/// <summary>
/// Lets arrow keys move from one group of controls to the next. The targets of the arrow keys are updated whenever an
/// expandable part opens or closes.
/// </summary>
public sealed class KestrySettingsNavigationLayout : NavigationLayout
{
    /// <summary>From top to bottom.</summary>
    [Authored] private List<NavigationGroup?> _navigationGroups = [];
    /// <summary>
    /// The targets of the left and right arrow keys for all controls that have no targets of their own.
    /// </summary>
    [Authored] private Selectable? _leftSelectable = null, _rightSelectable = null;

    private readonly List<NavigationGroup> _activeGroups = [];
    private KUIExpandableLayoutElement[] _expandables = [];

    public override void Initialize(CanvasElementEvents events)
    {
        base.Initialize(events);
        Unsubscribe();
        _expandables = Object.AllInChildren<KUIExpandableLayoutElement>();
        foreach (var expandable in _expandables)
        {
            expandable.Opened += UpdateNavigationLinks;
            expandable.Closed += UpdateNavigationLinks;
        }
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        Unsubscribe();
    }

    private void Unsubscribe()
    {
        foreach (var expandable in _expandables)
        {
            expandable.Opened -= UpdateNavigationLinks;
            expandable.Closed -= UpdateNavigationLinks;
        }
        _expandables = [];
    }

    public override void UpdateNavigationLinks()
    {
        _activeGroups.Clear();
        foreach (var group in _navigationGroups)
            if (group != null && group.Object.ActiveSelf) _activeGroups.Add(group);
        foreach (var group in _activeGroups) group.UpdateNavigationLinks();
        for (int i = 0; i < _activeGroups.Count; i++)
            foreach (var selectable in _activeGroups[i].Selectables)
            {
                var links = selectable.Navigation.Clone();
                if (i > 0 && links.Up == null)
                    links.Up = selectable.FindNearestSelectable(_activeGroups[i - 1].Selectables);
                if (i < _activeGroups.Count - 1 && links.Down == null)
                    links.Down = selectable.FindNearestSelectable(_activeGroups[i + 1].Selectables);
                if (links.Left == null) links.Left = _leftSelectable;
                if (links.Right == null) links.Right = _rightSelectable;
                selectable.Navigation = links;
            }
    }
}
