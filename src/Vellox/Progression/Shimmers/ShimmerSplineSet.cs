using Kestry.Core;
using Kestry.Splines;
using Kestry.Splines.Extensions;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Locations;
using Kestry.Vellox.Telemetry;
using Kestry.Vellox.Tokens;

namespace Kestry.Vellox.Progression;

/// <summary>So many shimmers along a line.</summary>
[Known]
public sealed class ShimmerSpline
{
    [Authored] private SplineBehaviour? _spline = null;
    [Authored] private int _tokenCount = 0;

    public SplineBehaviour? Spline => _spline;
    public int TokenCount => _tokenCount;

    /// <summary>At even steps; the very end is not among them.</summary>
    public List<SplinePoint> CreatePoints() => _spline != null && _spline.Rasterize(_tokenCount) is { } points ? [.. points] : [];
}

/// <summary>One way in which shimmer can lie about in a place.</summary>
public sealed class ShimmerSplineSet : TokenFormationBehaviour
{
    private const string ShimmerTag = "Shimmer";
    private const float StepTurn = 25;                      // degrees
    private static readonly Vector3 s_hover = new(0, 0.2f, 0);

    private static readonly List<SceneObject> s_hotspots = [];

    [Authored] private List<ShimmerSpline?> _splines = [];

    public List<ShimmerSpline?> Splines => _splines;
    public ELocationID CurrentLocation { get; set; } = ELocationID.None;

    protected override void OnWake() => Count = GetTotalTokenCount(_splines);

    /// <summary>Each lies where it was drawn, wherever the friend is, and also while the ground hides them all.</summary>
    public override void Spawn(Transform? parent)
    {
        if (CoreServices.Get<ITokensService>() is not { } tokens) return;
        float turn = 0;                                     // all at once, they would be seen from the edge at once
        foreach (var position in GetPointPositions(_splines)) tokens.GetTokenAsync(ShimmerTag, position + s_hover, Maths.Rotation(turn += StepTurn, Vector3.UnitY), parent, OnShimmerReceived, skipPlaceOnNavMesh: true);
    }

    public static int GetTotalTokenCount(IList<ShimmerSpline?> splines)
    {
        ArgumentNullException.ThrowIfNull(splines);
        return splines.Sum(static spline => spline?.TokenCount ?? 0);
    }

    public static List<Vector3> GetPointPositions(IList<ShimmerSpline?> splines)
    {
        ArgumentNullException.ThrowIfNull(splines);
        return [.. splines.SelectMany(static spline => spline?.CreatePoints() ?? []).Select(static point => point.Position)];
    }

    /// <remarks>It comes after the spots of activities have been cleared, and may lie on one.</remarks>
    private void OnShimmerReceived(IToken shimmer)
    {
        ActivitiesTags.ActivityHotspot.GetElements(s_hotspots);
        if (shimmer.SceneObject is { } there && s_hotspots.Exists(hotspot => ShimmerService.Overlaps(hotspot, there))) Objects.Destroy(there);
        else shimmer.CollectionStarted += OnCollectionStarted;
    }

    private void OnCollectionStarted(IToken shimmer)
    {
        shimmer.CollectionStarted -= OnCollectionStarted;
        CoreServices.Get<TelemetryService>()?.IncrementStageShimmerFound(CurrentLocation);
    }
}

/// <summary>Draws one of the ways in which shimmer can lie about, for each visit.</summary>
public sealed class ShimmerSplineSetManager : Component
{
    [Authored] private List<ShimmerSplineSet> _configurations = [];
    private bool isInitialized;

    static ShimmerSplineSetManager() => Statics.Resetting += static () => DebugPathIndex = -1;

    /// <summary>Forces the next draw, once; -1 leaves it to chance.</summary>
    public static int DebugPathIndex { get; set; } = -1;

    /// <summary>What the ways are called, for those who want to choose one.</summary>
    public static List<string> GetDebugPaths(IEnumerable<ShimmerSplineSet> collections)
    {
        ArgumentNullException.ThrowIfNull(collections);
        return [.. collections.Select(static set => set.Name).Order(StringComparer.Ordinal)];
    }

    public void InitializeSplines(ELocationID currentLocation)
    {
        if (isInitialized) return;
        isInitialized = true;
        int forced = DebugPathIndex;
        DebugPathIndex = -1;
        if (_configurations.Count == 0) return;
        var drawn = forced >= 0 && forced < _configurations.Count ? _configurations[forced] : Dice.Pick(_configurations);
        drawn.CurrentLocation = currentLocation;
        drawn.Spawn(CoreServices.Get<IShimmerService>()?.GetGroundShimmerManager()?.Transform);
    }
}
