using Kestry.Collections;
using Kestry.Configurations;
using Kestry.Core;
using Kestry.Saving;
using Kestry.Tagging;
using Kestry.Vellox.Cutscenes;
using Kestry.Vellox.Locations;

namespace Kestry.Vellox.Activities.TreasureHunt;

/// <summary>Manages the treasure hunts of a stage.</summary>
/// <remarks>In each of them, the player searches for an item that an NPC has lost.</remarks>
public interface ITreasureHuntService : IActivityService
{
    /// <summary>
    /// Raised when the shared assets and the configuration have been loaded, and again after each change of the
    /// configuration.
    /// </summary>
    event Action? AssetsLoaded;
    bool AreAllAssetsLoaded { get; }
    SceneObject? Container { get; }
    // The following six values are described in TreasureHuntConfiguration.
    float CooldownDuration { get; }
    float IdleVoiceoverInterval { get; }
    int ShimmerEarned { get; }
    float RewardMinRadius { get; }
    float RewardMaxRadius { get; }
    float TimeBeforeMarkerHint { get; }
    TreasureHuntAssetHelper AssetHelper { get; }
    /// <summary>Returns the next free position for an NPC.</summary>
    /// <remarks>Every position is used once before any position is used again.</remarks>
    TreasureHuntSpawnData GetAvailableSpawnData();
    TreasureHuntItemSpawnData GetItemSpawnData(TreasureHuntSpawnData data);
    /// <summary>
    /// Chooses the item that an NPC loses next. Returns an item that is not lost already, and that no NPC has lost in
    /// its previous hunt. Returns null if there is none. The order is random, but every item is used once before any
    /// item is used again, and items that the player was recently asked for come last.
    /// </summary>
    /// <remarks>
    /// If the player has left this stage without bringing back an item, that item comes first at the next visit. If the
    /// player is asked for it twice in vain, other items come first again.
    /// </remarks>
    TreasureHuntDataLoader? GetAvailableItem();
    /// <summary>
    /// Saves that an NPC has asked the player for an item, so that other NPCs in this and other stages ask for other
    /// items first.
    /// </summary>
    void SaveRequest(TreasureHuntDataLoader item);
    /// <summary>Saves that the player has brought back the item of the last request.</summary>
    void SaveReturn();
    /// <summary>
    /// Shows or hides the NPCs and lost items of all treasure hunts, including those that are still loading.
    /// </summary>
    void SetActivityVisibility(bool shown);
}

/// <summary>Creates the treasure hunts of a stage. Each visit to the stage has new hunts.</summary>
/// <remarks>The hunts are created after all NPCs and all items that can be lost have loaded.</remarks>
public sealed class TreasureHuntService : ITreasureHuntService
{
    /// <summary>Content folder of the <see cref="TreasureHuntData"/> files.</summary>
    /// <remarks>Each file has the name of its location.</remarks>
    private const string DataFolder = "Quests/Hunts/";
    /// <summary>Save key of the IDs of all items that the player has been asked for, separated by commas.</summary>
    /// <remarks>The most recent one is the last.</remarks>
    private const string RequestedItemsKey = "TreasureHunt.RequestedItems";

    // A new position for an NPC has to be free and off the screen. After MaxAttemptsOffScreen attempts, it may also be
    // on the screen. After MaxAttempts, any position is used, because all of them may be occupied.
    private const int MaxAttemptsOffScreen = 10, MaxAttempts = 50;

    /// <summary>Save key of the ID of the item that the player was asked for last in this stage.</summary>
    /// <remarks>The ID is empty if the player has brought back the item, or was asked for it twice in a row.</remarks>
    private readonly string _unfinishedItemKey;
    private readonly TreasureHuntConfiguration _configuration;
    private readonly TaggedGameObjectLocator _gameObjectLocator = new();
    private readonly Handle<TreasureHuntData>? _treasureHuntDataHandle;
    private readonly List<TreasureHuntDataLoader> _itemDataLoaders = [];
    /// <summary>The items that were loaded successfully, in the order in which they will be lost.</summary>
    private List<TreasureHuntDataLoader> _items = [];
    private readonly QuestGivers _givers = new();
    private readonly List<TreasureHuntActivityManager> _hunts = [];
    private ShuffleBag<TreasureHuntSpawnData>? _availableSpawnDatas;
    private bool _isConfigurationUpdated, _isVisible = true, _areHuntsCreated, _areFirstHuntsPlaced;
    private int _huntCount;

    public TreasureHuntService(TreasureHuntConfiguration configuration, string location)
    {
        ArgumentNullException.ThrowIfNull(configuration);
        if (string.IsNullOrEmpty(location)) throw new ArgumentNullException(nameof(location));
        var name = LocationInfo.GetCanonicalName(location);
        _unfinishedItemKey = $"TreasureHunt.UnfinishedItem.{name}";
        AssetHelper = new();
        AssetHelper.AssetsLoaded += LoadTrotlings;
        AssetHelper.AssetsLoaded += CheckAssetsLoaded;
        _configuration = configuration;
        _configuration.Updated += OnConfigurationUpdated;
        _configuration.Load();
        var dataPath = DataFolder + name;
        if (!Content.Has(dataPath)) return;
        _treasureHuntDataHandle = Content.Load<TreasureHuntData>(dataPath);
        _treasureHuntDataHandle.Completed += OnTreasureDataLoaded;
    }

    public event Action? AssetsLoaded;
    public event Action<bool>? VisibilitySet;

