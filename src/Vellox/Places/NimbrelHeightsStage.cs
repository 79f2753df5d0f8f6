using Kestry.Tagging;
using Kestry.Vellox.Locations;

namespace Kestry.Vellox.NimbrelHeights;

public sealed class NimbrelHeightsTags(string value) : Tag(value)
{
    public static readonly NimbrelHeightsTags NimbrelHeightsCenterSpawnPoint = new("NimbrelHeightsCenterSpawnPoint");
    public static readonly NimbrelHeightsTags NimbrelHeightsTownAccessSpawnPoint = new("NimbrelHeightsTownAccessSpawnPoint");
}

public sealed class NimbrelHeightsStage : OutdoorStage
{
    public override ELocationID Location => ELocationID.NimbrelHeights;

    protected override IReadOnlyList<string> LayoutKeys { get; } =
    [
        "6d64f2578a62649049676c0f7d5ad4b5", "28991c3e31bd94bceb67d5b98fa0be6a", "1d5f1cef6d3ea4432b6f0df5d1ad2a2b", "008d085337b0240ff9856b31d24e605e"
    ];
}
