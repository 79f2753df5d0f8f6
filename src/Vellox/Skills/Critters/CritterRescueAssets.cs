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

/// <summary>The trails on which a guide runs.</summary>
public sealed class CritterRescueFollowPathData : FollowPathData;

/// <summary>Somebody who gets stuck.</summary>
public sealed class StuckCritterData : SettingsAsset
{
    /// <summary>The moment of the last scene in which somebody who was stuck is heard.</summary>
    public enum OutroPayoffState { MoveToStuckCritter = 0, Dance = 1 }

    [Authored] private AssetReference? _stuckCrittersReference = null;
    [Authored] private OutroPayoffState _playPayoffSfxState = OutroPayoffState.MoveToStuckCritter;
    [Authored] private AudioClip? _payoffSFX = null;

    public AssetReference? StuckCrittersReference => _stuckCrittersReference;
    public OutroPayoffState PlayPayoffSfxState => _playPayoffSfxState;
    public AudioClip? PayoffSFX => _payoffSFX;
}

/// <summary>What all rescues share.</summary>
public sealed class CritterRescueAssetData : SkillAssetData
{
    [Authored] private AssetReference? _startPointReference = null, _endPointReference = null;
    /// <summary>Who shows the way.</summary>
    [Authored] private AssetReference? _npcReference = null;
    [Authored] private List<StuckCritterData> _stuckCrittersReference = [];
    [Authored] private AssetReference? _payoffReference = null;
    [Authored] private AddressableVoiceover? _distanceWarningVoiceover = null, _startHintOwnedVoiceover = null, _followPathStartVoiceover = null;
    [Authored] private AddressableVoiceover? _almostEndOfPathVoiceover = null, _reminderIdleVoiceover = null, _endOfPathVoiceover = null, _trotlingChangeWarningVoiceover = null;
    /// <summary>The guide calls whoever has fallen behind.</summary>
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
        [DistanceWarningVoiceover, StartHintOwnedVoiceover, FollowPathStartVoiceover, AlmostEndOfPathVoiceover, ReminderIdleVoiceover, EndOfPathVoiceover, TrotlingChangeWarningVoiceover];
}

/// <summary>Loads what rescues need, and makes the guide, the start and the hay.</summary>
public sealed class CritterRescueAssetHelper() : SkillAssets<CritterRescueAssetData, CritterPathFollowingTarget>("Critters/CritterRescue", "critter rescue")
{
    private readonly Dictionary<StuckCritterData, SceneObject> _stuckCrittersPrefabs = [];
    private int _stuckCrittersToLoad;
    private CritterRescueStartPoint? _startPointPrefab;
    private HaystackCheckpoint? _endPointPrefab;
    private SceneObject? _npc;
    private StuckCritterData? _stuckCritter;

    /// <summary>Whoever waits for the guide hears once.</summary>
    public event Action<SceneObject>? NpcLoaded;

    public override bool IsDoneLoading => base.IsDoneLoading && _startPointPrefab != null && _endPointPrefab != null && _npc != null && _stuckCrittersToLoad == 0;
    public AudioClip? ReminderSFX => AssetData?.ReminderSFX;

    protected override void Load(CritterRescueAssetData data)
    {
        foreach (var line in data.Voiceovers) Add(line);
        _stuckCrittersToLoad = data.StuckCrittersReference.Count;
        foreach (var stuck in data.StuckCrittersReference)
            WhenLoaded<Transform>(stuck.StuckCrittersReference?.Load<SceneObject>(), found =>
            {
                _stuckCrittersToLoad--;
                if (found is not null) _stuckCrittersPrefabs[stuck] = found.Object;
            });
        base.Load(data);
        WhenLoaded<CritterRescueStartPoint>(data.StartPointReference?.Load<SceneObject>(), found => _startPointPrefab = found);
        WhenLoaded<HaystackCheckpoint>(data.EndPointReference?.Load<SceneObject>(), found => _endPointPrefab = found);
        WhenLoaded<CritterController>(data.NPCReference?.Instantiate(), found =>
        {
            _npc = found?.Object;
            _npc?.SetActive(false);
            var waiting = NpcLoaded;
            NpcLoaded = null;
            if (_npc is not null) Guard.Raise(waiting, _npc);
        });
    }

    /// <summary>The only one, for every rescue of the place.</summary>
    public SceneObject? Npc => _npc == null ? null : _npc;

    public void GetNpc(Action<SceneObject> callback)
    {
        if (Npc is { } npc) callback(npc);
        else NpcLoaded += callback;
    }

    public CritterRescueStartPoint? GetStartPoint() => _startPointPrefab == null ? null : Objects.Copy(_startPointPrefab);
    public HaystackCheckpoint? GetEndPoint() => _endPointPrefab == null ? null : Objects.Copy(_endPointPrefab);

    /// <summary>Who is stuck this time.</summary>
    public SceneObject? GetStuckCritterPrefab()
    {
        if (_stuckCrittersPrefabs.Count == 0) return null;
        _stuckCritter = Dice.Pick(_stuckCrittersPrefabs.Keys.ToArray());
        return _stuckCrittersPrefabs[_stuckCritter];
    }

    public AudioClip? GetPayoffSFX(StuckCritterData.OutroPayoffState state) => _stuckCritter?.PlayPayoffSfxState == state ? _stuckCritter.PayoffSFX : null;
}
