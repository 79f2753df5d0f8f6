using Kestry.Configurations;
using Kestry.Serialization.Json;

namespace Kestry.Vellox.Props.Shimmer;

/// <summary>Defines how many props contain shimmers, and how many shimmers.</summary>
/// <remarks>Until the configuration has been loaded, no prop contains any.</remarks>
public sealed class PropShimmerConfiguration : FilterableConfiguration
{
    public override string Key => "PropShimmer";

    public int ShimmerEarnedByTap { get; private set; }
    public int ShimmerEarnedByCollision { get; private set; }
    public int ShimmerEarnedByDrag { get; private set; }
    /// <summary>With a value of N, one in N props contains shimmer. 0 for none.</summary>
    public int ShimmerSpawnOddsByTap { get; private set; }
    public int ShimmerSpawnOddsByCollision { get; private set; }
    public int ShimmerSpawnOddsByDrag { get; private set; }

    protected override void LoadFromJsonFile(JsonFile document)
    {
        if (document is null) return;
        ShimmerEarnedByTap = Read(nameof(ShimmerEarnedByTap), 3);
        ShimmerEarnedByCollision = Read(nameof(ShimmerEarnedByCollision), 3);
        ShimmerEarnedByDrag = Read(nameof(ShimmerEarnedByDrag), 3);
        ShimmerSpawnOddsByTap = Read(nameof(ShimmerSpawnOddsByTap), 1);
        ShimmerSpawnOddsByCollision = Read(nameof(ShimmerSpawnOddsByCollision), 1);
        ShimmerSpawnOddsByDrag = Read(nameof(ShimmerSpawnOddsByDrag), 1);

        int Read(string key, int defaultValue) => document.Read(key, defaultValue);
    }
}
