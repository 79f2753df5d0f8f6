using Kestry.Splines;
using Kestry.Tagging;
using Kestry.Vellox.Telemetry;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Ftux;

public sealed class FtuxTags(string value) : Tag(value)
{
    public static readonly FtuxTags FtuxSpawnPoint = new("FtuxSpawnPoint");
    /// <summary>The virtual camera that is active while the player collects the first shimmers.</summary>
    public static readonly FtuxTags FtuxShimmerStepTag = new("FtuxShimmerStepTag");
    public static readonly FtuxTags FtuxShimmerContainer = new("FtuxShimmerContainer");
    public static readonly FtuxTags FtuxNavigationHint = new("FtuxNavigationHint");
    /// <summary>The virtual camera that is active while the player follows the first trail.</summary>
    public static readonly FtuxTags FtuxPathStepTag = new("FtuxPathStepTag");
    /// <summary>The object that a camera follows to show the character together with its goal.</summary>
    public static readonly FtuxTags FtuxPathStepGroupTarget = new("FtuxPathStepGroupTarget");
    public static readonly FtuxTags FtuxShimmerHint = new("FtuxShimmerHint");
    public static readonly FtuxTags FtuxNpcSpawnPoint = new("FtuxNpcSpawnPoint");
}

/// <summary>
/// Settings of the first-visit tutorial: its objects, tags and voiceovers. Times are in seconds. A "frequency" is the
/// time between two reminders.
/// </summary>
public sealed class FtuxData : SettingsAsset
{
    [Authored] private AssetReference? _cinematicPrefabReference = null;
    /// <summary>Tag of the mat to which the player first sends Tansy.</summary>
    [Authored] private Tag? _navigationHintTag = null;
    [Authored] private SplineAsset? _shimmerPath = null;
    [Authored] private int _numShimmer = 0;
    [Authored] private float _shimmerRiseDuration = 0;
    [Authored] private Tag? _shimmerContainerTag = null;
    [Authored] private ShimmerStepCameraTarget? _shimmerStepCameraTargetPrefab = null;
    [Authored] private Tag? _shimmerHintTag = null, _draggablePropsTag = null, _npcSpawnerTag = null, _stageHotspotTag = null;
    [Authored] private VoiceoverResource? _flyby = null, _lookTansy = null, _learnTap = null, _learnShimmer = null, _learnShimmerReminder = null, _hotspotReminder = null, _firstGift = null, _cllrHint = null;
    [Authored] private float _learnTapFrequency = 15, _learnShimmerReminderFrequency = 15, _hotspotReminderFrequency = 15;
    [Authored] private float _shimmerHintRevealDelay = 3;

    public AssetReference? CinematicPrefabReference => _cinematicPrefabReference;
    public Tag? NavigationHintTag => _navigationHintTag;
    public SplineAsset? ShimmerPath => _shimmerPath;
    public int NumShimmer => _numShimmer;
    public float ShimmerRiseDuration => _shimmerRiseDuration;
    public Tag? ShimmerContainerTag => _shimmerContainerTag;
    public ShimmerStepCameraTarget? ShimmerStepCameraTargetPrefab => _shimmerStepCameraTargetPrefab;
    public Tag? ShimmerHintTag => _shimmerHintTag;
    public Tag? DraggablePropsTag => _draggablePropsTag;
    public Tag? NpcSpawnerTag => _npcSpawnerTag;
    public Tag? StageHotspotTag => _stageHotspotTag;
    public VoiceoverResource? Flyby => _flyby;
    public VoiceoverResource? LookTansy => _lookTansy;
    public VoiceoverResource? LearnTap => _learnTap;
    public float LearnTapFrequency => _learnTapFrequency;
    public VoiceoverResource? LearnShimmer => _learnShimmer;
    public VoiceoverResource? LearnShimmerReminder => _learnShimmerReminder;
    public float LearnShimmerReminderFrequency => _learnShimmerReminderFrequency;
    public float ShimmerHintRevealDelay => _shimmerHintRevealDelay;
    /// <summary>Asks the player to go to the NPC at the start of the first trail.</summary>
    public VoiceoverResource? HotspotReminder => _hotspotReminder;
    public float HotspotReminderFrequency => _hotspotReminderFrequency;
    public VoiceoverResource? FirstGift => _firstGift;
    /// <summary>Played at the end of the tutorial. Sends the player to the living room (CLLR).</summary>
    public VoiceoverResource? CllrHint => _cllrHint;
}

/// <summary>Reports the player's progress in a tutorial.</summary>
public sealed class FtuxTelemetry(EventTelemetry.EventPropertyValue detail)
{
    private readonly string _detail = detail.ToString();
    private double _startTime;

    public void OnFtuxStarted()
    {
        _startTime = Clock.UnscaledTime;
        EventTelemetry.StartFtux(_detail);
    }

    public void OnFtuxStepCompleted(EventTelemetry.EventPropertyValue step) =>
        EventTelemetry.CompleteFtuxStep(_detail, step.ToString());
    public void OnFtuxEnded() => EventTelemetry.CompleteFtux(_detail, (int)(Clock.UnscaledTime - _startTime));
}

/// <summary>Plays the voiceovers of a tutorial.</summary>
public sealed class FtuxVoiceoverPlayer
{
    private readonly VoiceoverManager _voiceoverManager;

    public FtuxVoiceoverPlayer() : this(VoiceoverManager.Instance) { }

    public FtuxVoiceoverPlayer(VoiceoverManager voiceoverManager)
    {
        ArgumentNullException.ThrowIfNull(voiceoverManager);
        _voiceoverManager = voiceoverManager;
    }

    public void Play(VoiceoverResource voiceover)
    {
        ArgumentNullException.ThrowIfNull(voiceover);
        _voiceoverManager.Play(voiceover);
    }
}
