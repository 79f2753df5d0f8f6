using Kestry.Tagging;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Skills;

public sealed class TansySkillTags(string value) : Tag(value)
{
    public static readonly TansySkillTags FollowPathCheckpointPool = new("FollowPathCheckpointPool");
    public static readonly TansySkillTags TansyMarkerTarget = new("TansyMarkerTarget");
    /// <summary>Below it stands all that belongs to the trails of a place.</summary>
    public static readonly TansySkillTags TansySkillContainer = new("TansySkillContainer");
    public static readonly TansySkillTags TansySkillPathFollowingObject = new("TansySkillPathFollowingObject");
}

/// <summary>The trails of prints of a place.</summary>
public sealed class TansySkillFollowPathData : FollowPathData;

public sealed class TansySkillConfiguration : SkillConfiguration
{
    public override string Key => "TansySkill";
}

/// <summary>What the trails of prints of all places share.</summary>
public sealed class TansySkillAssetData : SkillAssetData
{
    [Authored] private List<ArtifactSpotPairs> _artifactPairReferences = [];
    [Authored] private AssetReference? _trotlingPrefabReference = null, _payoffReference = null;
    [Authored] private VoiceoverResource? _distanceWarningVoiceover = null, _endOfPathVoiceover = null, _endIdleVoiceover = null, _hoofprints1Voiceover = null;
    [Authored] private VoiceoverResource? _hoofprints2Voiceover = null, _trotlingChangeWarningVoiceover = null, _startHintVoiceover = null, _startHoofstepsVoiceover = null;
    /// <summary>One of them for each print that is passed.</summary>
    [Authored] private AudioClip?[] _tansyPathSFX = [];
    /// <summary>No more at the same time.</summary>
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

/// <summary>A broken vase: half of it stands where a trail begins, the other half where it ends.</summary>
public sealed class ArtifactSpotPairs : SettingsAsset
{
    /// <summary>How it looks when it is whole again.</summary>
    [Authored] private AssetReference? _artifactTextureReference = null;
    [Authored] private AssetReference? _endingCheckpointReference = null, _startingHotspotReference = null;

    public AssetReference? ArtifactTextureReference => _artifactTextureReference;
    public AssetReference? EndingCheckpointReference => _endingCheckpointReference;
    public AssetReference? StartingHotspotReference => _startingHotspotReference;
}
