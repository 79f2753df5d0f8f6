using Kestry.Sprites;
using Kestry.UI;

namespace Kestry.Vellox.Minigames.FlightShow;

/// <summary>The slots for the aerobatic figures that the player has chosen for the show.</summary>
/// <remarks>The next slot to be filled glows.</remarks>
public sealed class MoveSelectionHandler : Component
{
    [Authored] private List<MoveSlot> _slots = [];

    public void Refresh(IReadOnlyList<MoveDefinition?> moves)
    {
        if (moves.Count != _slots.Count) throw new ArgumentException("moves has wrong length.", nameof(moves));
        bool isNext = true;
        for (int i = 0; i < _slots.Count; i++)
        {
            _slots[i].SetDefinition(moves[i]);
            _slots[i].SetGlow(isNext && !_slots[i].IsFilled);
            isNext &= _slots[i].IsFilled;
        }
    }
}

/// <summary>A slot for an aerobatic figure that the player has chosen for the show.</summary>
/// <remarks>Shows the number of the slot until it contains a figure.</remarks>
public sealed class MoveSlot : Component
{
    [Authored] private KUIText? _number = null;
    [Authored] private KestrySprite? _glow = null;
    [Authored] private KestrySprite? _icon = null;

    private MoveDefinition? _moveDefinition;

    public bool IsFilled => _moveDefinition is not null;

    public void SetDefinition(MoveDefinition? move)
    {
        if (move == _moveDefinition) return;
        _moveDefinition = move;
        SetIcon(IsFilled);
    }

    public void SetIcon(bool iconEnabled)
    {
        if (iconEnabled && _icon != null) _icon.CurrentSprite = _moveDefinition!.IconSpriteID;
        if (_number != null) _number.Object.SetActive(!iconEnabled);
        if (_icon != null) _icon.Object.SetActive(iconEnabled);
    }

    public void SetGlow(bool glowEnabled)
    {
        if (_glow != null) _glow.Object.SetActive(glowEnabled);
    }
}
