using Kestry.Core;
using Kestry.Splines;
using Kestry.Splines.Extensions;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Locations;
using Kestry.Vellox.Telemetry;
using Kestry.Vellox.Tokens;

namespace Kestry.Vellox.Progression;

/// <summary>A line of shimmers on the ground. The shimmers are evenly spaced along a spline.</summary>
[Known]
public sealed class ShimmerSpline
{
    [Authored] private SplineBehaviour? _spline = null;
    [Authored] private int _tokenCount = 0;

    public SplineBehaviour? Spline => _spline;
    public int TokenCount => _tokenCount;

    /// <summary>Returns evenly spaced points. The end of the spline is not one of them.</summary>
    public List<SplinePoint> CreatePoints() =>
        _spline != null && _spline.Rasterize(_tokenCount) is { } points ? [.. points] : [];
}

/// <summary>One of the layouts for the shimmers on the ground of a stage.</summary>
public sealed class ShimmerSplineSet : TokenFormationBehaviour
{
    private const string ShimmerTag = "Shimmer";
    private const float AngleStep = 25;                      // degrees
    private static readonly Vector3 s_groundOffset = new(0, 0.2f, 0);

    private static readonly List<SceneObject> s_hotspots = [];

    [Authored] private List<ShimmerSpline?> _splines = [];

    public List<ShimmerSpline?> Splines => _splines;
    public ELocationID CurrentLocation { get; set; } = ELocationID.None;

    protected override void OnWake() => Count = GetTotalTokenCount(_splines);

    /// <summary>
    /// Creates each shimmer exactly on its spline, even if that is not on walkable ground: the splines may be hidden
    /// below the ground at this time.
    /// </summary>
    public override void Spawn(Transform? parent)
    {
        if (CoreServices.Get<ITokensService>() is not { } tokens) return;
        // Increased for each shimmer: with equal angles, all of them would be edge-on to the camera at the same time.
        float angle = 0;
        foreach (var position in GetPointPositions(_splines))
        {
            angle += AngleStep;
            var rotation = Maths.Rotation(angle, Vector3.UnitY);
            tokens.GetTokenAsync(
                ShimmerTag, position + s_groundOffset, rotation, parent, OnShimmerReceived, skipPlaceOnNavMesh: true);
        }
    }

    public static int GetTotalTokenCount(IList<ShimmerSpline?> splines)
    {
        ArgumentNullException.ThrowIfNull(splines);
        return splines.Sum(static spline => spline?.TokenCount ?? 0);
    }

    public static List<Vector3> GetPointPositions(IList<ShimmerSpline?> splines)
    {
        ArgumentNullException.ThrowIfNull(splines);
        var points = splines.SelectMany(static spline => spline?.CreatePoints() ?? []);
        return [.. points.Select(static point => point.Position)];
    }

    /// <remarks>
    /// Shimmers that are too close to an activity hotspot are removed when the stage has loaded. Shimmers that are
    /// created after that have to be checked here.
    /// </remarks>
    private void OnShimmerReceived(IToken shimmer)
    {
        ActivitiesTags.ActivityHotspot.GetElements(s_hotspots);
        var shimmerObject = shimmer.SceneObject;
        bool isInHotspot = shimmerObject is not null
            && s_hotspots.Exists(hotspot => ShimmerService.Overlaps(hotspot, shimmerObject));
        if (isInHotspot) Objects.Destroy(shimmerObject);
        else shimmer.CollectionStarted += OnCollectionStarted;
    }

    private void OnCollectionStarted(IToken shimmer)
    {
        shimmer.CollectionStarted -= OnCollectionStarted;
        CoreServices.Get<TelemetryService>()?.IncrementStageShimmerFound(CurrentLocation);
    }
}

/// <summary>Chooses one of the shimmer layouts at random for each visit.</summary>
public sealed class ShimmerSplineSetManager : Component
{
    [Authored] private List<ShimmerSplineSet> _configurations = [];
    private bool _isInitialized;

    static ShimmerSplineSetManager() => Statics.Resetting += static () => DebugPathIndex = -1;

    /// <summary>Index of the layout for the next stage, for testing.</summary>
    /// <remarks>Used only once; -1 chooses a layout at random.</remarks>
    public static int DebugPathIndex { get; set; } = -1;

    /// <summary>
    /// Returns the names of the layouts of shimmers on the ground, for the list in the developer tools.
    /// </summary>
    public static List<string> GetDebugPaths(IEnumerable<ShimmerSplineSet> collections)
    {
        ArgumentNullException.ThrowIfNull(collections);
        return [.. collections.Select(static set => set.Name).Order(StringComparer.Ordinal)];
    }

    public void InitializeSplines(ELocationID currentLocation)
    {
        if (_isInitialized) return;
        _isInitialized = true;
        int forced = DebugPathIndex;
        DebugPathIndex = -1;
        if (_configurations.Count == 0) return;
        bool isForced = forced >= 0 && forced < _configurations.Count;
        var layout = isForced ? _configurations[forced] : Dice.Pick(_configurations);
        layout.CurrentLocation = currentLocation;
        layout.Spawn(CoreServices.Get<IShimmerService>()?.GetGroundShimmerManager()?.Transform);
    }
}
