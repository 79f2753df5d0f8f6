using Kestry.Tagging;
using Kestry.Vellox.Locations;

namespace Kestry.Vellox.Garden;

public sealed class GardenTags(string value) : Tag(value)
{
    public static readonly GardenTags GardenCenterSpawnPoint = new("GardenCenterSpawnPoint");
    public static readonly GardenTags GardenTownAccessSpawnPoint = new("GardenTownAccessSpawnPoint");
    public static readonly GardenTags GardenFlowerDirt = new("GardenFlowerDirt");
}

public sealed class GardenStage : OutdoorStage
{
    public override ELocationID Location => ELocationID.Garden;

    protected override IReadOnlyList<string> LayoutKeys { get; } = ["e8030dcb16d754e89bd9383f1ef73b6a", "ba64a7f1011ea435093ef59519d6992c", "32418695d2a5b462ebdbeea3358625f6"];
}
