using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Locations;

/// <summary>
/// An outdoor stage. The name of its scene object is the ID of its location. If there are several layouts, each visit
/// picks one of them at random.
/// </summary>
public class OutdoorStage : AdventureStage
{
    [Authored] private AssetReference[] _layouts = [];

    public override ELocationID Location => field ??= Object.Name;
    /// <summary>GUIDs or paths of the layouts, which are scenes with additional objects.</summary>
    /// <remarks><c>Catalogue.json</c> maps each GUID to a scene.</remarks>
    protected virtual IReadOnlyList<string> LayoutKeys =>
        Array.ConvertAll(_layouts, static layout => layout.AssetGUID!);

    protected override List<IStageLayer>? CreateStageLayers()
    {
        var layers = base.CreateStageLayers();
        if (LayoutKeys.Count > 0) layers?.Add(new StageLayer(new AssetReference(Dice.Pick(LayoutKeys))));
        return layers;
    }
}
