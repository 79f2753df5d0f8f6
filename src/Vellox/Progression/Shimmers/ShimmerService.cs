using Kestry.Core;
using Kestry.Tagging;
using Kestry.Theatre;
using Kestry.UI;
using Kestry.Vellox.Locations;
using Kestry.Vellox.Tokens;

namespace Kestry.Vellox.Progression;

/// <summary>By which tags the shimmer service finds its things in a place.</summary>
public sealed class ShimmerServiceAssetData : SettingsAsset
{
    [Authored] private Tag _shimmerContainerTag = Tag.None, _shimmerSplineSetManagerTag = Tag.None, _shimmerUITag = Tag.None;

    public Tag ShimmerContainerTag => _shimmerContainerTag;
    public Tag ShimmerSplineSetManagerTag => _shimmerSplineSetManagerTag;
    public Tag ShimmerUITag => _shimmerUITag;
}

/// <remarks>It knows its tags only after a moment, and the place stands only after some more. What is asked of it before, it does then.</remarks>
public sealed class ShimmerService : IShimmerService, IDisposable
{
    /// <summary>Around what stands on the ground, in sizes of a shimmer's half.</summary>
    private const int ShimmerColliderCountOffset = 2;
    private const string ColliderMask = "Default";

    private readonly TaggedGameObjectLocator _locator = new();
    private readonly List<SceneObject> _shimmers = [];
    private readonly Handle<ShimmerServiceAssetData> _assetDataHandle;
    private readonly ELocationID _currentLocation;
    private ShimmerServiceAssetData? _assetData;
    private GroundShimmerManager? _groundShimmer;
    private IUIElement? _shimmerUI;
    private bool? _isGroundWanted, _isBarWanted;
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
        Begin();
    }

    public void OnStageLoaded()
    {
        _isStageLoaded = true;
        Begin();
        PendingShimmer.GrantAll();
    }

    private void Begin()
    {
        if (_assetData is not { } tags || !_isStageLoaded) return;
        if (_isGroundWanted is { } ground) RevealGroundShimmer(ground);
        if (_isBarWanted is { } bar) SetShimmerBarVisibility(bar);
        Find(tags.ShimmerSplineSetManagerTag)?.Get<ShimmerSplineSetManager>()?.InitializeSplines(_currentLocation);
    }

    private SceneObject? Find(Tag tag) => _locator.GetNearest(tag, Vector3.Zero, (CoreServices.Get<ITheatreService>()?.ActiveStage as Theatre.Stage)?.Object.Scene);

    // ---- What is seen ----

    public GroundShimmerManager? GetGroundShimmerManager()
    {
        if (_groundShimmer == null && _assetData is { } tags) _groundShimmer = Find(tags.ShimmerContainerTag)?.Get<GroundShimmerManager>();
        return _groundShimmer;
    }

    public void RevealGroundShimmer(bool visible)
    {
        var ground = GetGroundShimmerManager();
        _isGroundWanted = ground == null ? visible : null;
        ground?.SetFloorShimmerVisibility(visible);
    }

    public void SetShimmerBarVisibility(bool visible)
    {
        if (EngineObject.IsMissing(_shimmerUI) && _assetData is { } tags && CoreServices.Get<IUIService>() is not null) _shimmerUI = Find(tags.ShimmerUITag)?.Get<IUIElement>();
        _isBarWanted = _shimmerUI is null ? visible : null;
        if (visible) _shimmerUI?.Show();
        else _shimmerUI?.Hide();
    }

    // ---- The child leaves ----

    public void OnStageExited()
    {
        ShimmerTags.Shimmer.GetElements(_shimmers);
        foreach (var there in _shimmers)
        {
            there.Get<Shimmer>()?.Arrive();
            if (there.Get<TokenAutoCollector>() is { IsActiveAndEnabled: true } collector) collector.CollectInstantly();
        }
    }

    // ---- Something needs the ground ----

    public void HandleIntersectingShimmers(SceneObject objectToCheck) => HandleIntersectingShimmers([objectToCheck]);

    public void HandleIntersectingShimmers(List<SceneObject> objectsToCheck)
    {
        ArgumentNullException.ThrowIfNull(objectsToCheck);
        ShimmerTags.Shimmer.GetElements(_shimmers);
        foreach (var there in _shimmers)
            if (objectsToCheck.Exists(thing => Overlaps(thing, there))) Objects.Destroy(there);
    }

    /// <summary>It lies where the thing stands, or just beside it.</summary>
    internal static bool Overlaps(SceneObject thing, SceneObject shimmer)
    {
        if (thing.Get<Collider>() is not { IsActiveAndEnabled: true } standing || shimmer.Get<Collider>() is not { } lying) return false;
        var halfExtents = standing is BoxCollider box ? box.Size / 2 : standing.Bounds.Extents + lying.Bounds.Extents * ShimmerColliderCountOffset;
        return Physics.OverlapBox(standing.Bounds.Center, halfExtents, thing.Transform.Rotation, Layers.Mask(ColliderMask)).Contains(lying);
    }
}
