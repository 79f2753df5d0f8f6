using Kestry.Characters;
using Kestry.Core;
using Kestry.Vellox.Trotlings;

namespace Kestry.Vellox.Tests;

/// <summary>Those who are out for a walk in the town, and the child among them.</summary>
public sealed class WanderingNpcTests : IDisposable
{
    private readonly Play play = new();
    private readonly Navigator tansy;
    private readonly WanderingNpc[] people;

    public WanderingNpcTests()
    {
        play.StartIn("SaltmereBay");
        play.Tap("Tansy");
        play.StepUntil(() => CoreServices.Get<ICharactersService>()?.ActiveCharacter is not null);
        play.StepFor(1.5f);
        tansy = CoreServices.Get<ICharactersService>()!.ActiveCharacter!.GetCachedComponent<ICharacterNavigator>()!.Agent!;
        people = [.. Objects.FindActive<WanderingNpc>()];
    }

    public void Dispose() => play.Dispose();

    [Fact]
    public void People_walk_about_and_pause_in_between()
    {
        var starts = people.Select(static one => one.Transform.Position).ToArray();
        var farthest = new float[people.Length];
        int walking = 0, standing = 0;
        for (int i = 0; i < 120; i++)
        {
            play.StepFor(0.5f);
            for (int k = 0; k < people.Length; k++)
            {
                farthest[k] = Math.Max(farthest[k], Vector3.Distance(starts[k], people[k].Transform.Position));
                if (people[k].Get<Navigator>()!.Velocity == Vector3.Zero) standing++;
                else walking++;
            }
        }
        Assert.All(farthest, static distance => Assert.InRange(distance, 1.5f, 12));
        Assert.InRange(walking / (float)(walking + standing), 0.15f, 0.7f);
    }

    [Fact]
    public void Nobody_stands_with_the_head_in_somebody_or_in_a_wall()
    {
        const float Long = 4;                               // seconds: whoever makes room for another may brush past
        var since = new Dictionary<WanderingNpc, float>();
        for (int i = 0; i < 3000; i++)
        {
            play.Step(1, 0.1f);
            foreach (var one in people)
            {
                var legs = one.Get<Navigator>()!;
                bool isCramped = !legs.HasPath && !legs.HasSpaceAt(one.Transform.Position, one.Transform.Position + one.Transform.Forward);
                since[one] = isCramped ? since.GetValueOrDefault(one) + 0.1f : 0;
                Assert.InRange(since[one], 0, Long);
            }
        }
    }

    [Fact]
    public void Who_stands_in_the_childs_way_steps_aside()
    {
        foreach (var other in people[1..]) other.Object.SetActive(false);
        var inTheWay = new Vector3(0.5f, 0, -0.5f);
        people[0].Get<Navigator>()!.Warp(inTheWay);
        float hindered = Cross(out float nearest);
        people[0].Object.SetActive(false);
        Assert.InRange(hindered, 0, Cross(out _) + 0.6f);
        Assert.InRange(nearest, 0.5f, 9);

        // Seconds from one side of the square to the other.
        float Cross(out float nearest)
        {
            tansy.Warp(new(-2.5f, 0, -2));
            play.Step();
            tansy.Destination = new(3, 0, 0.6f);
            (float seconds, nearest) = (0, 9);
            while (tansy.HasPath && seconds < 8)
            {
                play.Step();
                seconds += Clock.Delta;
                nearest = Math.Min(nearest, Vector3.Distance(tansy.Transform.Position, people[0].Transform.Position));
            }
            return seconds;
        }
    }

    [Fact]
    public void Two_who_chat_where_the_child_wants_to_go_let_her_through()
    {
        var wanted = new Vector3(4.4f, 0, 3.2f);
        people[0].Get<Navigator>()!.Warp(wanted);
        people[1].Get<Navigator>()!.Warp(new(4.2f, 0, 2.1f));
        tansy.Warp(new(2, 0, 2));
        for (int tries = 0; Vector3.Distance(tansy.Transform.Position, wanted) > 0.3f; tries++)
        {
            Assert.InRange(tries, 0, 10);
            tansy.Destination = wanted;
            play.StepFor(1);
        }
    }

