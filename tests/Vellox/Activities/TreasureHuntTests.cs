using Kestry.Characters;
using Kestry.Core;
using Kestry.Rewards;
using Kestry.Tagging;
using Kestry.TouchInput;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Activities.TreasureHunt;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Markers;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Telemetry;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Tests;

/// <summary>Hunts in the real town. The friend is put where the child would walk.</summary>
[Trait("Length", "Medium")]
public sealed class TreasureHuntTests : IDisposable
{
    private readonly Play play = new Play().ExpectErrors();

    public TreasureHuntTests()
    {
        play.StartIn("SaltmereBay");
        play.Tap("Tansy");
        play.StepUntil(() => Friend is not null);
        AwaitHunts();
    }

    public void Dispose()
    {
        play.Dispose();
        Assert.DoesNotContain(play.LogErrors, static error => !error.Contains("prop reward mesh"));     // what a gift holds has no models yet
    }

    private static ICharacter? Friend => CoreServices.Get<ICharactersService>()?.ActiveCharacter;
    private static IActivitiesService Activities => CoreServices.Get<IActivitiesService>()!;
    private static TreasureHuntNpcSpotHandler[] Givers => Objects.FindActive<TreasureHuntNpcSpotHandler>();

    private static int Earned => CoreServices.Get<TelemetryService>()!.GetIntValue("TOTAL_TOKENS_EARNED");

    private void AwaitHunts() => play.StepUntil(() => Activities.GetActivities("TreasureHuntActivityManager").Count == 2 && Givers.Length == 2, seconds: 15);

    private void GoTo(Vector3 place)
    {
        Friend!.GetCachedComponent<ICharacterNavigator>()!.SetPosition(place);
        play.Step(3);
    }

    private void GoTo(ActivityMissionNPCSpotHandler giver)
    {
        var there = giver.NPCSpot!.NpcReference!;
        GoTo(there.Position + there.Forward * 1.3f);
    }

    /// <summary>From the first word to the moment when the child may go and look.</summary>
    private TreasureItemController Ask(TreasureHuntNpcSpotHandler giver)
    {
        GoTo(giver);
        Assert.True(Activities.IsMissionActive);
        Assert.True(CharacterUtilities.IsControlsLocked);
        play.StepUntil(() => !CharacterUtilities.IsControlsLocked, seconds: 6);
        play.Step(2);
        return giver.AssociatedItem!;
    }

    private void Find(TreasureItemController item)
    {
        GoTo(item.Transform.Position + new Vector3(0.5f, 0, 0));
        play.StepUntil(() => item.Transform.IsChildOf(Friend!.SceneObject!.Transform), seconds: 1.5f);
    }

    private void BringBack(TreasureHuntNpcSpotHandler giver)
    {
        GoTo(giver);
        Assert.True(CharacterUtilities.IsControlsLocked);
        play.StepUntil(() => !Activities.IsMissionActive, seconds: 6);
    }

    [Fact]
    public void What_was_lost_is_found_and_brought_back_and_then_something_else_is_lost_elsewhere()
    {
        var giver = Givers[0];
        var (stood, other) = (giver.NPCSpot!.NpcReference!.Position, Givers[1]);
        var item = Ask(giver);
        Find(item);
        BringBack(giver);
        Assert.False(CharacterUtilities.IsControlsLocked);
        Assert.False(item.IsActiveAndEnabled);
        OpenGift();                                         // the ring of shimmer is worth a new player's first one

        play.StepFor(12, 0.1f);
        Assert.Single(Givers);                              // nobody vanishes before the child's eyes
        GoTo(FarFrom(stood));
        AwaitHunts();
        var next = Givers.Single(giver => giver != other);
        Assert.NotEqual(stood, next.NPCSpot!.NpcReference!.Position);
        Assert.False(item.IsActiveAndEnabled);
        Assert.Equal(3, new[] { item, other.AssociatedItem, next.AssociatedItem }.Distinct().Count());
        Find(Ask(next));
        BringBack(next);
    }

    /// <summary>Where one arrives from another place: nobody stands there, and no way leads on at once.</summary>
    private static Vector3 FarFrom(Vector3 place) =>
        (from tags in Objects.FindActive<GameObjectTags>() where tags.Name.EndsWith("AccessSpawnPoint") select tags.Transform.Position).MaxBy(spot => Vector3.Distance(spot, place));

