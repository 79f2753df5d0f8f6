using Kestry.Audio;
using Kestry.Characters;
using Kestry.Core;
using Kestry.Flow;
using Kestry.Inventory;
using Kestry.Rewards;
using Kestry.Saving;
using Kestry.Sprites;
using Kestry.UI;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Activities.TreasureHunt;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Props;

namespace Kestry.Vellox.Tests;

/// <summary>Played in the town: the friend gathers what lies there, and gifts are opened.</summary>
[Trait("Length", "Medium")]
public sealed class ShimmerTests : IDisposable
{
    private readonly Play play = new();
    private readonly List<SceneObject> found = [];

    public ShimmerTests() => Begin();

    public void Dispose() => play.Dispose();

    private void Begin()
    {
        play.StartIn("SaltmereBay");
        if (Friend is null) play.Tap("Tansy");
        play.StepUntil(() => Friend is not null);
        play.StepFor(1.5f);
    }

    private static ICharacter? Friend => CoreServices.Get<ICharactersService>()?.ActiveCharacter;
    private static IPointCounter Counter => CoreServices.Get<IRewardsService>()!.GetCounter(Shimmer.CounterID)!;
    private static ShimmerMeter Bar => Assert.IsType<ShimmerMeter>(CoreServices.Get<IUIService>()!.Get(ShimmerMeter.ElementID));
    private static float Filled => Objects.FindFirst<ShimmerBarFilling>()!.VisualShimmerRatio;
    private static GiftAnimationComponent? Gift => Objects.FindFirst<GiftAnimationComponent>();

    /// <summary>What the child has of the room.</summary>
    private static string[] Owned() =>
        [.. ((string[])["Furniture", "Decoration", "Texture"]).SelectMany(static id => CoreServices.Get<IInventoryService>()!.GetCollection(id)).Select(static item => $"{item.ID} {item.Quantity}").Order()];

    private List<SceneObject> Lying()
    {
        ShimmerTags.Shimmer.GetElements(found, static shimmer => shimmer.ActiveInHierarchy && !shimmer.Need<Shimmer>().IsCollecting);
        return found;
    }

    private SceneObject? Nearest() => Lying().MinBy(static shimmer => Vector3.Distance(Friend!.SceneObject!.Transform.Position, shimmer.Transform.Position));

    /// <summary>The friend goes to the nearest one, whoever stands before it and would take a finger.</summary>
    /// <returns>How many have gone into the bar: another one may lie on the way.</returns>
    private int FetchOne()
    {
        int had = Counter.Value;
        var there = Objects.FindActive<Shimmer>();
        var nearest = Nearest()!;
        var legs = Friend!.GetCachedComponent<ICharacterNavigator>()!;
        play.StepUntil(() =>
        {
            if (legs.Agent is { HasPath: false }) legs.SetDestination(nearest.Transform.Position, false);
            return Counter.Value != had;
        });
        legs.Stop();
        return there.Count(static shimmer => !shimmer.IsActiveAndEnabled);
    }

    private void OpenGift()
    {
        play.StepUntil(() => Gift is not null);
        play.StepUntil(() => Objects.Find("GodRays") is not null);
        play.Step(3);
        for (int i = 0; i < 3; i++)
        {
            play.Hand.Tap(Display.Main.RenderingSize * new Vector2(0.1f + 0.4f * i, 0.95f - 0.4f * i));         // wherever
            play.StepFor(0.3f);
        }
    }

    [Fact]
    public void The_friend_walks_a_trail_and_the_twentieth_shimmer_brings_a_gift()
    {
        play.StepUntil(() => Lying().Count > 10);           // not all 18 where things stand in the way
        play.StepFor(1.3f);
        Counter.Value = 0;
        Assert.Equal(FetchOne(), Counter.Value);
        play.StepFor(0.4f);
        Assert.InRange(Filled, 0.08f, 0.3f);
        CoreServices.Get<IRewardsService>()!.Reset();
        Assert.Equal(0, Filled);

        var before = Owned();
        Counter.Value = 19;
        FetchOne();
        Assert.InRange(Counter.Value, 0, 1);
        Assert.Equal((20, 1), (Counter.Threshold, Filled));
        OpenGift();
        play.StepUntil(() => Gift is null && !Bar.IsHidden, seconds: 12);
        play.StepFor(0.5f);
        Assert.InRange(Filled, 0, 0.2f);
        Assert.NotNull(Objects.Find("MapButton"));
        var after = Owned();
        Assert.NotEqual(before, after);

        // Somebody pulls the plug.
        play.Crash();
        Begin();
        Assert.Equal(after, Owned());
        play.StepFor(3);
        Assert.Null(Gift);
    }

