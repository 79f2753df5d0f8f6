using Kestry.Characters;
using Kestry.Core;

namespace Kestry.Vellox.Tests;

/// <summary>The first thing that a child does.</summary>
public sealed class WalkingTests : IDisposable
{
    private readonly Play play = new();
    private readonly SceneObject tansy;

    public WalkingTests()
    {
        play.StartIn("SaltmereBay");
        play.Tap("Tansy");
        play.StepUntil(() => CoreServices.Get<ICharactersService>()?.ActiveCharacter is not null);
        play.StepFor(1.5f);
        tansy = CoreServices.Get<ICharactersService>()!.ActiveCharacter!.SceneObject!;
    }

    public void Dispose() => play.Dispose();

    private Vector3 Place => tansy.Transform.Position;
    private static Vector2 OnScreen(Vector3 point) => Camera.Main!.WorldToScreen(point).XY();

    [Fact]
    public void A_tap_on_the_ground_sends_her_there()
    {
        var goal = Place + new Vector3(3, 0, -1);
        play.Hand.Tap(OnScreen(goal));
        play.StepFor(0.3f);
        Assert.True(Vector3.Distance(Place, goal) < 3.1f);
        play.StepFor(3);
        Assert.InRange(Vector3.Distance(Place, goal), 0, 0.3f);
    }
}