    [Fact]
    public void A_finger_leads_to_all_that_was_lost_and_back()
    {
        play.Change("Brisa");                               // Tansy would rather follow prints
        var giver = Meet();
        Fetch(giver);
        Thank(giver);

        giver = Meet();
        play.OpenMap();
        play.Tap("Back");
        play.AwaitScreen("SaltmereBay_Stage");
        play.Change("Coralie");
        Fetch(giver);
        Thank(giver);

        Fetch(Meet());
        play.Travel("Beach");                               // and whoever waits for it waits in vain
        play.Travel("SaltmereBay");
        AwaitHunts();

        TreasureHuntNpcSpotHandler Meet()
        {
            play.Lead(static () => Givers is [var first, ..] ? first.NPCSpot!.Transform.Position : null, until: () => Activities.IsMissionActive);
            play.StepUntil(() => !CharacterUtilities.IsControlsLocked, seconds: 6);
            return Givers.Single(static giver => giver.AssociatedItem!.Goal is not null);
        }

        void Fetch(TreasureHuntNpcSpotHandler giver) =>
            play.Lead(() => giver.AssociatedItem!.Transform.Position, until: () => giver.AssociatedItem!.Transform.IsChildOf(Friend!.SceneObject!.Transform));

        void Thank(TreasureHuntNpcSpotHandler giver) => play.Lead(() => giver.NPCSpot!.Transform.Position, until: () => !Activities.IsMissionActive);
    }

    /// <summary>It opens by itself when nobody taps it.</summary>
    private void OpenGift()
    {
        play.StepUntil(() => IsGiftShown, seconds: 10);
        play.StepUntil(() => !IsGiftShown, seconds: 25);
    }

    private static bool IsGiftShown => Objects.FindFirst<GiftAnimationComponent>() is not null;

    [Theory, InlineData("the place"), InlineData("the game")]
    public void Who_leaves_before_the_thanks_are_said_is_paid_all_the_same(string what)
    {
        var giver = Givers[0];
        Find(Ask(giver));
        GoTo(giver);
        play.StepFor(1);
        Assert.True(Activities.IsMissionActive);
        int pay = CoreServices.Get<ITreasureHuntService>()!.ShimmerEarned, had = Earned;
        var counter = CoreServices.Get<IRewardsService>()!.GetCounter("Shimmer")!;
        counter.Value = counter.Threshold - pay;
        if (what == "the place")
        {
            Kestry.Flow.FlowManager.Instance.TriggerAction("GO_TO_WORLD_MAP");
            play.AwaitScreen("WorldMap");
            play.TapOnMap("Beach");
            play.StepUntil(() => Earned > had);
            Assert.Equal(pay - 1, Earned - had);            // the last one brings a gift, which must not cover the map
            play.Arrive("Beach");
            Assert.False(Activities.IsMissionActive || CharacterUtilities.IsControlsLocked);
        }
        else
        {
            play.Restart();
            play.Start();
        }
        Assert.Equal(pay, Earned - had);
    }

    /// <summary>Before the shimmer comes, while it leaps out, and while it lies there.</summary>
    [Theory, InlineData(0.1f), InlineData(1.2f), InlineData(3)]
    public void Killed_after_the_thanks_the_game_pays_at_the_next_start(float seconds)
    {
        int had = Earned;
        Find(Ask(Givers[0]));
        BringBack(Givers[0]);
        play.StepFor(seconds);
        play.Crash();
        play.StartIn("SaltmereBay");
        play.StepFor(1);
        Assert.Equal(CoreServices.Get<ITreasureHuntService>()!.ShimmerEarned, Earned - had);
        OpenGift();
        play.StepFor(5);                                    // what was in it flies to the map
        play.Travel("Beach");
        play.StepFor(1);
        Assert.Equal(CoreServices.Get<ITreasureHuntService>()!.ShimmerEarned, Earned - had);
    }

    /// <summary>Wherever the child comes from.</summary>
    [Theory, InlineData(0, -1.3f), InlineData(0.2f, 1.3f), InlineData(-1, 0.4f)]
    public void Whoever_speaks_is_seen_and_looked_at_and_so_is_the_friend(float x, float z)
    {
        var speaker = Givers[0].NPCSpot!.NpcReference!;
        GoTo(speaker.Position + new Vector3(x, 0, z));
        play.StepFor(3, 0.12f);                             // also on a slow machine
        var friend = Friend!.SceneObject!.Transform;
        var way = speaker.Position - friend.Position;
        Assert.InRange(Math.Abs(way.X), 1.4f, 2);           // nearer to each other, the muzzles touch
        Assert.InRange(way.Z, 0, 1);                        // the viewer looks along z
        Assert.True(Vector3.Dot(friend.Forward, Vector3.Normalize(way)) > 0.6f);
        Assert.True(friend.Forward.Z < -0.1f);
    }

    [Fact]
    public void Nobody_stands_in_what_somebody_has_lost()
    {
        var item = Givers[0].AssociatedItem!.Transform;
        GoTo(item.Position + new Vector3(0, 0, -2));
        Friend!.GetCachedComponent<ICharacterNavigator>()!.SetDestination(item.Position, overrideControlLock: false);
        play.StepFor(3, 0.05f);
        Assert.InRange(Vector3.Distance(Friend.SceneObject!.Transform.Position, item.Position), 0.65f, 1.5f);
    }