    [Fact]
    public void Nobody_stays_between_the_friend_and_the_eye()
    {
        foreach (var other in people[1..]) other.Object.SetActive(false);
        tansy.Warp(new(-1, 0, -2.6f));
        play.Step();
        people[0].Get<Navigator>()!.Warp(new(-1.2f, 0, -4));
        play.StepFor(7);
        var apart = people[0].Transform.Position - tansy.Transform.Position;
        Assert.True(Math.Abs(apart.X) > 0.9f || apart.Z > 0, $"stands {apart} from her");
    }

    [Fact]
    public void Nobody_stands_near_somebody_who_has_something_to_say_or_on_a_trail()
    {
        play.StepFor(15, 0.1f);                             // whoever was there has left
        int near = 0, looks = 0;
        for (int i = 0; i < 60; i++)
        {
            play.StepFor(1, 0.1f);
            foreach (var one in people)
            {
                looks++;
                if (NpcExclusionZone.At(one.Transform.Position) is not null) near++;
            }
        }
        Assert.InRange(near, 0, looks / 50);
    }

    [Fact]
    public void Whoever_is_on_the_way_turns_back_when_somebody_begins_to_speak_there()
    {
        foreach (var other in people[1..]) other.Object.SetActive(false);
        tansy.Warp(new(-10, 0, 0));
        play.Step();
        var (walker, speaker) = (people[0].Get<Navigator>()!, Objects.New("Speaker"));
        walker.Warp(new(-3, 0, -3));
        play.Step();
        walker.Destination = new(3, 0, -3);
        play.StepFor(0.5f);
        speaker.Transform.Position = new(0.5f, 0, -3);
        speaker.Add<NpcExclusionZone>().Radius = 1.5f;
        float nearest = 10;
        for (int i = 0; i < 60; i++)
        {
            play.StepFor(0.1f);
            nearest = Math.Min(nearest, Vector3.Distance(walker.Transform.Position, speaker.Transform.Position));
        }
        Assert.InRange(nearest, 1.4f, 3);
    }

    [Fact]
    public void Crates_stay_where_they_are_when_people_walk_around_them()
    {
        foreach (var other in people[1..]) other.Object.SetActive(false);
        Transform crate = Objects.Find("SquareCrate2")!.Transform.Child(0), above = Objects.Find("SquareCrate1")!.Transform.Child(0);
        above.Position = crate.Position + new Vector3(0.08f, 0.73f, 0.08f);       // askew, as children pile
        play.StepFor(1.5f);
        Vector3 place = crate.Position, placeAbove = above.Position;
        Walk(tansy);
        tansy.Warp(new(3, 0, -3));
        Walk(people[0].Get<Navigator>()!);

        void Walk(Navigator somebody)
        {
            Vector3 ahead = new(0.3f, 0, -1.5f);
            somebody.Warp(place + ahead);
            play.Step();
            for (int i = 0; i < 4; i++)
            {
                ahead = -ahead;
                somebody.Destination = place + ahead;
                play.StepUntil(() => !somebody.HasPath);
            }
            Assert.InRange(Vector3.Distance(crate.Position, place), 0, 0.01f);
            Assert.InRange(Vector3.Distance(above.Position, placeAbove), 0, 0.01f);
        }
    }

    /// <summary>Whom she comes very close to makes room for both heads.</summary>
    [Theory, InlineData(-1.1f, 0.2f), InlineData(-0.4f, 1)]
    public void Who_is_visited_waits_and_looks_at_the_child_but_not_for_ever(float x, float steps)
    {
        var somebody = people[0];
        somebody.Get<Navigator>()!.Warp(new(0.5f, 0, -0.5f));
        tansy.Warp(new(-2.5f, 0, -2));
        play.Step();
        tansy.Destination = new(x, 0, -0.9f);
        play.StepFor(4);
        var towards = tansy.Transform.Position - somebody.Transform.Position;
        Assert.InRange(Vector3.Distance(somebody.Transform.Position, new(0.5f, 0, -0.5f)), 0, steps);
        Assert.InRange(towards.Length(), 1.35f, 2.3f);
        Assert.InRange(Maths.Angle(somebody.Transform.Forward, towards), 0, 15);
        play.StepUntil(() => Vector3.Distance(somebody.Transform.Position, tansy.Transform.Position) > 2.5f, seconds: 180, delta: 0.05f);     // one chat may lead to the next
    }

    [Theory, InlineData(5), InlineData(14)]                 // the view comes nearer
    public void A_town_that_lives_leaves_no_garbage(float seconds)
    {
        play.StepFor(seconds);
        Assert.InRange(Play.AllocatedBytes(() => play.Step(2)), 0, 0);
    }
}
