using Kestry.Core;
using Kestry.Saving;
using Kestry.Tagging;
using Kestry.Vellox.Telemetry;

namespace Kestry.Vellox.Props;

/// <summary>The seats of a piece of furniture in the room. Who sits where is stored, a key for each seat.</summary>
public class CharacterPropFurniture : Component
{
    private const string EmptySlotID = "None";

    private static readonly (string Name, string Counter)[] friends =
    [
        ("tansy", TelemetryService.TOTAL_NB_DH_TANSY_PROP_ANIMATIONS), ("garrow", TelemetryService.TOTAL_NB_DH_GARROW_PROP_ANIMATIONS), ("wrenna", TelemetryService.TOTAL_NB_DH_WRENNA_PROP_ANIMATIONS),
        ("brisa", TelemetryService.TOTAL_NB_DH_BRISA_PROP_ANIMATIONS), ("coralie", TelemetryService.TOTAL_NB_DH_CORALIE_PROP_ANIMATIONS)
    ];

    [Authored] private List<Transform> _characterAnchors = [];
    /// <summary>One of them is drawn each time.</summary>
    [Authored] private List<CharacterAnchorHotspotAnimationData> _anchoringAnimationDatas = [];

    private FurniturePlacementAnimatedProp?[] _slots = [];

    /// <summary>The friend has arrived on the seat, or has left it.</summary>
    public event Action<FurniturePlacementAnimatedProp>? OnCharacterAttached, OnCharacterDetached;

    public IEnumerable<FurniturePlacementAnimatedProp> Seated => _slots.OfType<FurniturePlacementAnimatedProp>();

    private EditModeProp? Prop => field ??= Get<EditModeProp>();

    protected override void OnWake() => _slots = new FurniturePlacementAnimatedProp?[_characterAnchors.Count];

    // ---- Somebody comes, and goes ----

    /// <summary>The free seat that is nearest; -1 for none.</summary>
    public int FindNearestAvailableSlot(Vector3 position)
    {
        int nearest = -1;
        for (int i = 0; i < _slots.Length; i++)
            if (_slots[i] is null && (nearest < 0 || Vector3.Distance(_characterAnchors[i].Position, position) < Vector3.Distance(_characterAnchors[nearest].Position, position))) nearest = i;
        return nearest;
    }

    public bool HasOpenSlot() => Array.IndexOf(_slots, null) >= 0;
    public Transform AnchorOf(int slot) => _characterAnchors[slot];

    /// <param name="automaticDrop">As it was left, and not by the child's hand just now.</param>
    /// <returns>False when all seats are taken.</returns>
    public bool CharacterDroppedOnFurniture(Vector3 position, FurniturePlacementAnimatedProp character, bool automaticDrop)
    {
        ArgumentNullException.ThrowIfNull(character);
        int slot = FindNearestAvailableSlot(position);
        if (slot < 0) return false;
        _slots[slot] = character;
        if (!automaticDrop) Store(slot);
        character.Sit(this, _characterAnchors[slot], automaticDrop);
        return true;
    }

    internal void OnArrived(FurniturePlacementAnimatedProp character, bool isRestored)
    {
        if (!isRestored) Report(character.FurniturePlacementID);
        OnCharacterAttached?.Invoke(character);
    }

    internal void RemoveCharacterFromFurniture(FurniturePlacementAnimatedProp character)
    {
        int slot = Array.IndexOf(_slots, character);
        if (slot < 0) return;
        _slots[slot] = null;
        Store(slot);
        OnCharacterDetached?.Invoke(character);
    }

    /// <summary>The furniture goes back into its tray, and the seats are free for good: next time nobody is drawn onto it.</summary>
    internal FurniturePlacementAnimatedProp[] TakeAll()
    {
        FurniturePlacementAnimatedProp[] all = [.. Seated];
        foreach (var sitter in all) RemoveCharacterFromFurniture(sitter);
        return all;
    }

    /// <summary>After the furniture was moved.</summary>
    internal void UpdateCharacterPlacement()
    {
        foreach (var sitter in _slots)
            if (sitter != null) sitter.StayOnSeat();
    }

    // ---- How it looks ----

    internal void EnableHighlightEffects(bool isEnabled) => Prop?.SetPulse(isEnabled);

    internal void TriggerAnimation(FurniturePlacementAnimatedProp character)
    {
        if (_anchoringAnimationDatas.Count > 0) character.SetAnimationTrigger(Dice.Pick(_anchoringAnimationDatas).AnchorTriggerParameter.Name);
    }

    // ---- What is stored ----

    private string KeyOf(int slot) => $"{Prop?.Proxy?.ID.ToString() ?? Object.Name}_slot{slot}";

    private void Store(int slot)
    {
        if (CoreServices.Get<IDollhousePropService>() is { CanSaveData: false }) return;
        SaveManager.Instance.Save(KeyOf(slot), _slots[slot]?.FurniturePlacementID ?? EmptySlotID, allowICloud: true);
        Preferences.Save();
    }

    /// <summary>Also who sat down while nothing was stored.</summary>
    public void SaveSlotData()
    {
        for (int i = 0; i < _slots.Length; i++) Store(i);
    }

    /// <summary>Those who sat here when the child left sit here again, if they are in the room and nobody else has them.</summary>
    public void LoadSlotData()
    {
        var characters = new List<SceneObject>();
        PropTags.CharacterProp.GetElements(characters, static character => character.ActiveInHierarchy);
        for (int i = 0; i < _slots.Length; i++)
        {
            var id = SaveManager.Instance.Load(KeyOf(i), EmptySlotID);
            if (id == EmptySlotID || _slots[i] is not null) continue;
            var sitter = characters.Select(static character => character.Get<FurniturePlacementAnimatedProp>()).FirstOrDefault(character => character is { IsSeated: false } && character.FurniturePlacementID == id);
            if (sitter is not null) CharacterDroppedOnFurniture(_characterAnchors[i].Position, sitter, automaticDrop: true);
        }
    }

    private static void Report(string characterId)
    {
        if (CoreServices.Get<TelemetryService>() is not { } telemetry) return;
        telemetry.IncrementIntValue(TelemetryService.TOTAL_NB_DH_CHARACTER_PROP_ANIMATIONS);
        telemetry.IncrementIntValue(TelemetryService.SESSION_NB_DH_CHARACTER_PROP_ANIMATIONS);
        if (Array.Find(friends, friend => characterId.Contains(friend.Name, StringComparison.OrdinalIgnoreCase)).Counter is { } counter) telemetry.IncrementIntValue(counter);
    }
}
