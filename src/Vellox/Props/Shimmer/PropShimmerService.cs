using Kestry.Configurations;
using Kestry.Proxies;
using Kestry.Tagging;
using Kestry.Theatre;
using Kestry.Vellox.Progression;

namespace Kestry.Vellox.Props.Shimmer;

/// <summary>
/// Chooses which props of a stage contain shimmer, and releases the shimmer when the player first interacts with such a
/// prop.
/// </summary>
public interface IPropShimmerService
{
    Theatre.Stage? Stage { get; set; }
    void OnStageLoaded();
    void SpawnShimmerFromTap(SceneObject propInstance, float shimmerSpawnRadius);
    void SpawnShimmerFromCollision(SceneObject propInstance, float shimmerSpawnRadius);
    void SpawnShimmerFromDrag(SceneObject propInstance, float shimmerSpawnRadius);
}

/// <remarks>
/// Tags mark the props that may contain shimmer. On each visit to the stage, only some of them do, chosen at random.
/// </remarks>
public sealed class PropShimmerService : IPropShimmerService, IDisposable
{
    private readonly PropShimmerConfiguration _configuration;
    private readonly TaggedComponentLocator _locator = new();
    /// <summary>The props that still contain shimmer, for each kind of interaction.</summary>
    /// <remarks>Their proxies exist even while the props are not loaded.</remarks>
    private readonly List<ObjectProxy> _tappableProxies = [], _collideableProxies = [], _draggableProxies = [];

    public PropShimmerService(PropShimmerConfiguration configuration)
    {
        ArgumentNullException.ThrowIfNull(configuration);
        _configuration = configuration;
        _configuration.Load();
    }

    public static PropShimmerService CreateService() => new(DynamicConfiguration.Create<PropShimmerConfiguration>());

    public Theatre.Stage? Stage { get; set; }

    public void Dispose()
    {
        foreach (var proxies in (List<ObjectProxy>[])[_tappableProxies, _collideableProxies, _draggableProxies])
            proxies.Clear();
        Objects.Destroy(_configuration);
    }

    // ---- Selection ----

    public void OnStageLoaded()
    {
        if (Stage is not { } stage) return;
        var compositions = stage.GetCompositionsWithTag(TheatreTags.Prop);
        var members = compositions.SelectMany(static composition => composition.ProxyGroup?.Members ?? []);
        List<ObjectProxy> all = [.. members];
        foreach (var proxy in all)
        {
            if (!HasShimmer(proxy)) continue;
            if (proxy.IsActive) SetupShimmerComponent(proxy);
            proxy.Activated += SetupShimmerComponent;
        }
        var tappable = Candidates(PropTags.TappablePropShimmer);
        RandomizePropShimmer(_tappableProxies, tappable, _configuration.ShimmerSpawnOddsByTap);
        var collideable = Candidates(PropTags.CollideablePropShimmer);
        RandomizePropShimmer(_collideableProxies, collideable, _configuration.ShimmerSpawnOddsByCollision);
        var draggable = Candidates(PropTags.DraggablePropShimmer);
        RandomizePropShimmer(_draggableProxies, draggable, _configuration.ShimmerSpawnOddsByDrag);

        List<ObjectProxy> Candidates(PropTags tag) => all.FindAll(proxy => IsIn(tag, proxy));

        static bool HasShimmer(ObjectProxy proxy) =>
            IsIn(PropTags.TappablePropShimmer, proxy)
            || IsIn(PropTags.CollideablePropShimmer, proxy)
            || IsIn(PropTags.DraggablePropShimmer, proxy);
    }

    private static bool IsIn(PropTags tag, ObjectProxy proxy) => proxy != null && tag.Contains(proxy.Object);

    /// <param name="spawnOdds">With a value of N, one in N props is chosen, rounded down.</param>
    private static void RandomizePropShimmer(
        List<ObjectProxy> filteredProxies, List<ObjectProxy> possibleProxies, int spawnOdds)
    {
        filteredProxies.Clear();
        for (int count = spawnOdds <= 0 ? 0 : possibleProxies.Count / spawnOdds; count > 0; count--)
        {
            var proxy = Dice.Pick(possibleProxies);
            possibleProxies.Remove(proxy);
            filteredProxies.Add(proxy);
        }
    }

    private static void SetupShimmerComponent(ObjectProxy proxy)
    {
        if (proxy.AssetInstance is not SceneObject instance) return;
        var component = instance.Get<PropShimmerComponent>() ?? instance.Add<PropShimmerComponent>();
        if (IsIn(PropTags.TappablePropShimmer, proxy)) component.SetupTappable();
        if (IsIn(PropTags.CollideablePropShimmer, proxy)) component.SetupCollideable();
        if (IsIn(PropTags.DraggablePropShimmer, proxy)) component.SetupDraggable();
    }

    // ---- Release ----

    public void SpawnShimmerFromTap(SceneObject propInstance, float shimmerSpawnRadius) =>
        SpawnShimmer(propInstance, _tappableProxies, _configuration.ShimmerEarnedByTap, shimmerSpawnRadius);
    public void SpawnShimmerFromCollision(SceneObject propInstance, float shimmerSpawnRadius) =>
        SpawnShimmer(propInstance, _collideableProxies, _configuration.ShimmerEarnedByCollision, shimmerSpawnRadius);
    public void SpawnShimmerFromDrag(SceneObject propInstance, float shimmerSpawnRadius) =>
        SpawnShimmer(propInstance, _draggableProxies, _configuration.ShimmerEarnedByDrag, shimmerSpawnRadius);

    /// <summary>Lets the shimmers in a prop jump out.</summary>
    /// <remarks>For each kind of interaction, a prop does this only once per visit.</remarks>
    private void SpawnShimmer(
        SceneObject propInstance, List<ObjectProxy> propList, int shimmerCount, float shimmerSpawnRadius)
    {
        if (propList.Find(proxy => ReferenceEquals(proxy.AssetInstance, propInstance)) is not { } proxy) return;
        if (_locator.GetNearest<ShimmerCircle>(ShimmerTags.ShimmerCircle, Vector3.Zero) is not { } circle) return;
        circle.Count = shimmerCount;
        circle.IsAutoCollectEnabled = true;
        circle.Position = propInstance.Transform.Position;
        circle.Radius = shimmerSpawnRadius;
        circle.Spawn(null);
        propList.Remove(proxy);
    }
}
