using System.Globalization;
using Kestry.Analytics;
using Kestry.Characters;
using Kestry.Core;
using Kestry.Flow;
using Kestry.Inventory;
using Kestry.Saving;
using Kestry.Vellox.Locations;

namespace Kestry.Vellox.Telemetry;

/// <summary>
/// Counts events and play time across all sessions, per stage and per character, and reports each visit to a stage.
/// There is one instance per session.
/// </summary>
public sealed partial class TelemetryService
{
    /// <summary>Prefix of the save keys.</summary>
    /// <remarks>A CUP value is a counter or a ratio that is also sent to analytics as a user property.</remarks>
    private const string CupPrefix = "CUP_";
    private const string Unknown = "unknown";

    /// <summary>The names of the counters for a stage, and the play time in this stage.</summary>
    private sealed record Counters(string Name)
    {
        public string Minutes => $"TOTAL_PLAYTIME_{Name}_MINS";
        public string SessionMinutes => $"SESSION_PLAYTIME_{Name}_MINS";
        public string Shimmer => $"TOTAL_TOKENS_{Name}_FOUND";
        public string SessionShimmer => $"SESSION_NB_TOKENS_{Name}_FOUND";
        /// <summary>Play time since launch.</summary>
        public float SessionSeconds { get; set; }
    }

    private static readonly Dictionary<string, string> s_characterToMinsCUPMap = new()
    {
        ["Tansy"] = TOTAL_PLAYTIME_TANSY_MINS,
        ["Garrow"] = TOTAL_PLAYTIME_GARROW_MINS,
        ["Brisa"] = TOTAL_PLAYTIME_BRISA_MINS,
        ["Coralie"] = TOTAL_PLAYTIME_CORALIE_MINS,
        ["Wrenna"] = TOTAL_PLAYTIME_WRENNA_MINS
    };

    private readonly Dictionary<ELocationID, Counters> _countersByLocation = LocationInfo.All
        .Where(static location => location.CounterName is not null)
        .ToDictionary(static location => location.ID, static location => new Counters(location.CounterName!));

    private readonly Dictionary<string, int> _intValues = [];
    private readonly Dictionary<string, float> _floatValues = [];

    private ELocationID _currentStageTrackingTime = ELocationID.None;
    private string _currentCharacterTrackingTime = "", _previousLocation = "";
    private double _currentStageTrackingStartTime, _currentTrackingCharacterStartTime, _stageLoadStartTime;
    // "Found" shimmer was lying in the stage. "Earned" shimmer is the reward for an activity.
    private int _currentStageFoundShimmerAmount, _currentStageEarnedShimmerAmount;
    private int _currentStageCompletedActivitiesAmount, _currentStageObjectInteractionsAmount;

    public TelemetryService()
    {
        foreach (var key in s_allIntKeys)
        {
            int value = _intValues[key] = IsSessionKey(key) ? 0 : SaveManager.Instance.Load(CupPrefix + key, 0);
            Publish(key, value);
        }
        foreach (var key in s_allFloatKeys)
        {
            float value = _floatValues[key] = SaveManager.Instance.Load(CupPrefix + key, 0f);
            Publish(key, value);
        }
        if (CoreServices.Get<ICharactersService>() is { } characters)
            characters.CharacterActivated += StartTrackingCharacterTime;
        App.Paused += OnPaused;
    }

    /// <summary>Since launch, in all rooms.</summary>
    public int FurnitureInteractionCount { get; set; }
    /// <summary>True if the player is leaving the stage through an exit or via the map.</summary>
    /// <remarks>Reset when the next stage has been loaded.</remarks>
    public bool IsExitingStageFromHotspot { get; set; }

    // ---- Counters ----

    public int GetIntValue(string valueKey)
    {
        if (_intValues.TryGetValue(valueKey, out int value)) return value;
        Log.Warning($"{valueKey} is not designated as an int CUP value, returning 0.");
        return 0;
    }

    public void IncrementIntValue(string valueKey, int increment = 1) =>
        ChangeInt(valueKey, _intValues.GetValueOrDefault(valueKey) + increment);
    public void SetIntValue(string valueKey, int value) => ChangeInt(valueKey, value);

