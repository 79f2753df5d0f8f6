using Kestry.Collections;
using Kestry.Configurations;
using Kestry.Core;
using Kestry.Tagging;
using Kestry.Vellox.Cutscenes;
using Kestry.Vellox.Locations;

namespace Kestry.Vellox.Activities.TreasureHunt;

/// <summary>The treasure hunts of a place.</summary>
public interface ITreasureHuntService : IActivityService
{
    /// <summary>What all hunts share is there, and how they are tuned; also when that is tuned anew.</summary>
    event Action? AssetsLoaded;
    bool AreAllAssetsLoaded { get; }
    SceneObject? Container { get; }
    float CooldownDuration { get; }
    float IdleVoiceoverInterval { get; }
    int ShimmerEarned { get; }
    float RewardMinRadius { get; }
    float RewardMaxRadius { get; }
    float TimeBeforeMarkerHint { get; }
    TreasureHuntAssetHelper AssetHelper { get; }
    /// <summary>The next place where nobody stands who has lost something; each comes up once before any does again.</summary>
    TreasureHuntSpawnData GetAvailableSpawnData();
    TreasureHuntItemSpawnData GetItemSpawnData(TreasureHuntSpawnData data);
    /// <summary>Something that nobody has lost now, nor just got back; null when there is no more.</summary>
    TreasureHuntDataLoader? GetAvailableItem();
    /// <summary>Shows or hides all hunts, also those that are still to come.</summary>
    void SetActivityVisibility(bool shown);
}

/// <summary>
/// Loads what can be lost here and those who may have lost it, and once all of it is there, has the hunts wait for the child. They differ on each
/// visit.
/// </summary>
public sealed class TreasureHuntService : ITreasureHuntService
{
    /// <summary>What is lost at each place lies here by the place's name.</summary>
    private const string Hunts = "Quests/Hunts/";

    // The child may be looking at all that are free, and somebody may stand at each of them.
    private const int LooksForUnseenOne = 10, LooksForFreeOne = 50;

    private readonly TreasureHuntConfiguration _configuration;
    private readonly TaggedGameObjectLocator _gameObjectLocator = new();
    private readonly Handle<TreasureHuntData>? _treasureHuntDataHandle;
    private readonly List<TreasureHuntDataLoader> _itemDataLoaders = [];
    /// <summary>Those that could be had.</summary>
    private List<TreasureHuntDataLoader> _items = [];
    private readonly QuestGivers _givers = new();
    private readonly List<TreasureHuntActivityManager> _hunts = [];
    private ShuffleBag<TreasureHuntSpawnData>? _availableSpawnDatas;
    private bool _isConfigurationUpdated, _isVisible = true, _areHuntsCreated, _canBeSeen;
    private int _huntCount;

    public event Action? AssetsLoaded;
    public event Action<bool>? VisibilitySet;

    public static TreasureHuntService CreateService(string location) => new(DynamicConfiguration.Create<TreasureHuntConfiguration>(), location);

    public TreasureHuntService(TreasureHuntConfiguration configuration, string location)
    {
        ArgumentNullException.ThrowIfNull(configuration);
        if (string.IsNullOrEmpty(location)) throw new ArgumentNullException(nameof(location));
        AssetHelper = new();
        AssetHelper.AssetsLoaded += LoadTrotlings;
        AssetHelper.AssetsLoaded += CheckAssetsLoaded;
        _configuration = configuration;
        _configuration.Updated += OnConfigurationUpdated;
        _configuration.Load();
        var hunts = Hunts + LocationInfo.GetCanonicalName(location);
        if (!Content.Has(hunts)) return;
        _treasureHuntDataHandle = Content.Load<TreasureHuntData>(hunts);
        _treasureHuntDataHandle.Completed += OnTreasureDataLoaded;
    }

    public TreasureHuntAssetHelper AssetHelper { get; }
    public bool AreAllAssetsLoaded => _isConfigurationUpdated && AssetHelper.IsDoneLoading;
    public SceneObject? Container => field != null ? field : field = _gameObjectLocator.GetNearest(TreasureHuntTags.TreasureHuntContainer, Vector3.Zero);

    public float CooldownDuration => _configuration.CooldownDuration;
    public float IdleVoiceoverInterval => _configuration.IdleVoiceoverInterval;
    public int ShimmerEarned => _configuration.ShimmerEarned;
    public float RewardMinRadius => _configuration.RewardMinRadius;
    public float RewardMaxRadius => _configuration.RewardMaxRadius;
    public float TimeBeforeMarkerHint => _configuration.TimeBeforeMarkerHint;

