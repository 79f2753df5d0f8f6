using Kestry.Core;
using Kestry.Saving;
using Kestry.Vellox.Rendering;
using Kestry.Vellox.Telemetry;

namespace Kestry.Vellox.Props;

/// <summary>The seats of a piece of furniture in the room. Who sits where is stored, a key for each seat.</summary>
public class CharacterPropFurniture : Component
{
    /// <summary>What tells that somebody who is held over it could sit down.</summary>
    public enum HighlightEffects { All = 0, Pulse = 1, Outline = 2 }

    public sealed class CharacterSlot(Transform anchor, int index)
    {
        public Transform Anchor { get; } = IsMissing(anchor) ? throw new ArgumentNullException(nameof(anchor)) : anchor;
        public int Index { get; } = index;
        public FurniturePlacementAnimatedProp? Character { get; internal set; }
        public bool IsOccupied => Character is not null;
    }

    private const string EmptySlotID = "None";

    private static readonly (string Name, string Counter)[] friends =
    [
        ("tansy", TelemetryService.TOTAL_NB_DH_TANSY_PROP_ANIMATIONS), ("garrow", TelemetryService.TOTAL_NB_DH_GARROW_PROP_ANIMATIONS), ("wrenna", TelemetryService.TOTAL_NB_DH_WRENNA_PROP_ANIMATIONS),
        ("brisa", TelemetryService.TOTAL_NB_DH_BRISA_PROP_ANIMATIONS), ("coralie", TelemetryService.TOTAL_NB_DH_CORALIE_PROP_ANIMATIONS)
    ];

    [Authored] private List<Transform> _characterAnchors = [];
    /// <summary>One of them is drawn each time.</summary>
    [Authored] private List<CharacterAnchorHotspotAnimationData> _anchoringAnimationDatas = [];

    [Authored] private EditModeProp? _editModeProp = null;
    [Authored] private HighlightEffects _highlightEffects = HighlightEffects.All;
    [Authored] private OutlineEffect? _outline = null;
    /// <summary>Seconds, from where somebody is let go to the seat.</summary>
    [Authored] private float _placementDuration = 0.3f;
    [Authored] private string? _uniqueID = null;

    private CharacterSlot[] _characterSlots = [];

    /// <summary>The friend has arrived on the seat, or has left it.</summary>
    public event Action<FurniturePlacementAnimatedProp>? OnCharacterAttached, OnCharacterDetached;

    /// <summary>By which its seats are stored; otherwise that of its proxy, or its name.</summary>
    public string UniqueID { set => _uniqueID = value; }

    internal float PlacementDuration => _placementDuration;

    protected override void OnFieldsRestored() => _editModeProp ??= Get<EditModeProp>();

    protected override void OnWake() => _characterSlots = [.. _characterAnchors.Select(static (anchor, index) => new CharacterSlot(anchor, index))];

    // ---- Somebody comes, and goes ----

    /// <summary>Null when all are taken.</summary>
    public CharacterSlot? FindNearestAvailableSlot(Vector3 position)
    {
        CharacterSlot? nearest = null;
        foreach (var slot in _characterSlots)
            if (!slot.IsOccupied && (nearest is null || Vector3.Distance(slot.Anchor.Position, position) < Vector3.Distance(nearest.Anchor.Position, position))) nearest = slot;
        return nearest;
    }

    public bool SlotAvailableAtPosition(Vector3 position) => FindNearestAvailableSlot(position) is not null;
    public bool HasOpenSlot() => Array.Exists(_characterSlots, static slot => !slot.IsOccupied);

    /// <summary>Who sits here.</summary>
    public List<FurniturePlacementAnimatedProp> GetCharacterProps() => [.. _characterSlots.Select(static slot => slot.Character).OfType<FurniturePlacementAnimatedProp>()];

    /// <summary>Somebody is held over it, and gets ready to sit.</summary>
    public void CharacterHoveredOnFurniture(FurniturePlacementAnimatedProp character)
    {
        ArgumentNullException.ThrowIfNull(character);
        if (!HasOpenSlot()) return;
        EnableHighlightEffects(true);
        TriggerAnimation(character);
    }

    /// <param name="automaticDrop">As it was left, and not by the child's hand just now.</param>
    /// <returns>False when all seats are taken.</returns>
    public bool CharacterDroppedOnFurniture(Vector3 position, FurniturePlacementAnimatedProp character, bool automaticDrop)
    {
        ArgumentNullException.ThrowIfNull(character);
        if (FindNearestAvailableSlot(position) is not { } slot) return false;
        slot.Character = character;
        if (!automaticDrop) Store(slot);
        character.Sit(this, slot.Anchor, automaticDrop);
        return true;
    }

