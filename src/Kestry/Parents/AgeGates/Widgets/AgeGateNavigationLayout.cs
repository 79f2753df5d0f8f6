using Kestry.UI;

namespace Kestry.AgeGates;

/// <summary>
/// Lets the player select the buttons of the current challenge, and the close button above them, with the arrow keys.
/// </summary>
public sealed class AgeGateNavigationLayout : NavigationLayout
{
    [Authored] private NavigationGroup?[] _navigationGroups = [];
    [Authored] private Selectable? _closeButton = null;

    public override void UpdateNavigationLinks()
    {
        foreach (var group in _navigationGroups)
        {
            if (group == null || !group.Object.ActiveInHierarchy) continue;
            group.UpdateNavigationLinks();
            if (_closeButton == null) continue;
            var links = _closeButton.Navigation.Clone();
            links.Mode = NavigationMode.Explicit;
            links.Down = _closeButton.FindNearestSelectable(group.Selectables);
            _closeButton.Navigation = links;
            foreach (var selectable in group.Selectables)
            {
                if (selectable.Navigation.Up != null) continue;
                var own = selectable.Navigation.Clone();
                own.Up = _closeButton;
                selectable.Navigation = own;
            }
        }
    }
}

/// <summary>Marks a close button that should be selected when its view opens. Has no effect in this app.</summary>
public sealed class AutoSelectCloseButton : Component;

/// <summary>Selects the first button, from which the player can move to the others with the arrow keys.</summary>
/// <remarks>Has no effect in this app, because <see cref="Initialize"/> is never called.</remarks>
public sealed class AgeGateEventSystemInitializer : Component
{
    [Authored] private EventSystem? _eventSystem = null;
    [Authored] private SceneObject? _firstSelected = null, _firstSelectedShape = null;

    public void Initialize(AgeGateChallengeType type)
    {
        if (_eventSystem == null) return;
        _eventSystem.FirstSelected = type == AgeGateChallengeType.Shape ? _firstSelectedShape : _firstSelected;
        if (_eventSystem.FirstSelected != null) _eventSystem.Select(_eventSystem.FirstSelected);
    }
}