    public void SetFloatValue(string valueKey, float value)
    {
        if (!_floatValues.ContainsKey(valueKey))
        {
            Log.Warning($"{valueKey} is not designated as a float CUP value, doing nothing.");
            return;
        }
        _floatValues[valueKey] = value;
        SaveManager.Instance.Save(CupPrefix + valueKey, value);
        Publish(valueKey, value);
    }

    private void ChangeInt(string key, int value)
    {
        if (!_intValues.ContainsKey(key))
        {
            Log.Warning($"{key} is not designated as an int CUP value, doing nothing.");
            return;
        }
        _intValues[key] = value;
        SaveManager.Instance.Save(CupPrefix + key, value);
        Publish(key, value);
    }

    private static void Publish(string key, IFormattable value)
    {
        var text = value.ToString(null, CultureInfo.InvariantCulture);
        KestryTelemetry.SetUserProperty(key, () => text);
    }

    // ---- Play time ----

    public void StartTrackingCharacterTime(ICharactersService charactersService, ICharacter? character)
    {
        if (character is null || character.ID == _currentCharacterTrackingTime) return;
        EndTrackingCurrentCharacterTime();
        (_currentCharacterTrackingTime, _currentTrackingCharacterStartTime) = (character.ID, Clock.Time);
    }

    public void EndTrackingCurrentCharacterTime()
    {
        var id = _currentCharacterTrackingTime;
        if (id.Length == 0) return;
        float total = AddSeconds($"CHARACTER_{id}_TOTAL_SECONDS", (float)(Clock.Time - _currentTrackingCharacterStartTime));
        if (s_characterToMinsCUPMap.TryGetValue(id, out var minutes)) SetIntValue(minutes, ToMinutes(total));
        (_currentCharacterTrackingTime, _currentTrackingCharacterStartTime) = ("", 0);
    }

    public void StartTrackingStageTime(ELocationID location)
    {
        if (location == _currentStageTrackingTime) return;
        if (_currentStageTrackingTime != ELocationID.None) StopTrackingStageTime(_currentStageTrackingTime);
        (_currentStageTrackingTime, _currentStageTrackingStartTime) = (location, Clock.Time);
    }

    public void StopTrackingStageTime(ELocationID location)
    {
        if (location != _currentStageTrackingTime) return;
        float elapsed = (float)(Clock.Time - _currentStageTrackingStartTime);
        float total = AddSeconds($"{location.Value}_TOTAL_SECONDS", elapsed);
        if (_countersByLocation.TryGetValue(location, out var counters))
        {
            SetIntValue(counters.Minutes, ToMinutes(total));
            SetIntValue(counters.SessionMinutes, ToMinutes(counters.SessionSeconds += elapsed));
        }
        (_currentStageTrackingTime, _currentStageTrackingStartTime) = (ELocationID.None, 0);
    }

    /// <summary>Saves the play time so far, because the operating system may kill the app while it is paused.</summary>
    private void OnPaused(bool isPaused)
    {
        if (!isPaused) return;
        var (location, characterID) = (_currentStageTrackingTime, _currentCharacterTrackingTime);
        if (location != ELocationID.None) StopTrackingStageTime(location);
        StartTrackingStageTime(location);
        EndTrackingCurrentCharacterTime();
        (_currentCharacterTrackingTime, _currentTrackingCharacterStartTime) = (characterID, Clock.Time);
    }

    private static float AddSeconds(string key, float seconds)
    {
        float total = SaveManager.Instance.Load(key, 0f) + seconds;
        SaveManager.Instance.Save(key, total);
        return total;
    }

    /// <summary>Rounds up to whole minutes.</summary>
    private static int ToMinutes(float seconds) => (int)MathF.Ceiling(seconds / 60);

    // ---- Current visit ----

    public void IncrementStageShimmerFound(ELocationID location)
    {
        // Rooms have no shimmer counter.
        if (_countersByLocation.TryGetValue(location, out var counters) && _intValues.ContainsKey(counters.Shimmer))
        {
            IncrementIntValue(counters.Shimmer);
            IncrementIntValue(counters.SessionShimmer);
        }
        _currentStageFoundShimmerAmount++;
    }

