using Kestry.Configurations;
using Kestry.Core;
using Kestry.Tagging;
using Kestry.Vellox.Locations;

namespace Kestry.Vellox.Activities.Gather;

/// <summary>What is to be gathered at a place.</summary>
public interface IGatherService : IActivityService
{
    /// <summary>What all who want something share is there, and how it is tuned; also when that is tuned anew.</summary>
    event Action? AssetsLoaded;
    bool AreAllAssetsLoaded { get; }
    SceneObject? Container { get; }
    /// <summary>For whoever gathered against the clock few, many, or all.</summary>
    int ShimmerTier1 { get; }
    int ShimmerTier2 { get; }
    int ShimmerTier3 { get; }
    int ShimmerEarned { get; }
    float RewardMinRadius { get; }
    float RewardMaxRadius { get; }
    GatherAssetHelper AssetHelper { get; }
    /// <summary>Different ones by chance.</summary>
    List<int> GetRandomListIndices(int maxIndices, int listCount);
}

/// <summary>
/// Draws who wants what, and has them wait for the child once all of it is there. On the next visit they want something else.
/// </summary>
public sealed class GatherService : IGatherService
{
    /// <summary>What is wanted at each place lies here by the place's name.</summary>
    private const string Wishes = "Quests/Gathering/";

    private readonly record struct Wish(GatherSpawnData Spot, GatherThemeData Theme, GatherItemDataLoader Things);

    private readonly GatherConfiguration _configuration;
    private readonly TaggedGameObjectLocator _gameObjectLocator = new();
    private readonly Handle<GatherData>? _gatherDataHandle;
    private readonly QuestGivers _givers = new();
    private readonly List<Wish> _wishes = [];
    private GatherData? _gatherData;
    private bool _isConfigurationUpdated, _areActivitiesCreated;

    public event Action? AssetsLoaded;

    /// <summary>Somebody wants something there.</summary>
    public static bool IsAt(string location) => Content.Has(Wishes + LocationInfo.GetCanonicalName(location));

    public static GatherService CreateService(string location) => new(DynamicConfiguration.Create<GatherConfiguration>(), location);

    public GatherService(GatherConfiguration configuration, string location)
    {
        ArgumentNullException.ThrowIfNull(configuration);
        if (string.IsNullOrEmpty(location)) throw new ArgumentNullException(nameof(location));
        AssetHelper = new();
        AssetHelper.AssetsLoaded += DrawWishes;
        AssetHelper.AssetsLoaded += CheckAssetsLoaded;
        _configuration = configuration;
        _configuration.Updated += OnConfigurationUpdated;
        _configuration.Load();
        _gatherDataHandle = Content.Load<GatherData>(Wishes + LocationInfo.GetCanonicalName(location));
        _gatherDataHandle.Completed += OnGatherDataLoaded;
    }

    public GatherAssetHelper AssetHelper { get; }
    public bool AreAllAssetsLoaded => _isConfigurationUpdated && AssetHelper.IsDoneLoading;
    public SceneObject? Container => field != null ? field : field = _gameObjectLocator.GetNearest(GatherTags.GatherContainer, Vector3.Zero);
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
        foreach (var wish in _wishes) wish.Things.Cleanup();
        Objects.Destroy(_configuration);
    }

    // ---- All comes in its own time ----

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
        if (_gatherData is null) Log.Error("Failed to load the gather data.");
        else if (_gatherData.GatherSpawnDatas is null) Log.Error("GatherData was loaded, but had a null GatherSpawnData.");
        DrawWishes();
    }

    /// <summary>Everybody wants something else, as long as there is a choice.</summary>
    private void DrawWishes()
    {
        if (_wishes.Count > 0 || !AssetHelper.IsDoneLoading || _gatherData?.GatherSpawnDatas is not { } spots) return;
        foreach (int index in GetRandomListIndices(_gatherData.NumberOfQuestGivers, spots.Count))
        {
            var themes = spots[index].Themes.Select(FindTheme).OfType<GatherThemeData>().ToList();
            if (themes.Count == 0)
            {
                Log.Warning($"There were no Themes in the GatherSpawnData index {index}.");
                continue;
            }
            var unused = themes.FindAll(theme => !_wishes.Exists(wish => wish.Theme == theme));
            var theme = Dice.Pick(unused.Count > 0 ? unused : themes);
            _wishes.Add(new(spots[index], theme, new(theme)));
        }
        foreach (var wish in _wishes) wish.Things.AssetsLoaded += TryCreateActivities;
        if (AssetHelper.TrotlingPrefabReference is { } template) _givers.Load(template, _wishes.Count, Container?.Transform, TryCreateActivities);
    }

    private GatherThemeData? FindTheme(string key)
    {
        if (AssetHelper.GetItem(key) is { ItemPrefab.KeyIsValid: true } theme) return theme;
        Log.Error($"nobody knows what to gather for \"{key}\"; it is left out");
        return null;
    }

    private void TryCreateActivities()
    {
        if (_areActivitiesCreated || !AreAllAssetsLoaded || !_givers.AreLoaded || !_wishes.TrueForAll(static wish => wish.Things.IsLoaded)) return;
        if (CoreServices.Get<IActivitiesService>() is not { } activities) return;
        _areActivitiesCreated = true;
        int i = 0;
        foreach (var (wish, giver) in _wishes.Where(static wish => wish.Things.Item != null).Zip(_givers.All))
        {
            if (wish.Theme.IsTimed) AssetHelper.TryCreatePlayerTimerMarker();
            activities.AddActivity($"{nameof(GatherActivityManager)}_{i++}", new GatherActivityManager(wish.Things, giver, wish.Spot, wish.Theme));
        }
    }

    public List<int> GetRandomListIndices(int maxIndices, int listCount)
    {
        var (left, drawn) = (Enumerable.Range(0, listCount).ToList(), new List<int>());
        while (drawn.Count < maxIndices && left.Count > 0)
        {
            int at = Dice.Range(0, left.Count);
            drawn.Add(left[at]);
            left.RemoveAt(at);
        }
        return drawn;
    }
}
