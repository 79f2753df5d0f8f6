using Kestry.Configurations;
using Kestry.Serialization.Json;
using Kestry.Tagging;
using Kestry.Types;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Activities.Gather;

public sealed class GatherTags(string value) : Tag(value)
{
    /// <summary>Marks the parent of all objects that belong to the gather missions of a stage.</summary>
    public static readonly GatherTags GatherContainer = new("GatherContainer");
}

/// <summary>
/// Predefined keys for kinds of items that can be gathered. Content does not use these keys, but those in
/// <see cref="GatherThemeData.ItemKey"/>.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public sealed class GatherThemeKey : TypeSafeEnum
{
    public static readonly GatherThemeKey Popcorn = new(), Donut = new(), Flour = new(), Tomato = new();
    public static readonly GatherThemeKey Litter = new(), MapScroll = new(), Ticket = new(), MiniCloud = new();
    public static readonly GatherThemeKey ShoppingBag = new(), SingleFlower = new(), Luggage = new();
    public static readonly GatherThemeKey CloudCandy = new(), Dogtreat = new();

    public static implicit operator GatherThemeKey(string value) => CastedImplicitOperator<GatherThemeKey>(value);
}

/// <summary>The quest givers of a stage, and the positions of the items that they want.</summary>
public sealed class GatherData : SettingsAsset
{
    [Authored] private int _numberOfQuestGivers = 0;
    [Authored] private List<GatherSpawnData>? _gatherSpawnDatas = null;

    public int NumberOfQuestGivers => _numberOfQuestGivers;
    public IReadOnlyList<GatherSpawnData>? GatherSpawnDatas => _gatherSpawnDatas;
}

/// <summary>A quest giver, which is called a Trotling here, and the items that it can ask for.</summary>
[Known]
public sealed class GatherSpawnData
{
    [Authored] private Vector3 _trotlingSpawnPosition = default;
    [Authored] private float _trotlingSpawnRotation = 0;
    /// <summary>Possible positions. Each mission picks some of them at random.</summary>
    [Authored] private List<Vector3> _itemSpawnPositions = [];
    /// <summary>Keys of the themes from which one is picked at random.</summary>
    [Authored] private List<string> _themes = [];

    public Vector3 TrotlingSpawnPosition => _trotlingSpawnPosition;
    public float TrotlingSpawnRotation => _trotlingSpawnRotation;
    public IReadOnlyList<Vector3> ItemSpawnPositions => _itemSpawnPositions;
    public IReadOnlyList<string> Themes => _themes;
}

/// <summary>A kind of item that an NPC can ask for, and the number of items that it needs.</summary>
public sealed class GatherThemeData : SettingsAsset
{
    /// <summary>Key that identifies this kind of item.</summary>
    /// <remarks>If empty, the name of the asset file is used as the key.</remarks>
    [Authored] private string _itemKey = "";
    [Authored] private AssetReference? _itemPrefab = null, _itemIconTexture = null;
    /// <summary>Spoken by a mare.</summary>
    /// <remarks>If the NPC is a stallion, the voiceovers with the corresponding names are played instead.</remarks>
    [Authored] private AddressableVoiceover? _itemIntroVoiceOver = null, _itemOutroVoiceOver = null;
    [Authored] private int _numberOfSpawnedItems = 0;
    /// <summary>
    /// If true, the mission has a time limit, and the goal is to collect all items. If false,
    /// <see cref="_minimumCollectedItems"/> are enough.
    /// </summary>
    [Authored] private bool _isTimed = false;
    [Authored] private float _timeDuration = 0;
    [Authored] private VoiceoverResource? _fourSecondLeftVoiceover = null;
    [Authored] private int _tier2MinimumItems = 0, _tier3MinimumItems = 0;
    [Authored] private AddressableVoiceover? _tier2OutroVoiceover = null, _tier3OutroVoiceover = null;
    /// <summary>How many items the player has to collect to complete the mission, if there is no time limit.</summary>
    [Authored] private int _minimumCollectedItems = 0;