    public void AddCurrentEarnedShimmerAmount(int amount) => _currentStageEarnedShimmerAmount += amount;
    public void IncrementCurrentCompletedActivitiesAmount() => _currentStageCompletedActivitiesAmount++;
    public void IncrementCurrentObjectInteractionsAmount() => _currentStageObjectInteractionsAmount++;
    public void ResetCurrentFoundShimmerAmount() => _currentStageFoundShimmerAmount = 0;
    public void ResetCurrentEarnedShimmerAmount() => _currentStageEarnedShimmerAmount = 0;
    public void ResetCurrentCompletedActivitiesAmount() => _currentStageCompletedActivitiesAmount = 0;
    public void ResetCurrentObjectInteractionsAmount() => _currentStageObjectInteractionsAmount = 0;

    public void StageEntered(ELocationID location)
    {
        StartTrackingStageTime(location);
        ResetCurrentFoundShimmerAmount();
        ResetCurrentEarnedShimmerAmount();
        ResetCurrentCompletedActivitiesAmount();
        ResetCurrentObjectInteractionsAmount();
    }

    public void StageExited(ELocationID location)
    {
        _previousLocation = LocationNameToTelemetryLocationID(location.Value);
        StopTrackingStageTime(location);
        EndTrackingCurrentCharacterTime();
    }

    public void StageLoadStarted() => _stageLoadStartTime = Clock.Time;

    public void StageLoadEnded()
    {
        if (_previousLocation.Length == 0) _previousLocation = "game_start";
        int loadingTime = (int)(Clock.Time - _stageLoadStartTime);
        var location = FlowActionToTelemetryLocationID(GetLastUsedFlowActionKey());
        if (location == LocationInfo.LivingRoomEventName)
            EventTelemetry.EnterDollhouseStage("livingroom", _previousLocation, loadingTime, IsExitingStageFromHotspot);
        else
            EventTelemetry.LoadAdventureStage(location, _previousLocation, loadingTime, IsExitingStageFromHotspot);
        IsExitingStageFromHotspot = false;
    }

    public void AdventureStageExited(
        string? exited_location, int duration, string? flowAction, string? active_character) =>
        EventTelemetry.ExitAdventureStage(
            LocationNameToTelemetryLocationID(exited_location),
            FlowActionToTelemetryLocationID(flowAction),
            active_character,
            duration,
            _currentStageFoundShimmerAmount,
            _currentStageEarnedShimmerAmount,
            _currentStageCompletedActivitiesAmount,
            _currentStageObjectInteractionsAmount);

    // ---- Owned items ----

    public void UpdatePercentUnlockedProps()
    {
        if (CoreServices.Get<IInventoryService>() is not { } inventory) return;
        int held = Held("Decoration") + Held("Furniture") + Held("Texture");
        int available = Available("CLLRDecorTray") + Available("CLLRFurnitureTray") + Available("CLLRPaintTray");
        SetFloatValue(PERCENT_REWARDS_EARNED_CLLR, Ratio(held, available));

        int Held(string collection) => inventory.GetCollection(collection).Count;
        int Available(string pack) => inventory.GetPack(pack)?.Items?.Count ?? 0;
    }

    public void UpdateUnlockedCharacters(int unlockedCharactersCount)
    {
        if (CoreServices.Get<IInventoryService>() is not { } inventory) return;
        SetIntValue(NB_CHARACTERS_UNLOCKED, unlockedCharactersCount);
        if (inventory.GetPack("CharacterTray") is { } pack)
            SetFloatValue(PERCENT_CHARACTERS_UNLOCKED, Ratio(unlockedCharactersCount, pack.Items?.Count ?? 0));
    }

    private static float Ratio(int part, int whole) => whole == 0 ? 0 : part / (float)whole;

    // ---- Names ----

    public static string FlowActionToTelemetryLocationID(string? flowAction) =>
        LocationInfo.ByFlowAction(flowAction)?.EventName ?? Unknown;
    public static string LocationNameToTelemetryLocationID(string? locationName) =>
        LocationInfo.ByName(locationName)?.EventName ?? Unknown;
    public static string? GetLastUsedFlowActionKey() =>
        FlowManager.IsInstanceNull ? null : FlowManager.Instance.LastUsedActionKey;
}
