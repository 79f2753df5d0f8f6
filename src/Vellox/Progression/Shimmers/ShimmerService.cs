using Kestry.Core;
using Kestry.Tagging;
using Kestry.Theatre;
using Kestry.UI;
using Kestry.Vellox.Locations;
using Kestry.Vellox.Tokens;

namespace Kestry.Vellox.Progression;

/// <summary>The tags by which <see cref="ShimmerService"/> finds its objects in a stage.</summary>
public sealed class ShimmerServiceAssetData : SettingsAsset
{
    [Authored] private Tag _shimmerContainerTag = Tag.None, _shimmerSplineSetManagerTag = Tag.None, _shimmerUITag = Tag.None;

    public Tag ShimmerContainerTag => _shimmerContainerTag;
    public Tag ShimmerSplineSetManagerTag => _shimmerSplineSetManagerTag;
    public Tag ShimmerUITag => _shimmerUITag;
}

/// <remarks>
/// Calls that show or hide shimmer take effect as soon as the stage and the <see cref="ShimmerServiceAssetData"/> have
/// been loaded.
/// </remarks>
public sealed class ShimmerService : IShimmerService, IDisposable
{
    /// <summary>
    /// Minimum distance between an object and a shimmer, as a multiple of half the shimmer's width. Not used for
    /// objects with a box collider.
    /// </summary>
    private const int MinShimmerDistance = 2;
    private const string ColliderMask = "Default";

    private readonly TaggedGameObjectLocator _locator = new();
    private readonly List<SceneObject> _shimmers = [];
    private readonly Handle<ShimmerServiceAssetData> _assetDataHandle;
    private readonly ELocationID _currentLocation;
    private ShimmerServiceAssetData? _assetData;
    private GroundShimmerManager? _groundShimmer;
    private IUIElement? _shimmerUI;
    private bool? _pendingGroundVisibility, _pendingBarVisibility;
    private bool _isStageLoaded;

    public ShimmerService(ELocationID currentLocation)
    {
        _currentLocation = currentLocation;
        _assetDataHandle = new AssetReference("1bf825f1d25e64d07bceddc205243d62").Load<ShimmerServiceAssetData>();
        _assetDataHandle.Completed += OnAssetDataLoaded;
    }

    public void Dispose()
    {
        _assetDataHandle.Completed -= OnAssetDataLoaded;
        _assetDataHandle.Release();
    }

    private void OnAssetDataLoaded(Handle<ShimmerServiceAssetData> handle)
    {
        if (handle.Error is { } error) Log.Exception(error);
        _assetData = handle.Result;
        InitializeIfReady();
    }

    public void OnStageLoaded()
    {
        _isStageLoaded = true;
        InitializeIfReady();
        PendingShimmer.GrantAll();
    }

    private void InitializeIfReady()
    {
        if (_assetData is not { } tags || !_isStageLoaded) return;
        if (_pendingGroundVisibility is { } ground) RevealGroundShimmer(ground);
        if (_pendingBarVisibility is { } bar) SetShimmerBarVisibility(bar);
        Find(tags.ShimmerSplineSetManagerTag)?.Get<ShimmerSplineSetManager>()?.InitializeSplines(_currentLocation);
    }

    private SceneObject? Find(Tag tag)
    {
        var stage = CoreServices.Get<ITheatreService>()?.ActiveStage as Theatre.Stage;
        return _locator.GetNearest(tag, Vector3.Zero, stage?.Object.Scene);
    }

    // ---- Visibility ----

    public GroundShimmerManager? GetGroundShimmerManager()
    {
        if (_groundShimmer == null && _assetData is { } tags)
            _groundShimmer = Find(tags.ShimmerContainerTag)?.Get<GroundShimmerManager>();
        return _groundShimmer;
    }

    public void RevealGroundShimmer(bool visible)
    {
        var ground = GetGroundShimmerManager();
        _pendingGroundVisibility = ground == null ? visible : null;
        ground?.SetFloorShimmerVisibility(visible);
    }

    public void SetShimmerBarVisibility(bool visible)
    {
        if (EngineObject.IsMissing(_shimmerUI) && _assetData is { } tags && CoreServices.Get<IUIService>() is not null)
            _shimmerUI = Find(tags.ShimmerUITag)?.Get<IUIElement>();
        _pendingBarVisibility = _shimmerUI is null ? visible : null;
        if (visible) _shimmerUI?.Show();
        else _shimmerUI?.Hide();
    }

    // ---- Leaving the stage ----

    public void OnStageExited()
    {
        ShimmerTags.Shimmer.GetElements(_shimmers);
        foreach (var shimmer in _shimmers)
        {
            shimmer.Get<Shimmer>()?.Arrive();
            if (shimmer.Get<TokenAutoCollector>() is { IsActiveAndEnabled: true } collector)
                collector.CollectInstantly();
        }
    }

    // ---- Clearing the ground ----

    public void HandleIntersectingShimmers(SceneObject objectToCheck) => HandleIntersectingShimmers([objectToCheck]);

    public void HandleIntersectingShimmers(List<SceneObject> objectsToCheck)
    {
        ArgumentNullException.ThrowIfNull(objectsToCheck);
        ShimmerTags.Shimmer.GetElements(_shimmers);
        foreach (var shimmer in _shimmers)
            if (objectsToCheck.Exists(target => Overlaps(target, shimmer))) Objects.Destroy(shimmer);
    }

    /// <summary>True if the shimmer is where the target stands, or too close to it.</summary>
    internal static bool Overlaps(SceneObject target, SceneObject shimmer)
    {
        if (target.Get<Collider>() is not { IsActiveAndEnabled: true } targetCollider) return false;
        if (shimmer.Get<Collider>() is not { } shimmerCollider) return false;
        var bounds = targetCollider.Bounds;
        var halfExtents = targetCollider is BoxCollider box
            ? box.Size / 2
            : bounds.Extents + shimmerCollider.Bounds.Extents * MinShimmerDistance;
        var rotation = target.Transform.Rotation;
        var overlapping = Physics.OverlapBox(bounds.Center, halfExtents, rotation, Layers.Mask(ColliderMask));
        return overlapping.Contains(shimmerCollider);
    }
}
