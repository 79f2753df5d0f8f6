using Kestry.Tagging;
using Kestry.Vellox.Locations;

namespace Kestry.Vellox.Beach;

public sealed class BeachTags(string value) : Tag(value)
{
    public static readonly BeachTags BeachCenterSpawnPoint = new("BeachCenterSpawnPoint");
    public static readonly BeachTags BeachTownAccessSpawnPoint = new("BeachTownAccessSpawnPoint");
}

public sealed class BeachStage : OutdoorStage
{
    public override ELocationID Location => ELocationID.Beach;

    protected override IReadOnlyList<string> LayoutKeys { get; } =
    [
        "144f415eccfc34374b3ca723644b7d7a", "335bb5ce7ac5e45e0bc94715deaa1d94", "8564880344a0c4280bd866b5d29364dd", "19c8aecfce24b40f8aafe8de3c9ecba2",
        "a41932ef79ff14e28a909efe7461e112"
    ];
}