    /// <summary>Until a quest is over nothing else lies there, and no gift comes: who has no time for it travels on.</summary>
    [Fact]
    public void A_finger_leads_from_a_quest_that_is_left_to_twenty_shimmers_and_their_gift()
    {
        var before = Owned();
        var giver = Objects.FindFirst<TreasureHuntNpcSpotHandler>()!.NPCSpot!.Transform;
        play.Lead(() => giver.Position, until: IsAsked);
        while (Gift is null)
        {
            play.Lead(() => Nearest()?.Transform.Position, until: () => Gift is not null || IsAsked() || Lying().Count == 0);
            play.StepFor(2);                                // the last ones are still on their way into the bar
            if (Gift is null) play.Travel(Game.Place!.Name == "SaltmereBay" ? "Beach" : "SaltmereBay");
        }
        OpenGift();
        play.StepUntil(() => Gift is null && !Bar.IsHidden, seconds: 12);
        play.StepFor(1);
        Assert.NotEqual(before, Owned());
        play.OpenMap();

        static bool IsAsked() => CoreServices.Get<IActivitiesService>()!.IsMissionActive;
    }

    [Fact]
    public void A_gift_that_nobody_taps_shakes_and_opens_by_itself()
    {
        Counter.Value = 20;
        play.StepUntil(() => Gift is not null);
        play.StepUntil(() => Objects.Find("giftRevealParent") is not null, seconds: 12);
        play.StepUntil(() => Gift is null && !Bar.IsHidden, seconds: 12);
    }

    [Fact]
    public void A_tap_on_a_gift_that_is_still_coming_counts_as_soon_as_it_is_there()
    {
        Counter.Value = 20;
        play.StepUntil(() => Gift is not null);
        play.StepFor(0.5f);
        play.Hand.Tap(Display.Main.RenderingSize / 2);
        play.StepUntil(() => Objects.Find("GodRays") is not null);
        play.Step(3);
        for (int i = 0; i < 2; i++) play.Hand.Tap(Display.Main.RenderingSize / 2);
        play.StepUntil(() => Objects.Find("giftRevealParent") is not null, seconds: 3);
    }

    /// <summary>Without them there would be no way on.</summary>
    [Fact]
    public void The_controls_come_back_though_somebody_wants_to_leave_meanwhile()
    {
        Counter.Value = 20;
        OpenGift();
        play.StepUntil(() => Objects.Find("giftRevealParent") is not null);
        play.Hand.PressKey(Key.Escape);
        play.AwaitScreen("QuitPrompt");
        play.StepUntil(() => Objects.FindFirst<ShimmerPayoffController>() is null, seconds: 12);
        play.Hand.PressKey(Key.Escape);
        play.AwaitScreen("SaltmereBay_Stage");
        play.StepFor(2);
        play.OpenMap();
    }

    [Fact]
    public void Two_gifts_at_once_come_one_after_the_other_and_each_flies_to_where_it_is_found()
    {
        Counter.Value = 40;
        Assert.Equal(("CL_EditMode_Icon", "VO_GIFT_ROOM"), OpenAndFollow());
        Assert.Equal(("FlightShow_Icon", "VO_GIFT_SHOW"), OpenAndFollow());
        play.StepUntil(() => Gift is null && !Bar.IsHidden, seconds: 12);

        (string Picture, string Line) OpenAndFollow()
        {
            OpenGift();
            play.StepUntil(() => Objects.Find("giftRevealParent") is not null);
            play.StepUntil(static () => AudioManager.Instance.NarratorAudioSource is { IsPlaying: true });
            var line = AudioManager.Instance.NarratorAudioSource!.Clip!.Name;
            play.StepUntil(() => Objects.Find("giftRevealParent") is null);
            return (Objects.FindFirst<GiftCollectionCharacterUI>()!.Object.InChildren<KestrySprite>()!.CurrentSprite, line);
        }
    }

    [Fact]
    public void What_is_earned_on_the_way_out_is_shown_in_the_next_place()
    {
        play.StepFor(3);
        int lying = Lying().Count;
        Counter.Value = 19;
        var circle = Objects.FindFirst<ShimmerCircle>()!;
        (circle.Count, circle.Position, circle.Radius, circle.IsAutoCollectEnabled) = (3, Friend!.SceneObject!.Transform.Position + new Vector3(3, 0, 3), 1, true);
        circle.Spawn(null);
        play.StepUntil(() => Lying().Count == lying + 3);
        play.StepFor(1.3f);                                 // they lie there, and would be fetched soon
        Stages.Journey.Begin(Locations.LocationFlowActions.GetFlowAction(Locations.ELocationID.Beach), null);
        while (Game.Place?.Name != "Beach" || Scene.ByName("LoadingSea") is not null)
        {
            Assert.Null(Gift);
            play.Step();
        }
        OpenGift();
    }

