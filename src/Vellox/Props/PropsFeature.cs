using Kestry.Core;
using Kestry.Serialization.MessagePack.AOT;
using Kestry.Vellox.Props.Shimmer;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Props;

public sealed class PropsFeature : Feature
{
    public override void AddFormatters() =>
        AotResolverGetFormatterHelper.Register<EditModePropData, EditModePropDataFormatter3289440464>();

    /// <summary>
    /// Adds the service for shimmers in props to outdoor stages only, because props elsewhere contain none.
    /// </summary>
    public override void AddServices(Theatre.Stage stage, ServiceCollection services)
    {
        if (stage is not AdventureStage) return;
        var shimmer = PropShimmerService.CreateService();
        shimmer.Stage = stage;
        services.Add<IPropShimmerService>(shimmer);
        stage.Loaded += () =>
        {
            // Wait for the end of the tutorial, because shimmer would distract the player.
            if (CoreServices.Get<IStageTutorial>() is { IsRunning: true } tutorial)
                tutorial.Ended += shimmer.OnStageLoaded;
            else
                shimmer.OnStageLoaded();
        };
    }

    // Never change the order of these values, because the save files of all players contain them in this order.
    internal sealed class EditModePropDataFormatter3289440464() : ProxyDataFormatter<EditModePropData>(
        new Member<int>("OrientationIndex", r => r.OrientationIndex, (r, v) => r.OrientationIndex = v),
        new Member<AssetReference?>("PaintTextureAssetReference", r => r.PaintTextureAssetReference, (r, v) => r.PaintTextureAssetReference = v));
}