    public void Dispose()
    {
        _configuration.Updated -= OnConfigurationUpdated;
        _givers.Dispose();
        _treasureHuntDataHandle?.Release();
        AssetHelper.Dispose();
        foreach (var loader in _itemDataLoaders) loader.Cleanup();
        Objects.Destroy(_configuration);
    }

    // ---- All comes in its own time ----

    private void OnTreasureDataLoaded(Handle<TreasureHuntData> handle)
    {
        if (handle.Result is not { } data)
        {
            Log.Error("Failed to load the treasure hunt data.");
            return;
        }
        if (data.TreasureHuntItemDatas is null) Log.Error("TreasureHuntData was loaded, but had a null TreasureHuntItemDatas.");
        if (data.TreasureHuntSpawnDatas is null) Log.Error("TreasureHuntData was loaded, but had a null TreasureHuntSpawnDatas.");
        if (data is not { TreasureHuntItemDatas: { } listedItems, TreasureHuntSpawnDatas: { } listedSpots }) return;

        var items = Whole(listedItems, static item => item.ItemReference is { KeyIsValid: true }, "a lost thing without a template");
        var spots = Whole(listedSpots, static spot => spot.TreasureHuntItemSpawnDatas.Count > 0, "a spot without hiding places");
        _huntCount = Math.Min(data.HuntsPerRound, Math.Min(items.Count, spots.Count));
        if (items.Count == 0) Log.Warning("There were no TreasureHuntItemDatas in the TreasureHuntData.");
        if (_huntCount <= 0) return;

        _availableSpawnDatas = new(spots, Dice.Range(0, int.MaxValue));
        foreach (var item in items)
        {
            var loader = new TreasureHuntDataLoader(item, Container?.Transform);
            loader.AssetsLoaded += TryCreateHunts;
            _itemDataLoaders.Add(loader);
        }
        LoadTrotlings();
    }

    private static List<T> Whole<T>(IReadOnlyList<T> listed, Predicate<T> isWhole, string lacking)
    {
        List<T> whole = [.. listed.Where(entry => isWhole(entry))];
        if (whole.Count < listed.Count) Log.Warning($"treasure hunts: {lacking} is left out");
        return whole;
    }

    private void LoadTrotlings()
    {
        if (_huntCount > 0 && AssetHelper is { IsDoneLoading: true, TrotlingReference: { } template }) _givers.Load(template, _huntCount, Container?.Transform, TryCreateHunts);
    }

    private void OnConfigurationUpdated(DynamicConfiguration configuration)
    {
        _isConfigurationUpdated = true;
        CheckAssetsLoaded();
        TryCreateHunts();
    }

    private void CheckAssetsLoaded()
    {
        if (AreAllAssetsLoaded) Guard.Raise(AssetsLoaded);
    }

    private void TryCreateHunts()
    {
        if (_areHuntsCreated || !AreAllAssetsLoaded || !_givers.AreLoaded || !_itemDataLoaders.TrueForAll(static loader => loader.IsLoaded)) return;
        if (CoreServices.Get<IActivitiesService>() is not { } activities) return;
        _areHuntsCreated = true;
        _items = [.. _itemDataLoaders.Where(static loader => loader.Item != null)];
        foreach (var item in _items) item.Item!.SetEnable(false);                 // until somebody loses it
        int i = 0;
        foreach (var giver in _givers.All.Take(_items.Count))
        {
            var hunt = new TreasureHuntActivityManager(giver);
            _hunts.Add(hunt);
            VisibilitySet += hunt.SetActivityVisibility;
            if (!_isVisible) hunt.SetActivityVisibility(false);
            activities.AddActivity($"{nameof(TreasureHuntActivityManager)}_{i++}", hunt);
        }
        _canBeSeen = true;
    }

    // ---- For the hunts ----

    public TreasureHuntSpawnData GetAvailableSpawnData()
    {
        for (int looks = 1; ; looks++)
        {
            var next = _availableSpawnDatas!.GetNext()!;
            bool isFree = !_hunts.Exists(hunt => hunt.SpawnData == next), isSeen = _canBeSeen && ScreenVisibility.IsVisible(next.TrotlingSpawnPosition);
            if (isFree && (!isSeen || looks > LooksForUnseenOne) || looks > LooksForFreeOne) return next;
        }
    }

    public TreasureHuntItemSpawnData GetItemSpawnData(TreasureHuntSpawnData data) => Dice.Pick(data.TreasureHuntItemSpawnDatas);

    public TreasureHuntDataLoader? GetAvailableItem()
    {
        var available = _items.FindAll(item => !_hunts.Exists(hunt => hunt.Lost == item));
        return available.Count > 0 ? Dice.Pick(available) : null;
    }

    public void SetActivityVisibility(bool shown)
    {
        _isVisible = shown;
        Guard.Raise(VisibilitySet, shown);
    }
}