    [Fact]
    public void What_somebody_has_lost_answers_a_tap_until_it_is_looked_for_and_then_a_tap_leads_there()
    {
        var item = Givers[0].AssociatedItem!;
        Assert.Equal(item.Object, Touched());
        Ask(Givers[0]);
        Assert.NotEqual(item.Object, Touched());

        SceneObject? Touched()
        {
            GoTo(item.Transform.Position + new Vector3(-2, 0, 0));
            play.StepFor(2);                                // the camera follows
            return TouchManager.Instance.FindFirst(Play.PointOf(item.Object));
        }
    }

    [Fact]
    public void A_gift_that_is_earned_meanwhile_waits_for_the_end()
    {
        var item = Ask(Givers[0]);
        CoreServices.Get<IRewardsService>()!.GetCounter(Shimmer.CounterID)!.Value = 20;
        play.StepFor(3);
        Find(item);
        Assert.False(IsGiftShown);
        BringBack(Givers[0]);
        OpenGift();
    }

    [Fact]
    public void One_hunt_at_a_time_and_nobody_is_asked_twice()
    {
        var (giver, other) = (Givers[0], Givers[1]);
        var item = Ask(giver);
        Assert.False(other.NPCSpot!.Object.ActiveInHierarchy);
        GoTo(item.Transform.Position + new Vector3(4, 0, 0));
        GoTo(giver);
        play.Step(5);
        Assert.False(CharacterUtilities.IsControlsLocked);
        Find(item);
        BringBack(giver);
        Assert.True(other.NPCSpot.Object.ActiveInHierarchy);
    }

    [Fact]
    public void After_a_while_the_picture_of_the_thing_points_to_it_but_not_while_the_map_is_open()
    {
        var item = Ask(Givers[0]);
        play.StepFor(20, 0.1f);
        play.OpenMap();
        play.StepFor(20, 0.1f);
        play.Tap("Back");
        play.AwaitScreen("SaltmereBay_Stage");
        Assert.Null(PointerTo(item));
        play.StepFor(11, 0.1f);
        Assert.NotNull(PointerTo(item));
        Find(item);
        Assert.Null(PointerTo(item));

        static MarkerTarget? PointerTo(TreasureItemController item) =>
            Objects.FindActive<MarkerTarget>().FirstOrDefault(marker => marker.IsMarkersActive && Vector3.Distance(marker.Transform.Position, item.Transform.Position) < 0.1f);
    }

    [Fact]
    public void Who_stands_about_with_the_thing_or_runs_into_a_closed_gate_hears_where_to_go()
    {
        Find(Ask(Givers[0]));
        play.StepFor(3);
        var told = new List<double>();
        double begun = Clock.Time;
        VoiceoverManager.VoiceoverStarted += line =>
        {
            if (line is { IsPlaying: true, Resource.Name: "VO_TREASUREHUNT_HINT_RANDOM" }) told.Add(Clock.Time - begun);
        };
        play.StepFor(32, 0.05f);
        Assert.Equal(2, told.Count);                         // less and less often

        var gate = Objects.Find("WaysOut")!.Transform.Find("Garden")!.Position;
        GoTo(gate - new Vector3(0, 0, 3));
        Friend!.GetCachedComponent<ICharacterNavigator>()!.SetDestination(gate, overrideControlLock: false);
        play.StepFor(5);
        Assert.Equal(3, told.Count);
    }

    [Fact]
    public void Who_leaves_with_the_thing_on_the_back_finds_new_hunts_there_and_back_home()
    {
        Find(Ask(Givers[0]));
        play.Travel("Beach");
        AwaitHunts();
        Assert.False(Activities.IsMissionActive || CharacterUtilities.IsControlsLocked);
        Assert.Empty(Friend!.SceneObject!.AllInChildren<TreasureItemController>(inactive: true));
        play.Travel("SaltmereBay");
        AwaitHunts();
        Find(Ask(Givers[0]));
    }

    [Fact]
    public void Who_hears_that_a_hunt_begins_or_is_done_may_call_all_off()
    {
        var giver = Givers[0];
        int begun = 0, done = 0;
        foreach (var hunt in Activities.GetActivities("TreasureHuntActivityManager").Cast<TreasureHuntActivityManager>())
        {
            hunt.StartPointActivated += mission =>
            {
                if (begun++ == 0) mission.AbortActivity();
            };
            hunt.ActivityCompleted += () =>
            {
                if (done++ == 0) Activities.CancelMission();
            };
        }
        var item = Ask(giver);
        Assert.False(Activities.IsMissionActive);
        Assert.Null(item.Goal);                              // nobody looks for it
        GoTo(FarFrom(giver.NPCSpot!.NpcReference!.Position));
        Find(Ask(giver));
        BringBack(giver);
        OpenGift();
        Assert.Equal((2, 1), (begun, done));
    }
}
