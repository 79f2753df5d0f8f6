using Kestry.Tagging;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Skills;

public sealed class TansySkillTags(string value) : Tag(value)
{
    public static readonly TansySkillTags FollowPathCheckpointPool = new("FollowPathCheckpointPool");
    public static readonly TansySkillTags TansyMarkerTarget = new("TansyMarkerTarget");
    /// <summary>The parent of all objects that belong to the hoofprint trails of a stage.</summary>
    public static readonly TansySkillTags TansySkillContainer = new("TansySkillContainer");
    public static readonly TansySkillTags TansySkillPathFollowingObject = new("TansySkillPathFollowingObject");
}

/// <summary>The hoofprint trails of a stage. Stages without this asset have no hoofprint trails.</summary>
public sealed class TansySkillFollowPathData : FollowPathData;

public sealed class TansySkillConfiguration : SkillConfiguration
{
    public override string Key => "TansySkill";
}

/// <summary>References to the assets that the hoofprint trails of all stages share.</summary>
public sealed class TansySkillAssetData : SkillAssetData
{
    [Authored] private List<ArtifactSpotPairs> _artifactPairReferences = [];
    [Authored] private AssetReference? _trotlingPrefabReference = null, _payoffReference = null;
    [Authored] private VoiceoverResource? _distanceWarningVoiceover = null, _endOfPathVoiceover = null, _endIdleVoiceover = null, _hoofprints1Voiceover = null;
    [Authored] private VoiceoverResource? _hoofprints2Voiceover = null, _trotlingChangeWarningVoiceover = null, _startHintVoiceover = null, _startHoofstepsVoiceover = null;
    /// <summary>A random one of these sounds is played for each completed hoofprint.</summary>
    [Authored] private AudioClip?[] _tansyPathSFX = [];
    /// <summary>
    /// No further sound is started while more than this number of hoofprint sounds are playing. -1 for no limit.
    /// </summary>
    [Authored] private int _tansyPathSFXMaxCount = 0;

    public IReadOnlyList<ArtifactSpotPairs> ArtifactPairSpots => _artifactPairReferences;
    public AssetReference? TrotlingPrefabReference => _trotlingPrefabReference;
    public AssetReference? PayoffReference => _payoffReference;
    public VoiceoverResource? DistanceWarningVoiceover => _distanceWarningVoiceover;
    public VoiceoverResource? EndOfPathVoiceover => _endOfPathVoiceover;
    public VoiceoverResource? EndIdleVoiceover => _endIdleVoiceover;
    public VoiceoverResource? Hoofprints1VoiceOver => _hoofprints1Voiceover;
    public VoiceoverResource? Hoofprints2VoiceOver => _hoofprints2Voiceover;
    public VoiceoverResource? TrotlingChangeWarningVoiceover => _trotlingChangeWarningVoiceover;
    public VoiceoverResource? StartHintVoiceover => _startHintVoiceover;
    public VoiceoverResource? StartHoofstepsVoiceOver => _startHoofstepsVoiceover;
    public IEnumerable<VoiceoverResource?> Voiceovers =>
    [
        DistanceWarningVoiceover, EndOfPathVoiceover, EndIdleVoiceover, Hoofprints1VoiceOver, Hoofprints2VoiceOver, TrotlingChangeWarningVoiceover, StartHintVoiceover,
        StartHoofstepsVoiceOver
    ];
    public AudioClip?[] TansyPathSFX => _tansyPathSFX;
    public int TansyPathSFXMaxCount => _tansyPathSFXMaxCount;
}

/// <summary>A broken vase. One half stands at the start of the trail, the other half at its end.</summary>
public sealed class ArtifactSpotPairs : SettingsAsset
{
    /// <summary>The texture of the repaired vase.</summary>
    [Authored] private AssetReference? _artifactTextureReference = null;
    [Authored] private AssetReference? _endingCheckpointReference = null, _startingHotspotReference = null;

    public AssetReference? ArtifactTextureReference => _artifactTextureReference;
    public AssetReference? EndingCheckpointReference => _endingCheckpointReference;
    public AssetReference? StartingHotspotReference => _startingHotspotReference;
}
