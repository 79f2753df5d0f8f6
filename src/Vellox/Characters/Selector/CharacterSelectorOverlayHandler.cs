using Kestry.Vellox.UI;

namespace Kestry.Vellox.Characters.UI;

/// <summary>Reserves the area of the tray on the screen, so that markers do not overlap it.</summary>
/// <remarks>The area is larger while the tray is expanded.</remarks>
public sealed class CharacterSelectorOverlayHandler : Component
{
    [Authored] private CharacterSelector? _characterSelector = null;
    [Authored] private UIOccupyArea? _collapsedOccupy = null, _expandedOccupy = null;

    protected override void OnWake()
    {
        if (_characterSelector == null)
            throw new InvalidOperationException("The Character Selector was not set in inspector.");
        if (_expandedOccupy != null) _expandedOccupy.OccupyAreaKey = "CharacterSelector_Expanded";
        if (_collapsedOccupy != null) _collapsedOccupy.OccupyAreaKey = "CharacterSelector_Collapsed";
        OnCollapsed();
        _characterSelector.Expanded += OnExpanded;
        _characterSelector.Collapsed += OnCollapsed;
    }

    protected override void OnDestroyed()
    {
        if (_characterSelector is null) return;
        _characterSelector.Expanded -= OnExpanded;
        _characterSelector.Collapsed -= OnCollapsed;
    }

    private void OnExpanded() => Occupy(isExpanded: true);
    private void OnCollapsed() => Occupy(isExpanded: false);

    private void Occupy(bool isExpanded)
    {
        if (_expandedOccupy != null) _expandedOccupy.Object.SetActive(isExpanded);
        if (_collapsedOccupy != null) _collapsedOccupy.Object.SetActive(!isExpanded);
    }
}
