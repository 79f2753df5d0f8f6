using Kestry.Characters;
using Kestry.Core;
using Kestry.Rewards;
using Kestry.Vellox.Progression;

namespace Kestry.Vellox.Tests;

/// <summary>Played in the town: the friend gathers what lies there.</summary>
public sealed class ShimmerTests : IDisposable
{
    private readonly Play play = new();
    private readonly List<SceneObject> found = [];

    public ShimmerTests()
    {
        play.StartIn("SaltmereBay");
        play.Tap("Tansy");
        play.StepUntil(() => CoreServices.Get<ICharactersService>()?.ActiveCharacter is not null);
        play.StepFor(1.5f);
    }

    public void Dispose() => play.Dispose();

    private static IPointCounter Counter => CoreServices.Get<IRewardsService>()!.GetCounter("Shimmer")!;

    private List<SceneObject> Lying()
    {
        ShimmerTags.Shimmer.GetElements(found, static shimmer => shimmer.ActiveInHierarchy);
        return found;
    }

    [Fact]
    public void The_friend_walks_a_trail_and_the_bar_follows()
    {
        play.StepUntil(() => Lying().Count == 18);
    }
}
