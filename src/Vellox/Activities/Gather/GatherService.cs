using Kestry.Configurations;
using Kestry.Core;
using Kestry.Tagging;
using Kestry.Vellox.Locations;

namespace Kestry.Vellox.Activities.Gather;

/// <summary>Manages the gather missions of a stage.</summary>
/// <remarks>In each of them, an NPC asks the player for many items of one kind.</remarks>
public interface IGatherService : IActivityService
{
    /// <summary>
    /// Raised when the shared assets and the configuration have been loaded, and again after each change of the
    /// configuration.
    /// </summary>
    event Action? AssetsLoaded;
    bool AreAllAssetsLoaded { get; }
    SceneObject? Container { get; }
    /// <summary>Reward for gathering few, many or all items before the time is up.</summary>
    int ShimmerTier1 { get; }
    int ShimmerTier2 { get; }
    int ShimmerTier3 { get; }
    /// <summary>Reward for a mission without a time limit.</summary>
    int ShimmerEarned { get; }
    /// <summary>The reward appears as a ring of shimmers.</summary>
    /// <remarks>Its radius is picked at random from this range, in metres.</remarks>
    float RewardMinRadius { get; }
    float RewardMaxRadius { get; }
    GatherAssetHelper AssetHelper { get; }
    /// <summary>
    /// Returns up to <paramref name="maxIndices"/> indices of a list, in random order and without repetitions.
    /// </summary>
    List<int> GetRandomListIndices(int maxIndices, int listCount);
}

/// <summary>Creates the gather missions of a stage when everything has been loaded.</summary>
/// <remarks>The quest givers and the items that they ask for are chosen at random on each visit to the stage.</remarks>
public sealed class GatherService : IGatherService
{
    /// <summary>Content folder with the <see cref="GatherData"/> of each stage.</summary>
    /// <remarks>The file has the name of the location.</remarks>
    private const string DataFolder = "Quests/Gathering/";

    private readonly record struct Quest(GatherSpawnData Spot, GatherThemeData Theme, GatherItemDataLoader ItemLoader);

    private readonly GatherConfiguration _configuration;
    private readonly TaggedGameObjectLocator _gameObjectLocator = new();
    private readonly Handle<GatherData>? _gatherDataHandle;
    private readonly QuestGivers _givers = new();
    private readonly List<Quest> _quests = [];
    private GatherData? _gatherData;
    private bool _isConfigurationUpdated, _areActivitiesCreated;

    public GatherService(GatherConfiguration configuration, string location)
    {
        ArgumentNullException.ThrowIfNull(configuration);
        if (string.IsNullOrEmpty(location)) throw new ArgumentNullException(nameof(location));
        AssetHelper = new();
        AssetHelper.AssetsLoaded += PickQuests;
        AssetHelper.AssetsLoaded += CheckAssetsLoaded;
        _configuration = configuration;
        _configuration.Updated += OnConfigurationUpdated;
        _configuration.Load();
        _gatherDataHandle = Content.Load<GatherData>(DataFolder + LocationInfo.GetCanonicalName(location));
        _gatherDataHandle.Completed += OnGatherDataLoaded;
    }

    public event Action? AssetsLoaded;

    public static bool HasMissionsAt(string location) =>
        Content.Has(DataFolder + LocationInfo.GetCanonicalName(location));

    public static GatherService CreateService(string location) =>
        new(DynamicConfiguration.Create<GatherConfiguration>(), location);

    public GatherAssetHelper AssetHelper { get; }
    public bool AreAllAssetsLoaded => _isConfigurationUpdated && AssetHelper.IsDoneLoading;
    public SceneObject? Container =>
        field != null ? field : field = _gameObjectLocator.GetNearest(GatherTags.GatherContainer, Vector3.Zero);
    public int ShimmerEarned => _configuration.ShimmerEarned;
    public int ShimmerTier1 => _configuration.ShimmerTier1;
    public int ShimmerTier2 => _configuration.ShimmerTier2;
    public int ShimmerTier3 => _configuration.ShimmerTier3;
    public float RewardMinRadius => 1.5f;
    public float RewardMaxRadius => 2.5f;

