using Kestry.Tagging;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Progression;

public sealed class ShimmerTags(string value) : Tag(value)
{
    /// <summary>Under which everything hangs that lies along the ways of a place.</summary>
    public static readonly ShimmerTags GroundShimmerContainer = new("GroundShimmerContainer");
    public static readonly ShimmerTags ShimmerSplineSetManager = new("ShimmerSplineSetManager");
    /// <summary>Each shimmer that there is.</summary>
    public static readonly ShimmerTags Shimmer = new("Shimmer");
    /// <summary>Drops rings of shimmer.</summary>
    public static readonly ShimmerTags ShimmerCircle = new("ShimmerCircle");
    /// <summary>The bar that shimmer flies to.</summary>
    public static readonly ShimmerTags ShimmerUI = new("ShimmerUI");
    public static readonly Tag TokenLooter = StageTags.TokenLooter;
}
