using Kestry.Configurations;
using Kestry.Serialization.Json;
using Kestry.Tagging;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Activities.TreasureHunt;

public sealed class TreasureHuntTags(string value) : Tag(value)
{
    public static readonly TreasureHuntTags TreasureHuntMarkerTarget = new("TreasureHuntMarkerTarget");
    /// <summary>
    /// Tag of the object to which the NPCs and the items of all treasure hunts in a stage are attached.
    /// </summary>
    public static readonly TreasureHuntTags TreasureHuntContainer = new("TreasureHuntContainer");
}

/// <summary>The items that can be lost in a stage, and the positions of the NPCs that have lost them.</summary>
public sealed class TreasureHuntData : SettingsAsset
{
    /// <summary>Not used by the game.</summary>
    /// <remarks>Only tells content authors which tag the parent of all treasure hunts needs.</remarks>
    [Authored] private Tag _containerTag = TreasureHuntTags.TreasureHuntContainer;
    /// <summary>Number of NPCs that wait for the player at the same time.</summary>
    [Authored] private int _huntsPerRound = 0;
    [Authored] private List<TreasureHuntItemData>? _treasureHuntItemDatas = null;
    [Authored] private List<TreasureHuntSpawnData>? _treasureHuntSpawnDatas = null;

    public int HuntsPerRound => _huntsPerRound;
    public IReadOnlyList<TreasureHuntItemData>? TreasureHuntItemDatas => _treasureHuntItemDatas;
    public IReadOnlyList<TreasureHuntSpawnData>? TreasureHuntSpawnDatas => _treasureHuntSpawnDatas;
}

/// <summary>An item that an NPC can lose, and that the player then has to find.</summary>
public sealed class TreasureHuntItemData : SettingsAsset
{
    [Authored] private AssetReference? _itemReference = null, _itemIconTexture = null;
    /// <summary>
    /// The voiceover in which the NPC names the item, spoken by a mare. If the NPC is a stallion, the voiceover with
    /// the corresponding name is played instead.
    /// </summary>
    [Authored] private AddressableVoiceover? _itemIntroVoiceOver = null;

    public AssetReference? ItemReference => _itemReference;
    public AssetReference? ItemIconTexture => _itemIconTexture;
    public AddressableVoiceover? ItemIntroVoiceOver => _itemIntroVoiceOver;
}

/// <summary>A position for an NPC that has lost an item, and the possible hiding places of the item.</summary>
[Known]
public sealed class TreasureHuntSpawnData
{
    [Authored] private Vector3 _trotlingSpawnPosition = default;
    [Authored] private float _trotlingSpawnRotation = 0;
    [Authored] private List<TreasureHuntItemSpawnData> _treasureHuntItemSpawnDatas = [];

    public Vector3 TrotlingSpawnPosition => _trotlingSpawnPosition;
    public float TrotlingSpawnRotation => _trotlingSpawnRotation;
    public IReadOnlyList<TreasureHuntItemSpawnData> TreasureHuntItemSpawnDatas => _treasureHuntItemSpawnDatas;
}

/// <summary>A hiding place for the item. Each position of the NPC has hiding places of its own.</summary>
[Known]
public sealed class TreasureHuntItemSpawnData
{
    [Authored] private Vector3 _itemSpawnPosition = default;
    [Authored] private float _itemSpawnRotation = 0;

    public Vector3 ItemSpawnPosition => _itemSpawnPosition;
    public float ItemSpawnRotation => _itemSpawnRotation;
}

/// <summary>Assets that the treasure hunts of all stages share.</summary>
public sealed class TreasureHuntAssetData : SettingsAsset
{
    /// <summary>
    /// Templates: the spot where the player character meets an NPC, the marker that points to the item or to the NPC,
    /// the marker above the player character during the search, and the NPC.
    /// </summary>
    [Authored] private AssetReference? _hotspotReference = null, _markerTargetReference = null, _markerTargetSearchReference = null, _trotlingReference = null;
    [Authored] private RandomVoiceover? _hintVoiceover = null, _idleVoiceover = null, _payoffVoiceover = null, _pickupVoiceover = null;
    [Authored] private AudioClip? _itemFoundSFX = null, _treasureHuntMusicLoop = null;

    public AssetReference? HotspotReference => _hotspotReference;
    public AssetReference? MarkerTargetReference => _markerTargetReference;
    public AssetReference? MarkerTargetSearchReference => _markerTargetSearchReference;
    public AssetReference? TrotlingReference => _trotlingReference;
    public IEnumerable<RandomVoiceover?> Voiceovers =>
        [_hintVoiceover, _idleVoiceover, _payoffVoiceover, _pickupVoiceover];
    public AudioClip? ItemFoundSFX => _itemFoundSFX;
    public AudioClip? TreasureHuntMusicLoop => _treasureHuntMusicLoop;
}

/// <summary>Names of the narrator's voiceovers.</summary>
public sealed class TreasureHuntVoiceOverConstants : Component
{
    public const string VoiceOverHint = "VO_TREASUREHUNT_HINT_RANDOM", VoiceOverIdle = "VO_TREASUREHUNT_IDLE_RANDOM";
    public const string VoiceOverPayoff = "VO_TREASUREHUNT_PAYOFF_NPC_RANDOM", VoiceOverPickup = "VO_TREASUREHUNT_PICKUP_RANDOM";
}

/// <summary>Remote configuration of treasure hunts. All values are 0 until it has been loaded.</summary>
public sealed class TreasureHuntConfiguration : FilterableConfiguration
{
    public override string Key => "TreasureHunt";

    public int ShimmerEarned { get; private set; }
    /// <summary>The reward is a ring of shimmer around the player character.</summary>
    /// <remarks>Its radius, in metres, is a random value between these two.</remarks>
    public float RewardMinRadius { get; private set; }
    public float RewardMaxRadius { get; private set; }
    /// <summary>Seconds from the start of the search until a marker points to the lost item.</summary>
    public float TimeBeforeMarkerHint { get; private set; }
    /// <summary>Minimum time in seconds from the reward until the NPC loses another item.</summary>
    public float CooldownDuration { get; private set; }
    /// <summary>
    /// Seconds between two voiceovers that encourage the player during the search, until a marker points to the lost
    /// item.
    /// </summary>
    /// <remarks>
    /// From then on, <see cref="TreasureHuntActivityManager"/> plays reminders after a delay of its own.
    /// </remarks>
    public float IdleVoiceoverInterval { get; private set; }

    protected override void LoadFromJsonFile(JsonFile document)
    {
        ShimmerEarned = document.Read(nameof(ShimmerEarned), 20);
        RewardMinRadius = document.Read(nameof(RewardMinRadius), 1.5f);
        RewardMaxRadius = document.Read(nameof(RewardMaxRadius), 2.5f);
        TimeBeforeMarkerHint = document.Read(nameof(TimeBeforeMarkerHint), 45f);
        CooldownDuration = document.Read(nameof(CooldownDuration), 10f);
        IdleVoiceoverInterval = document.Read(nameof(IdleVoiceoverInterval), 30f);
    }
}