    public static TreasureHuntService CreateService(string location) =>
        new(DynamicConfiguration.Create<TreasureHuntConfiguration>(), location);

    public TreasureHuntAssetHelper AssetHelper { get; }
    public bool AreAllAssetsLoaded => _isConfigurationUpdated && AssetHelper.IsDoneLoading;
    public SceneObject? Container
    {
        get
        {
            if (field != null) return field;
            field = _gameObjectLocator.GetNearest(TreasureHuntTags.TreasureHuntContainer, Vector3.Zero);
            return field;
        }
    }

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

    // ---- Loading ----

    private void OnTreasureDataLoaded(Handle<TreasureHuntData> handle)
    {
        if (handle.Result is not { } data)
        {
            Log.Error("Failed to load the treasure hunt data.");
            return;
        }
        if (data.TreasureHuntItemDatas is null)
            Log.Error("TreasureHuntData was loaded, but had a null TreasureHuntItemDatas.");
        if (data.TreasureHuntSpawnDatas is null)
            Log.Error("TreasureHuntData was loaded, but had a null TreasureHuntSpawnDatas.");
        if (data is not { TreasureHuntItemDatas: { } listedItems, TreasureHuntSpawnDatas: { } listedSpots }) return;

        var items = RemoveIncomplete(
            listedItems,
            static item => item.ItemReference is { KeyIsValid: true },
            "an item without a valid template");
        var spots = RemoveIncomplete(
            listedSpots,
            static spot => spot.TreasureHuntItemSpawnDatas.Count > 0,
            "an NPC position without hiding places");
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

    private static List<T> RemoveIncomplete<T>(IReadOnlyList<T> listed, Predicate<T> isComplete, string problem)
    {
        List<T> complete = [.. listed.Where(entry => isComplete(entry))];
        if (complete.Count < listed.Count) Log.Warning($"Treasure hunts: skipped {problem}");
        return complete;
    }

    private void LoadTrotlings()
    {
        if (_huntCount > 0 && AssetHelper is { IsDoneLoading: true, TrotlingReference: { } template })
            _givers.Load(template, _huntCount, Container?.Transform, TryCreateHunts);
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
        if (_areHuntsCreated || !AreAllAssetsLoaded || !_givers.AreLoaded) return;
        if (!_itemDataLoaders.TrueForAll(static loader => loader.IsLoaded)) return;
        if (CoreServices.Get<IActivitiesService>() is not { } activities) return;
        _areHuntsCreated = true;
        _items = [.. _itemDataLoaders.Where(static loader => loader.Item != null).OrderBy(static _ => Dice.Value)];
        foreach (var item in _items) item.Item!.SetEnable(false);                 // hidden until a hunt uses the item
        int i = 0;
        foreach (var giver in _givers.All.Take(_items.Count))
        {
            var hunt = new TreasureHuntActivityManager(giver);
            _hunts.Add(hunt);
            VisibilitySet += hunt.SetActivityVisibility;
            if (!_isVisible) hunt.SetActivityVisibility(false);
            activities.AddActivity($"{nameof(TreasureHuntActivityManager)}_{i++}", hunt);
        }
        _areFirstHuntsPlaced = true;
    }

    // ---- Called by the hunts ----

    public TreasureHuntSpawnData GetAvailableSpawnData()
    {
        for (int attempt = 1; ; attempt++)
        {
            var next = _availableSpawnDatas!.GetNext()!;
            bool isFree = !_hunts.Exists(hunt => hunt.SpawnData == next);
            bool isVisible = _areFirstHuntsPlaced && ScreenVisibility.IsVisible(next.TrotlingSpawnPosition);
            bool isSuitable = isFree && (!isVisible || attempt > MaxAttemptsOffScreen);
            if (isSuitable || attempt > MaxAttempts) return next;
        }
    }

    public TreasureHuntItemSpawnData GetItemSpawnData(TreasureHuntSpawnData data) =>
        Dice.Pick(data.TreasureHuntItemSpawnDatas);

    public TreasureHuntDataLoader? GetAvailableItem()
    {
        var requested = LoadRequestedItems();
        var unfinished = LoadUnfinishedItem();
        var unused = _items.Where(item => !_hunts.Exists(hunt => hunt.LostItem == item));
        var next = unused.MinBy(item => (item.ItemID != unfinished, requested.IndexOf(item.ItemID)));
        if (next is null) return null;
        _items.Remove(next);
        _items.Add(next);
        return next;
    }

    public void SaveRequest(TreasureHuntDataLoader item)
    {
        ArgumentNullException.ThrowIfNull(item);
        var requested = LoadRequestedItems().Where(id => id != item.ItemID).Append(item.ItemID);
        SaveManager.Instance.Save(RequestedItemsKey, string.Join(',', requested));
        SaveManager.Instance.Save(_unfinishedItemKey, item.ItemID == LoadUnfinishedItem() ? "" : item.ItemID);
    }

    public void SaveReturn() => SaveManager.Instance.Save(_unfinishedItemKey, "");

    private string? LoadUnfinishedItem() => SaveManager.Instance.Load(_unfinishedItemKey, "");

    private static List<string> LoadRequestedItems() =>
        [.. SaveManager.Instance.Load(RequestedItemsKey, "")?.Split(',', StringSplitOptions.RemoveEmptyEntries) ?? []];

    public void SetActivityVisibility(bool shown)
    {
        _isVisible = shown;
        Guard.Raise(VisibilitySet, shown);
    }
}
