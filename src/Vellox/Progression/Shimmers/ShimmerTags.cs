using Kestry.Tagging;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Progression;

public sealed class ShimmerTags(string value) : Tag(value)
{
    /// <summary>The parent of all shimmers along the paths of a stage.</summary>
    public static readonly ShimmerTags GroundShimmerContainer = new("GroundShimmerContainer");
    public static readonly ShimmerTags ShimmerSplineSetManager = new("ShimmerSplineSetManager");
    public static readonly ShimmerTags Shimmer = new("Shimmer");
    /// <summary>The object that spawns rings of shimmers.</summary>
    public static readonly ShimmerTags ShimmerCircle = new("ShimmerCircle");
    /// <summary>The progress bar into which collected shimmers fly.</summary>
    public static readonly ShimmerTags ShimmerUI = new("ShimmerUI");
    public static readonly Tag TokenLooter = StageTags.TokenLooter;
}
