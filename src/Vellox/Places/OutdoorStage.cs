using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Locations;

/// <summary>One of the places outdoors: that whose name its object has. Each visit finds it with another of its layouts, if it has any.</summary>
public class OutdoorStage : AdventureStage
{
    [Authored] private AssetReference[] _layouts = [];

    public override ELocationID Location => field ??= Object.Name;
    protected virtual IReadOnlyList<string> LayoutKeys => Array.ConvertAll(_layouts, static layout => layout.AssetGUID!);

    protected override List<IStageLayer>? CreateStageLayers()
    {
        var layers = base.CreateStageLayers();
        if (LayoutKeys.Count > 0) layers?.Add(new StageLayer(new AssetReference(Dice.Pick(LayoutKeys))));
        return layers;
    }
}
