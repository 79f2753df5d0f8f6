using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Locations;

/// <summary>One of the places outdoors. Each visit finds it with another of its layouts.</summary>
public abstract class OutdoorStage : AdventureStage
{
    protected abstract IReadOnlyList<string> LayoutKeys { get; }

    protected override List<IStageLayer>? CreateStageLayers()
    {
        var layers = base.CreateStageLayers();
        layers?.Add(new StageLayer(new AssetReference(Dice.Pick(LayoutKeys))));
        return layers;
    }
}