    internal void OnArrived(FurniturePlacementAnimatedProp character, bool isRestored)
    {
        if (!isRestored) ReportCharacterPlacementTelemetry(character.FurniturePlacementID);
        Guard.Raise(OnCharacterAttached, character);
    }

    public void RemoveCharacterFromFurniture(FurniturePlacementAnimatedProp character, bool saveData)
    {
        if (Array.Find(_characterSlots, slot => ReferenceEquals(slot.Character, character)) is not { } left) return;
        left.Character = null;
        if (saveData) Store(left);
        Guard.Raise(OnCharacterDetached, character);
    }

    /// <summary>The furniture goes back into its tray, and the seats are free for good: next time nobody is drawn onto it.</summary>
    internal List<FurniturePlacementAnimatedProp> TakeAll()
    {
        var all = GetCharacterProps();
        foreach (var sitter in all) RemoveCharacterFromFurniture(sitter, saveData: true);
        return all;
    }

    /// <summary>After the furniture was moved.</summary>
    public void UpdateCharacterPlacement()
    {
        foreach (var slot in _characterSlots)
            if (slot.Character is { } sitter && sitter != null) sitter.StayOnSeat();
    }

    // ---- How it looks ----

    public void EnableHighlightEffects(bool isEnabled)
    {
        if (_highlightEffects != HighlightEffects.Outline && _editModeProp != null) _editModeProp.SetPulse(isEnabled);
        if (_highlightEffects != HighlightEffects.Pulse && _outline != null) _outline.SetStatus(isEnabled);
    }

    public void TriggerAnimation(FurniturePlacementAnimatedProp character)
    {
        if (_anchoringAnimationDatas.Count > 0) character.SetAnimationTrigger(Dice.Pick(_anchoringAnimationDatas).AnchorTriggerParameter.Name, isPropInteraction: true);
    }

    // ---- What is stored ----

    public string GetFormattedSlotSaveKey(int index) => $"{_uniqueID ?? _editModeProp?.Proxy?.ID.ToString() ?? Object.Name}_slot{index}";

    private void Store(CharacterSlot slot) => SaveFurnitureSlotData(slot.Index, slot.Character?.FurniturePlacementID ?? EmptySlotID);

    public void SaveFurnitureSlotData(int index, string id)
    {
        if (CoreServices.Get<IDollhousePropService>() is { CanSaveData: false }) return;
        SaveManager.Instance.Save(GetFormattedSlotSaveKey(index), id, allowICloud: true);
        Preferences.Save();
    }

    /// <summary>Also who sat down while nothing was stored.</summary>
    public void SaveSlotData()
    {
        foreach (var slot in _characterSlots) Store(slot);
    }

    /// <summary>Those who sat here when the child left sit here again, if they are in the room and nobody else has them.</summary>
    public void LoadSlotData()
    {
        var characters = new List<SceneObject>();
        PropTags.CharacterProp.GetElements(characters, static character => character.ActiveInHierarchy);
        foreach (var slot in _characterSlots)
        {
            var id = SaveManager.Instance.Load(GetFormattedSlotSaveKey(slot.Index), EmptySlotID);
            if (id == EmptySlotID || slot.IsOccupied) continue;
            var sitter = characters.Select(static character => character.Get<FurniturePlacementAnimatedProp>()).FirstOrDefault(character => character is { IsSeated: false } && character.FurniturePlacementID == id);
            if (sitter is not null) CharacterDroppedOnFurniture(slot.Anchor.Position, sitter, automaticDrop: true);
        }
    }

    /// <summary>As it is stored, whoever sits here now.</summary>
    public void ReloadSlotData()
    {
        foreach (var sitter in GetCharacterProps()) sitter.GetUp(saveData: false);
        LoadSlotData();
    }

    private static void ReportCharacterPlacementTelemetry(string characterId)
    {
        if (CoreServices.Get<TelemetryService>() is not { } telemetry) return;
        telemetry.IncrementIntValue(TelemetryService.TOTAL_NB_DH_CHARACTER_PROP_ANIMATIONS);
        telemetry.IncrementIntValue(TelemetryService.SESSION_NB_DH_CHARACTER_PROP_ANIMATIONS);
        if (Array.Find(friends, friend => characterId.Contains(friend.Name, StringComparison.OrdinalIgnoreCase)).Counter is { } counter) telemetry.IncrementIntValue(counter);
    }
}
