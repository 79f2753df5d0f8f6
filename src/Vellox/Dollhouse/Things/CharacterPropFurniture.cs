using Kestry.Core;
using Kestry.Saving;
using Kestry.Vellox.Rendering;
using Kestry.Vellox.Telemetry;

namespace Kestry.Vellox.Props;

/// <summary>The seats of a piece of furniture in the room.</summary>
/// <remarks>For each seat, the character that sits there is saved under a key of its own.</remarks>
public class CharacterPropFurniture : Component
{
    /// <summary>How the furniture is highlighted while a character that could sit down is held over it.</summary>
    public enum HighlightEffects { All = 0, Pulse = 1, Outline = 2 }

    /// <summary>A seat. Its anchor has the position and rotation of a character that sits there.</summary>
    public sealed class CharacterSlot(Transform anchor, int index)
    {
        public Transform Anchor { get; } = IsMissing(anchor) ? throw new ArgumentNullException(nameof(anchor)) : anchor;
        public int Index { get; } = index;
        public FurniturePlacementAnimatedProp? Character { get; internal set; }
        public bool IsOccupied => Character is not null;
    }

    private const string EmptySlotID = "None";

    private static readonly (string Name, string Counter)[] s_characterCounters =
    [
        ("tansy", TelemetryService.TOTAL_NB_DH_TANSY_PROP_ANIMATIONS),
        ("garrow", TelemetryService.TOTAL_NB_DH_GARROW_PROP_ANIMATIONS),
        ("wrenna", TelemetryService.TOTAL_NB_DH_WRENNA_PROP_ANIMATIONS),
        ("brisa", TelemetryService.TOTAL_NB_DH_BRISA_PROP_ANIMATIONS),
        ("coralie", TelemetryService.TOTAL_NB_DH_CORALIE_PROP_ANIMATIONS)
    ];

    [Authored] private List<Transform> _characterAnchors = [];
    /// <summary>The animations for sitting down. One of them is picked at random each time.</summary>
    [Authored] private List<CharacterAnchorHotspotAnimationData> _anchoringAnimationDatas = [];

    [Authored] private EditModeProp? _editModeProp = null;
    [Authored] private HighlightEffects _highlightEffects = HighlightEffects.All;
    [Authored] private OutlineEffect? _outline = null;
    /// <summary>Seconds in which a character moves to its seat.</summary>
    [Authored] private float _placementDuration = 0.3f;
    [Authored] private string? _uniqueID = null;

    private CharacterSlot[] _characterSlots = [];

    /// <summary>Raised when a character has reached its seat, or has left it.</summary>
    public event Action<FurniturePlacementAnimatedProp>? OnCharacterAttached, OnCharacterDetached;

    /// <summary>Prefix of the keys under which the seats are saved.</summary>
    /// <remarks>By default, the ID of the furniture's proxy or the object name is used.</remarks>
    public string UniqueID { set => _uniqueID = value; }

    internal float PlacementDuration => _placementDuration;

    protected override void OnFieldsRestored() => _editModeProp ??= Get<EditModeProp>();

    protected override void OnWake() =>
        _characterSlots = [.. _characterAnchors.Select(static (anchor, index) => new CharacterSlot(anchor, index))];

    // ---- Sitting down and getting up ----

    /// <summary>Returns null if all seats are taken.</summary>
    public CharacterSlot? FindNearestAvailableSlot(Vector3 position)
    {
        CharacterSlot? nearest = null;
        foreach (var slot in _characterSlots)
            if (!slot.IsOccupied && (nearest is null || DistanceOf(slot) < DistanceOf(nearest))) nearest = slot;
        return nearest;

        float DistanceOf(CharacterSlot slot) => Vector3.Distance(slot.Anchor.Position, position);
    }

    public bool SlotAvailableAtPosition(Vector3 position) => FindNearestAvailableSlot(position) is not null;
    public bool HasOpenSlot() => Array.Exists(_characterSlots, static slot => !slot.IsOccupied);

    public List<FurniturePlacementAnimatedProp> GetCharacterProps() =>
        [.. _characterSlots.Select(static slot => slot.Character).OfType<FurniturePlacementAnimatedProp>()];

    /// <summary>Highlights the furniture, and lets the character that is held over it prepare to sit down.</summary>
    public void CharacterHoveredOnFurniture(FurniturePlacementAnimatedProp character)
    {
        ArgumentNullException.ThrowIfNull(character);
        if (!HasOpenSlot()) return;
        EnableHighlightEffects(true);
        TriggerAnimation(character);
    }

    /// <param name="automaticDrop">
    /// True to restore a saved seat, false if the player has just released the character.
    /// </param>
    /// <returns>False if all seats are taken.</returns>
    public bool CharacterDroppedOnFurniture(
        Vector3 position, FurniturePlacementAnimatedProp character, bool automaticDrop)
    {
        ArgumentNullException.ThrowIfNull(character);
        if (FindNearestAvailableSlot(position) is not { } slot) return false;
        slot.Character = character;
        if (!automaticDrop) Store(slot);
        character.Sit(this, slot.Anchor, automaticDrop);
        if (automaticDrop || _editModeProp == null) return true;
        foreach (var seat in _editModeProp.StackingSurfaces) seat.MakeSpace();
        return true;
    }

