using Kestry.Characters;
using Kestry.Core;
using Kestry.Vellox.Props;

namespace Kestry.Vellox.Tests;

/// <summary>Who walks about in the places that have narrow ways.</summary>
[Trait("Length", "Long")]
public sealed class PathTests
{
    [Theory]
    [InlineData("Garden", "Wrenna"), InlineData("Garden", "Garrow")]
    [InlineData("NimbrelHeights", "Wrenna"), InlineData("NimbrelHeights", "Garrow")]
    public void The_smallest_and_the_largest_friend_get_everywhere(string place, string name)
    {
        using var play = new Play();
        play.StartIn(place);
        play.Tap(name);
        play.StepUntil(static () => CoreServices.Get<ICharactersService>()?.ActiveCharacter is not null);
        var friend = CoreServices.Get<ICharactersService>()!.ActiveCharacter!.GetCachedComponent<ICharacterNavigator>()!;
        var spots = Objects.Find("Stroll")!.Transform;

        var missed = new List<string>();
        for (int i = 0; i < spots.ChildCount; i++)
        {
            var spot = spots.Child(i).Position;
            friend.SetDestination(spot, overrideControlLock: true);
            for (int frame = 0; frame < 1200 && !IsThere(); frame++)
            {
                if (friend.Agent is { HasPath: false }) friend.SetDestination(spot, overrideControlLock: true);              // somebody has asked for help
                play.Step(delta: 1 / 30f);
            }
            if (!IsThere()) missed.Add($"{friend.Agent!.Transform.Position} for {spot}");

            bool IsThere() => (friend.Agent!.Transform.Position - spot).WithY(0).Length() < 1.5f;     // somebody may stand there
        }
        Assert.Empty(missed);
    }

    [Theory, InlineData("Garden", "Garden"), InlineData("NimbrelHeights", "Heights")]
    public void A_friend_can_step_up_to_every_seat(string place, string room)
    {
        using var play = new Play();
        var ways = Objects.Copy(Resources.Load<SceneObject>($"Scenery/{place}/Ways")!).Transform;
        var walker = Objects.New("Walker").Add<Navigator>();
        walker.Transform.Position = ways.Find("SpawnPoints")!.Child(0).Position;
        play.Step();

        var (things, route, seats) = (Resources.Load<SceneObject>($"Scenery/{place}/Things")!.Transform, new NavigationPath(), 0);
        var lost = new List<string>();
        for (int i = 0; i < things.ChildCount; i++)
        {
            var (thing, name) = (things.Child(i), things.Child(i).Name.TrimEnd([.. "0123456789"]));
            var template = Resources.Load<SceneObject>($"Props/{room}/{name}") ?? Resources.Load<SceneObject>("Props/" + name);
            if (template?.Get<CharacterAnchorHotspotProp>() is null) continue;
            seats++;
            var before = thing.ToWorld(template.Transform.Find("Before")!.LocalPosition);
            if (!walker.ComputePath(before, route) || (route.Corners[^1] - before).WithY(0).Length() > 0.2f) lost.Add($"{thing.Name}: {before}");
        }
        Assert.NotEqual(0, seats);
        Assert.Empty(lost);
    }

    /// <summary>Each bridge is two metres wide, between ropes.</summary>
    [Theory, InlineData("Bridge1"), InlineData("Bridge2"), InlineData("Bridge3"), InlineData("Bridge4")]
    public void Two_friends_pass_each_other_on_a_bridge(string name)
    {
        using var play = new Play();
        play.Load("NimbrelHeightsScenery");
        var bridge = Objects.Find(name)!.Transform;
        Vector3[] ends = [bridge.ToWorld(new(0, 0, -4)), bridge.ToWorld(new(0, 0, 4))];
        var walkers = ends.Select(end =>
        {
            var walker = Objects.New("Walker").Add<Navigator>();
            walker.Transform.Position = end;
            return walker;
        }).ToArray();
        play.Step();
        (walkers[0].Destination, walkers[1].Destination) = (ends[1], ends[0]);
        play.StepUntil(() => Near(walkers[0], ends[1]) && Near(walkers[1], ends[0]), seconds: 12);

        static bool Near(Navigator walker, Vector3 goal) => (walker.Transform.Position - goal).WithY(0).Length() < 0.4f;
    }
}
