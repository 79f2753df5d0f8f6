using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Locations;

/// <summary>One of the places outdoors. Each visit finds it with another of its layouts, if it has any.</summary>
public abstract class OutdoorStage : AdventureStage
{
    protected abstract IReadOnlyList<string> LayoutKeys { get; }

    protected override List<IStageLayer>? CreateStageLayers()
    {
        var layers = base.CreateStageLayers();
        if (LayoutKeys.Count > 0) layers?.Add(new StageLayer(new AssetReference(Dice.Pick(LayoutKeys))));
        return layers;
    }
}