    public string ItemKey => _itemKey.Length > 0 ? _itemKey : Name;
    public AssetReference? ItemPrefab => _itemPrefab;
    public AssetReference? ItemIconTexture => _itemIconTexture;
    public AddressableVoiceover? ItemIntroVoiceOver => _itemIntroVoiceOver;
    public AddressableVoiceover? ItemOutroVoiceOver => _itemOutroVoiceOver;
    public int NumberOfSpawnedItems => _numberOfSpawnedItems;
    public bool IsTimed => _isTimed;
    public float TimeDuration => _timeDuration;
    public VoiceoverResource? FourSecondLeftVoiceover => _fourSecondLeftVoiceover;
    public int Tier2MinimumItems => _tier2MinimumItems;
    public int Tier3MinimumItems => _tier3MinimumItems;
    public AddressableVoiceover? Tier2OutroVoiceover => _tier2OutroVoiceover;
    public AddressableVoiceover? Tier3OutroVoiceover => _tier3OutroVoiceover;
    public int MinimumCollectedItems => _minimumCollectedItems;

    /// <summary>Rates the number of items that the player has brought, from 1 to 3. 3 is the best.</summary>
    public int TierOf(int amount) => amount >= _tier3MinimumItems ? 3 : amount >= _tier2MinimumItems ? 2 : 1;
}

/// <summary>Assets that all gather missions share.</summary>
public sealed class GatherAssetData : SettingsAsset
{
    [Authored] private AssetReference? _uiPrefab = null, _hotspotReference = null, _markerTargetReference = null, _playerTimerReference = null, _trotlingPrefabReference = null;
    [Authored] private List<GatherThemeData> _themeDatas = [];
    [Authored] private VoiceoverResource? _gatherStartVoiceover = null, _completionVoiceover = null, _notEnoughVoiceover = null, _returnVoiceover = null;
    [Authored] private AudioClip? _gatheringMusicLoop = null, _itemFoundSFX = null, _clockAppearsSFX = null, _clockLoopSFX = null, _threeSecondLeftSFX = null;
    [Authored] private AudioClip? _outofTimeSFX = null, _clockOutSFX = null, _gatherTallySFX = null;

    public AssetReference? UIPrefab => _uiPrefab;
    public AssetReference? HotspotReference => _hotspotReference;
    public AssetReference? MarkerTargetReference => _markerTargetReference;
    public AssetReference? PlayerTimerReference => _playerTimerReference;
    public AssetReference? TrotlingPrefabReference => _trotlingPrefabReference;
    public IReadOnlyList<GatherThemeData> ThemeDatas => _themeDatas;
    public VoiceoverResource? GatherStartVoiceover => _gatherStartVoiceover;
    public VoiceoverResource? CompletionVoiceover => _completionVoiceover;
    public VoiceoverResource? NotEnoughVoiceover => _notEnoughVoiceover;
    /// <summary>Tells the player to bring the items back.</summary>
    public VoiceoverResource? ReturnVoiceover => _returnVoiceover;
    public AudioClip? GatheringMusicLoop => _gatheringMusicLoop;
    public AudioClip? ItemFoundSFX => _itemFoundSFX;
    public AudioClip? ClockAppearsSFX => _clockAppearsSFX;
    public AudioClip? ClockLoopSFX => _clockLoopSFX;
    public AudioClip? ThreeSecondLeftSFX => _threeSecondLeftSFX;
    public AudioClip? OutofTimeSFX => _outofTimeSFX;
    public AudioClip? ClockOutSFX => _clockOutSFX;
    public AudioClip? GatherTallySFX => _gatherTallySFX;

    protected override void OnFieldsRestored()
    {
        var themesByKey = _themeDatas.GroupBy(static theme => theme.ItemKey);
        foreach (var duplicate in themesByKey.Where(static themes => themes.Count() > 1))
            Log.Warning($"[GatherAssetData]: Key {duplicate.Key} is added multiple times.");
    }
}

/// <summary>Remote configuration of gather missions. All values are 0 until it has been loaded.</summary>
public sealed class GatherConfiguration : FilterableConfiguration
{
    public override string Key => "GatherActivity";

    /// <summary>Reward for a mission without a time limit. The tiers are the rewards for missions with one.</summary>
    public int ShimmerEarned { get; set; }
    public int ShimmerTier1 { get; set; }
    public int ShimmerTier2 { get; set; }
    public int ShimmerTier3 { get; set; }

    protected override void LoadFromJsonFile(JsonFile document)
    {
        ShimmerEarned = document.Read(nameof(ShimmerEarned), 20);
        ShimmerTier1 = document.Read(nameof(ShimmerTier1), 10);
        ShimmerTier2 = document.Read(nameof(ShimmerTier2), 15);
        ShimmerTier3 = document.Read(nameof(ShimmerTier3), 20);
    }
}