    public void Dispose()
    {
        _configuration.Updated -= OnConfigurationUpdated;
        _givers.Dispose();
        _gatherDataHandle?.Release();
        AssetHelper.Dispose();
        foreach (var quest in _quests) quest.ItemLoader.Cleanup();
        Objects.Destroy(_configuration);
    }

    // ---- Loading ----

    private void OnConfigurationUpdated(DynamicConfiguration configuration)
    {
        _isConfigurationUpdated = true;
        CheckAssetsLoaded();
        TryCreateActivities();
    }

    private void CheckAssetsLoaded()
    {
        if (AreAllAssetsLoaded) Guard.Raise(AssetsLoaded);
    }

    private void OnGatherDataLoaded(Handle<GatherData> handle)
    {
        _gatherData = handle.Result;
        if (_gatherData is null)
            Log.Error("Failed to load the gather data.");
        else if (_gatherData.GatherSpawnDatas is null)
            Log.Error("GatherData was loaded, but had a null GatherSpawnData.");
        PickQuests();
    }

    /// <summary>Chooses the NPCs that ask for items, and the kind of item that each NPC wants.</summary>
    /// <remarks>If possible, each of them wants a different kind.</remarks>
    private void PickQuests()
    {
        if (_quests.Count > 0 || !AssetHelper.IsDoneLoading || _gatherData?.GatherSpawnDatas is not { } spots) return;
        foreach (int index in GetRandomListIndices(_gatherData.NumberOfQuestGivers, spots.Count))
        {
            var themes = spots[index].Themes.Select(FindTheme).OfType<GatherThemeData>().ToList();
            if (themes.Count == 0)
            {
                Log.Warning($"There were no Themes in the GatherSpawnData index {index}.");
                continue;
            }
            var unused = themes.FindAll(theme => !_quests.Exists(quest => quest.Theme == theme));
            var theme = Dice.Pick(unused.Count > 0 ? unused : themes);
            _quests.Add(new(spots[index], theme, new(theme)));
        }
        foreach (var quest in _quests) quest.ItemLoader.AssetsLoaded += TryCreateActivities;
        if (AssetHelper.TrotlingPrefabReference is { } template)
            _givers.Load(template, _quests.Count, Container?.Transform, TryCreateActivities);
    }

    private GatherThemeData? FindTheme(string key)
    {
        if (AssetHelper.GetItem(key) is { ItemPrefab.KeyIsValid: true } theme) return theme;
        Log.Error($"Gather theme \"{key}\" is missing or has no item prefab, skipped");
        return null;
    }

    private void TryCreateActivities()
    {
        if (_areActivitiesCreated || !AreAllAssetsLoaded || !_givers.AreLoaded) return;
        if (!_quests.TrueForAll(static quest => quest.ItemLoader.IsLoaded)) return;
        if (CoreServices.Get<IActivitiesService>() is not { } activities) return;
        _areActivitiesCreated = true;
        int i = 0;
        foreach (var (quest, giver) in _quests.Where(static quest => quest.ItemLoader.Item != null).Zip(_givers.All))
        {
            if (quest.Theme.IsTimed) AssetHelper.TryCreatePlayerTimerMarker();
            var mission = new GatherActivityManager(quest.ItemLoader, giver, quest.Spot, quest.Theme);
            activities.AddActivity($"{nameof(GatherActivityManager)}_{i++}", mission);
        }
    }

    public List<int> GetRandomListIndices(int maxIndices, int listCount)
    {
        var (remaining, picked) = (Enumerable.Range(0, listCount).ToList(), new List<int>());
        while (picked.Count < maxIndices && remaining.Count > 0)
        {
            int index = Dice.Range(0, remaining.Count);
            picked.Add(remaining[index]);
            remaining.RemoveAt(index);
        }
        return picked;
    }
}
