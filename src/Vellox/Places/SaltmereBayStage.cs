using Kestry.Tagging;
using Kestry.Vellox.Locations;

namespace Kestry.Vellox.SaltmereBay;

public sealed class SaltmereBayTags(string value) : Tag(value)
{
    public static readonly SaltmereBayTags BeachAccessSpawnPoint = new("BeachAccessSpawnPoint");
    public static readonly SaltmereBayTags CrystalLumenhallPalaceSpawnPoint = new("CrystalLumenhallPalaceSpawnPoint");
    public static readonly SaltmereBayTags FlightShowSpawnPoint = new("FlightShowSpawnPoint");
    public static readonly SaltmereBayTags GardenAccessSpawnPoint = new("GardenAccessSpawnPoint");
    public static readonly SaltmereBayTags SaltmereBayGazeboSpawnPoint = new("SaltmereBayGazeboSpawnPoint");
    public static readonly SaltmereBayTags TownCenterSpawnPoint = new("TownCenterSpawnPoint");
    public static readonly SaltmereBayTags TrotlingsSpawner = new("TrotlingsSpawner");
    public static readonly SaltmereBayTags NimbrelHeightsAccessSpawnPoint = new("NimbrelHeightsAccessSpawnPoint");
}

/// <summary>The town.</summary>
public sealed class SaltmereBayStage : OutdoorStage
{
    public override ELocationID Location => ELocationID.SaltmereBay;

    protected override IReadOnlyList<string> LayoutKeys { get; } =
    [
        "1075be2a302f2433b9788fbdd40f98c4", "47b0ba52d8b5a4b089895e421f6d514b", "cc47ba960c818432ba6c88fb75b49ce5", "51a6dbe2a748d4adfabe74c0ab2abf02",
        "d46ff633e505f4ad281a1f534e4ec63e", "4c8b8633d858e464c9683669fb642d26"
    ];
}
