using Kestry.Benchmarking;
using Kestry.Core;

namespace Kestry.Vellox.Cameras;

/// <summary>Adds post-processing to a camera, on devices that are fast enough.</summary>
public sealed class PostProcessLayout : Component
{
    private const string BenchmarkID = "VertexCount.300VertexMesh";

    [Authored] private LayerMask _postProcessLayerMask = LayerMask.All;
    [Authored] private AssetReference? _postProcessProfileReference = null;

    private Handle<PostProfile>? _profileHandle;

    protected override void OnWake()
    {
        if (_postProcessProfileReference is null || !IsFastEnough) return;
        _profileHandle = _postProcessProfileReference.Load<PostProfile>().WhenLoaded(ApplyProfile);
    }

    protected override void OnDestroyed()
    {
        if (_profileHandle is not null) _postProcessProfileReference?.ReleaseAsset();
    }

    private static bool IsFastEnough
    {
        get
        {
            var benchmark = CoreServices.Get<IBenchmarkingService>()?.Get<VertexCountBenchmarkAsset>(BenchmarkID);
            return benchmark?.PerformanceLevel >= PerformanceLevel.Medium;
        }
    }

    private void ApplyProfile(PostProfile profile)
    {
        if (IsMissing(this) || Get<PostVolume>() is not null) return;
        Object.Add<PostVolume>().Profile = profile;
        var layer = Object.Add<PostLayer>();
        (layer.VolumeLayers, layer.Trigger) = (_postProcessLayerMask, Transform);
    }
}
