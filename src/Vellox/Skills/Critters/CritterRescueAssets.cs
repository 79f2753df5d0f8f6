using Kestry.Tagging;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Skills;

public sealed class CritterRescueTags(string value) : Tag(value)
{
    public static readonly CritterRescueTags CritterRescueFollowPathCheckpointPool = new("CritterRescueFollowPathCheckpointPool");
    public static readonly CritterRescueTags CritterRescueMarkerTarget = new("CritterRescueMarkerTarget");
    public static readonly CritterRescueTags CritterRescueContainer = new("CritterRescueContainer");
    public static readonly CritterRescueTags CritterRescuePathFollowingObject = new("CritterRescuePathFollowingObject");
}

public sealed class CritterRescueConfiguration : SkillConfiguration
{
    public override string Key => "CritterRescue";
}

/// <summary>The trails of the critter rescues in a stage. Stages without this asset have no critter rescues.</summary>
public sealed class CritterRescueFollowPathData : FollowPathData;

/// <summary>A critter that can be stuck in the haystack. Each rescue picks a random one.</summary>
public sealed class StuckCritterData : SettingsAsset
{
    /// <summary>Selects when the critter makes a sound in the final cutscene.</summary>
    public enum OutroPayoffState { MoveToStuckCritter = 0, Dance = 1 }

    [Authored] private AssetReference? _stuckCrittersReference = null;
    [Authored] private OutroPayoffState _playPayoffSfxState = OutroPayoffState.MoveToStuckCritter;
    [Authored] private AudioClip? _payoffSFX = null;

    public AssetReference? StuckCrittersReference => _stuckCrittersReference;
    public OutroPayoffState PlayPayoffSfxState => _playPayoffSfxState;
    public AudioClip? PayoffSFX => _payoffSFX;
}

/// <summary>References to the assets that all critter rescues share.</summary>
public sealed class CritterRescueAssetData : SkillAssetData
{
    [Authored] private AssetReference? _startPointReference = null, _endPointReference = null;
    /// <summary>The critter that guides the player character along the trail.</summary>
    [Authored] private AssetReference? _npcReference = null;
    [Authored] private List<StuckCritterData> _stuckCrittersReference = [];
    [Authored] private AssetReference? _payoffReference = null;
    [Authored] private AddressableVoiceover? _distanceWarningVoiceover = null, _startHintOwnedVoiceover = null, _followPathStartVoiceover = null;
    [Authored] private AddressableVoiceover? _almostEndOfPathVoiceover = null, _reminderIdleVoiceover = null, _endOfPathVoiceover = null, _trotlingChangeWarningVoiceover = null;
    /// <summary>The call of the guide when the character has fallen behind.</summary>
    [Authored] private AudioClip? _reminderSFX = null;

    public AssetReference? StartPointReference => _startPointReference;
    public AssetReference? EndPointReference => _endPointReference;
    public AssetReference? NPCReference => _npcReference;
    public IReadOnlyList<StuckCritterData> StuckCrittersReference => _stuckCrittersReference;
    public AssetReference? PayoffReference => _payoffReference;
    public AudioClip? ReminderSFX => _reminderSFX;
    public AddressableVoiceover? DistanceWarningVoiceover => _distanceWarningVoiceover;
    public AddressableVoiceover? StartHintOwnedVoiceover => _startHintOwnedVoiceover;
    public AddressableVoiceover? FollowPathStartVoiceover => _followPathStartVoiceover;
    public AddressableVoiceover? AlmostEndOfPathVoiceover => _almostEndOfPathVoiceover;
    public AddressableVoiceover? ReminderIdleVoiceover => _reminderIdleVoiceover;
    public AddressableVoiceover? EndOfPathVoiceover => _endOfPathVoiceover;
    public AddressableVoiceover? TrotlingChangeWarningVoiceover => _trotlingChangeWarningVoiceover;
    public IEnumerable<AddressableVoiceover?> Voiceovers =>
    [
        DistanceWarningVoiceover,
        StartHintOwnedVoiceover,
        FollowPathStartVoiceover,
        AlmostEndOfPathVoiceover,
        ReminderIdleVoiceover,
        EndOfPathVoiceover,
        TrotlingChangeWarningVoiceover
    ];
}

/// <summary>Loads the assets of the critter rescues, and creates the guide, the start point and the haystack.</summary>
public sealed class CritterRescueAssetHelper()
    : SkillAssets<CritterRescueAssetData, CritterPathFollowingTarget>("Critters/CritterRescue", "critter rescue")
{
    private readonly Dictionary<StuckCritterData, SceneObject> _stuckCrittersPrefabs = [];
    private int _stuckCrittersToLoad;
    private CritterRescueStartPoint? _startPointPrefab;
    private HaystackCheckpoint? _endPointPrefab;
    private SceneObject? _npc;
    private StuckCritterData? _stuckCritter;

    /// <summary>Raised when the guide has been loaded. Each handler is called only once.</summary>
    public event Action<SceneObject>? NpcLoaded;

    public override bool IsDoneLoading =>
        base.IsDoneLoading
        && _startPointPrefab != null
        && _endPointPrefab != null
        && _npc != null
        && _stuckCrittersToLoad == 0;
    public AudioClip? ReminderSFX => AssetData?.ReminderSFX;

    protected override void Load(CritterRescueAssetData data)
    {
        foreach (var voiceover in data.Voiceovers) Add(voiceover);
        _stuckCrittersToLoad = data.StuckCrittersReference.Count;
        foreach (var stuckCritter in data.StuckCrittersReference)
            WhenLoaded<Transform>(stuckCritter.StuckCrittersReference?.Load<SceneObject>(), component =>
            {
                _stuckCrittersToLoad--;
                if (component is not null) _stuckCrittersPrefabs[stuckCritter] = component.Object;
            });
        base.Load(data);
        var startPoint = data.StartPointReference?.Load<SceneObject>();
        WhenLoaded<CritterRescueStartPoint>(startPoint, component => _startPointPrefab = component);
        var endPoint = data.EndPointReference?.Load<SceneObject>();
        WhenLoaded<HaystackCheckpoint>(endPoint, component => _endPointPrefab = component);
        WhenLoaded<CritterController>(data.NPCReference?.Instantiate(), component =>
        {
            _npc = component?.Object;
            _npc?.SetActive(false);
            var handlers = NpcLoaded;
            NpcLoaded = null;
            if (_npc is not null) Guard.Raise(handlers, _npc);
        });
    }

    /// <summary>The critter that guides the player character along the trail.</summary>
    /// <remarks>All critter rescues in a stage use the same one.</remarks>
    public SceneObject? Npc => _npc.OrNull();

    public void GetNpc(Action<SceneObject> callback)
    {
        if (Npc is { } npc) callback(npc);
        else NpcLoaded += callback;
    }

    public CritterRescueStartPoint? GetStartPoint() =>
        _startPointPrefab == null ? null : Objects.Copy(_startPointPrefab);
    public HaystackCheckpoint? GetEndPoint() => _endPointPrefab == null ? null : Objects.Copy(_endPointPrefab);

    /// <summary>Picks a random critter for the haystack.</summary>
    public SceneObject? GetStuckCritterPrefab()
    {
        if (_stuckCrittersPrefabs.Count == 0) return null;
        _stuckCritter = Dice.Pick(_stuckCrittersPrefabs.Keys.ToArray());
        return _stuckCrittersPrefabs[_stuckCritter];
    }

    public AudioClip? GetPayoffSFX(StuckCritterData.OutroPayoffState state) =>
        _stuckCritter?.PlayPayoffSfxState == state ? _stuckCritter.PayoffSFX : null;
}