    [Fact]
    public void A_stored_promise_that_nobody_can_have_made_holds_up_no_place()
    {
        SaveManager.Instance.Save("PosterActivityOwedShimmers", 100_000);
        play.Travel("Beach");
        Assert.InRange(CoreServices.Get<IRewardsService>()!.EarnedRewardsToItems.Count, 1, 20);
        OpenGift();
    }

    [Fact]
    public void The_map_ends_a_gift_and_nothing_lies_over_it()
    {
        var before = Owned();
        Counter.Value = 20;
        play.StepUntil(() => Gift is not null);
        FlowManager.Instance.TriggerAction("GO_TO_WORLD_MAP");
        play.AwaitScreen("WorldMap");
        play.StepFor(1);
        Assert.Null(Objects.FindFirst<ShimmerPayoffController>());
        Assert.NotEqual(before, Owned());
        Counter.Value = 20;                                 // somebody earns the next one there
        play.StepFor(1);
        Assert.Null(Objects.FindFirst<ShimmerPayoffController>());
        play.Tap("Back");
        OpenGift();
    }

    [Fact]
    public void A_gift_that_the_map_has_forestalled_comes_after_it()
    {
        FlowManager.Instance.TriggerAction("GO_TO_WORLD_MAP");
        Counter.Value = 20;
        play.AwaitScreen("WorldMap");
        play.StepFor(1);
        play.Tap("Back");
        OpenGift();
        play.StepUntil(() => Gift is null && !Bar.IsHidden, seconds: 12);
    }

    [Fact]
    public void What_the_child_holds_is_put_down_before_a_gift_comes()
    {
        var ball = Objects.Find("SquareBall")!.Transform.Child(0).Object.Need<DraggableProp>();
        var place = ball.Transform.Position;
        play.Hand.Press(Camera.Main!.WorldToScreen(place).XY());
        play.Hand.Move(Camera.Main!.WorldToScreen(place + new Vector3(-0.5f, 1, 0.5f)).XY());
        play.StepFor(0.5f);
        Assert.True(ball.IsHeld);
        Counter.Value = 20;
        play.StepUntil(() => Gift is not null);
        Assert.False(ball.IsHeld);
        play.StepFor(2);
        Assert.InRange(ball.Transform.Position.Y, 0, 0.5f);
    }

    /// <summary>Whatever stands about in the place.</summary>
    [Theory, InlineData("SaltmereBay"), InlineData("Beach"), InlineData("Garden"), InlineData("NimbrelHeights")]
    public void Each_trail_can_be_walked(string place)
    {
        if (place != "SaltmereBay") play.Travel(place);
        foreach (var trail in Objects.FindActive<ShimmerSplineSet>()) trail.Spawn(null);
        play.StepFor(1);
        var (walker, way) = (Friend!.SceneObject!.Need<Navigator>(), new NavigationPath());
        var lost = Lying().Select(static shimmer => shimmer.Transform.Position).Where(at => !walker.ComputePath(at, way) || (way.Corners[^1] - at).WithY(0).Length() > 0.6f);
        Assert.Empty(lost);
        Assert.InRange(Lying().Count, 40, 72);              // where a quest or a trail begins, none lies
    }

    /// <summary>A lesson or a scene keeps it in the ground, and the friend may sit where no way leads.</summary>
    [Fact]
    public void What_comes_while_the_ground_hides_shimmer_lies_on_its_line_once_it_is_shown()
    {
        var set = Objects.FindActive<ShimmerSplineSet>()[0];
        var drawn = ShimmerSplineSet.GetPointPositions(set.Splines);
        var shimmer = CoreServices.Get<IShimmerService>()!;
        shimmer.RevealGroundShimmer(false);
        play.StepFor(1.5f);
        foreach (var old in Lying().ToArray()) Objects.Destroy(old);
        Friend!.SceneObject!.Need<Navigator>().Warp(new(0, 8, 0));
        set.Spawn(set.Transform.Parent);
        play.StepFor(0.5f);
        Assert.All(Lying(), static there => Assert.True(there.Transform.Position.Y < -2));
        shimmer.RevealGroundShimmer(true);
        play.StepFor(1.5f);
        Assert.NotEmpty(Lying());
        Assert.All(Lying(), there => Assert.Contains(drawn, spot => Vector3.Distance(spot, there.Transform.Position) < 0.3f));
    }

    [Fact]
    public void Some_props_hold_shimmer_once()
    {
        play.Travel("Garden");
        play.StepFor(1);
        int lying = Lying().Count;
        TouchAll();
        int more = Lying().Count - lying;
        Assert.True(more > 0 && more % 3 == 0, $"{more} have come");
        play.StepUntil(() => Lying().Count == lying);                               // nobody has to fetch them
        TouchAll();
        Assert.Equal(lying, Lying().Count);

        void TouchAll()
        {
            foreach (var prop in Objects.FindActive<TouchableProp>()) prop.OnTouchBegan(default);
            play.StepFor(1);
        }
    }
}
