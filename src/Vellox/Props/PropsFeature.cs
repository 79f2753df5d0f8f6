using Kestry.Core;
using Kestry.Serialization.MessagePack.AOT;
using Kestry.Vellox.Props.Shimmer;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Props;

public sealed class PropsFeature : Feature
{
    public override void AddFormatters() => AotResolverGetFormatterHelper.Register<EditModePropData, EditModePropDataFormatter3289440464>();

    /// <summary>Props hold shimmer outdoors only.</summary>
    public override void AddServices(Theatre.Stage place, ServiceCollection services)
    {
        if (place is not AdventureStage) return;
        var shimmer = PropShimmerService.CreateService();
        shimmer.Stage = place;
        services.Add<IPropShimmerService>(shimmer);
        place.Loaded += () =>
        {
            if (CoreServices.Get<IStageTutorial>() is { IsRunning: true } guide) guide.Ended += shimmer.OnStageLoaded;     // nothing may distract from it
            else shimmer.OnStageLoaded();
        };
    }

    internal sealed class EditModePropDataFormatter3289440464() : ProxyDataFormatter<EditModePropData>(
        new Member<int>("OrientationIndex", r => r.OrientationIndex, (r, v) => r.OrientationIndex = v),
        new Member<AssetReference?>("PaintTextureAssetReference", r => r.PaintTextureAssetReference, (r, v) => r.PaintTextureAssetReference = v));
}