    internal void OnArrived(FurniturePlacementAnimatedProp character, bool isRestored)
    {
        if (!isRestored) ReportCharacterPlacementTelemetry(character.FurniturePlacementID);
        Guard.Raise(OnCharacterAttached, character);
    }

    public void RemoveCharacterFromFurniture(FurniturePlacementAnimatedProp character, bool saveData)
    {
        if (Array.Find(_characterSlots, other => ReferenceEquals(other.Character, character)) is not { } slot) return;
        slot.Character = null;
        if (saveData) Store(slot);
        Guard.Raise(OnCharacterDetached, character);
    }

    /// <summary>Removes all characters when the furniture returns to its tray.</summary>
    /// <remarks>
    /// Saves that the seats are empty. Otherwise, the characters would be moved onto the furniture when it is placed
    /// again.
    /// </remarks>
    internal List<FurniturePlacementAnimatedProp> RemoveAll()
    {
        var all = GetCharacterProps();
        foreach (var character in all) RemoveCharacterFromFurniture(character, saveData: true);
        return all;
    }

    /// <summary>
    /// Moves the seated characters to their seats. Call it after the furniture has been moved, because the characters
    /// are not attached to it.
    /// </summary>
    public void UpdateCharacterPlacement()
    {
        foreach (var slot in _characterSlots)
            if (slot.Character.OrNull() is { } character) character.StayOnSeat();
    }

    // ---- Appearance ----

    public void EnableHighlightEffects(bool isEnabled)
    {
        if (_highlightEffects != HighlightEffects.Outline && _editModeProp != null) _editModeProp.SetPulse(isEnabled);
        if (_highlightEffects != HighlightEffects.Pulse && _outline != null) _outline.SetStatus(isEnabled);
    }

    public void TriggerAnimation(FurniturePlacementAnimatedProp character)
    {
        if (_anchoringAnimationDatas.Count == 0) return;
        var trigger = Dice.Pick(_anchoringAnimationDatas).AnchorTriggerParameter;
        character.SetAnimationTrigger(trigger.Name, isPropInteraction: true);
    }

    // ---- Saving ----

    public string GetFormattedSlotSaveKey(int index) =>
        $"{_uniqueID ?? _editModeProp?.Proxy?.ID.ToString() ?? Object.Name}_slot{index}";

    private void Store(CharacterSlot slot) =>
        SaveFurnitureSlotData(slot.Index, slot.Character?.FurniturePlacementID ?? EmptySlotID);

    public void SaveFurnitureSlotData(int index, string id)
    {
        if (CoreServices.Get<IDollhousePropService>() is { CanSaveData: false }) return;
        SaveManager.Instance.Save(GetFormattedSlotSaveKey(index), id, allowICloud: true);
        Preferences.Save();
    }

    /// <summary>Saves all seats, including those that were taken while saving was disabled.</summary>
    public void SaveSlotData()
    {
        foreach (var slot in _characterSlots) Store(slot);
    }

    /// <summary>Restores the saved seats. Skips characters that are not in the room, or sit somewhere else.</summary>
    public void LoadSlotData()
    {
        var characters = new List<SceneObject>();
        PropTags.CharacterProp.GetElements(characters, static character => character.ActiveInHierarchy);
        foreach (var slot in _characterSlots)
        {
            var id = SaveManager.Instance.Load(GetFormattedSlotSaveKey(slot.Index), EmptySlotID);
            if (id == EmptySlotID || slot.IsOccupied) continue;
            var props = characters.Select(static character => character.Get<FurniturePlacementAnimatedProp>());
            var savedCharacter = props.FirstOrDefault(
                prop => prop is { IsSeated: false } && prop.FurniturePlacementID == id);
            if (savedCharacter is not null)
                CharacterDroppedOnFurniture(slot.Anchor.Position, savedCharacter, automaticDrop: true);
        }
    }

    /// <summary>Removes all characters from their seats, and then restores the saved seats.</summary>
    public void ReloadSlotData()
    {
        foreach (var character in GetCharacterProps()) character.GetUp(saveData: false);
        LoadSlotData();
    }

    private static void ReportCharacterPlacementTelemetry(string characterId)
    {
        if (CoreServices.Get<TelemetryService>() is not { } telemetry) return;
        telemetry.IncrementIntValue(TelemetryService.TOTAL_NB_DH_CHARACTER_PROP_ANIMATIONS);
        telemetry.IncrementIntValue(TelemetryService.SESSION_NB_DH_CHARACTER_PROP_ANIMATIONS);
        var (_, counter) = Array.Find(
            s_characterCounters,
            entry => characterId.Contains(entry.Name, StringComparison.OrdinalIgnoreCase));
        if (counter is not null) telemetry.IncrementIntValue(counter);
    }
}
