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

/// <summary>Plays in the town: the player character collects shimmer, and the player opens gifts.</summary>
[Trait("Process", "4")]
public sealed class ShimmerTests : IDisposable
{
    private readonly Play _play = new();
    private readonly List<SceneObject> _shimmers = [];

    public ShimmerTests() => StartInTown();

    public void Dispose() => _play.Dispose();

    private void StartInTown()
    {
        _play.StartIn("SaltmereBay");
        if (ActiveCharacter is null) _play.Tap("Tansy");
        _play.StepUntil(() => ActiveCharacter is not null);
        _play.StepFor(1.5f);
    }

    private static ICharacter? ActiveCharacter => CoreServices.Get<ICharactersService>()?.ActiveCharacter;
    private static IPointCounter Counter => CoreServices.Get<IRewardsService>()!.GetCounter(Shimmer.CounterID)!;
    private static ShimmerMeter Bar =>
        Assert.IsType<ShimmerMeter>(CoreServices.Get<IUIService>()!.Get(ShimmerMeter.ElementID));
    private static float DisplayedRatio => Objects.FindFirst<ShimmerBarFilling>()!.VisualShimmerRatio;
    private static GiftAnimationComponent? Gift => Objects.FindFirst<GiftAnimationComponent>();

    /// <summary>Returns the items that the player owns for the room, with their quantities.</summary>
    private static string[] Owned()
    {
        string[] collections = ["Furniture", "Decoration", "Texture"];
        var items = collections.SelectMany(static id => CoreServices.Get<IInventoryService>()!.GetCollection(id));
        return [.. items.Select(static item => $"{item.ID} {item.Quantity}").Order()];
    }

    private List<SceneObject> FindShimmers()
    {
        ShimmerTags.Shimmer.GetElements(_shimmers, static shimmer =>
            shimmer.ActiveInHierarchy && !shimmer.Need<Shimmer>().IsCollecting);
        return _shimmers;
    }

    private SceneObject? NearestShimmer() => FindShimmers().MinBy(static shimmer =>
        Vector3.Distance(ActiveCharacter!.SceneObject!.Transform.Position, shimmer.Transform.Position));

    /// <summary>
    /// Sends the character to the nearest shimmer without a touch, which could hit another object in front of it.
    /// </summary>
    /// <returns>The number of collected shimmers. The character may collect several on its path.</returns>
    private int CollectNearest()
    {
        int had = Counter.Value;
        var shimmersBefore = Objects.FindActive<Shimmer>();
        var nearest = NearestShimmer()!;
        var navigator = ActiveCharacter!.GetCachedComponent<ICharacterNavigator>()!;
        _play.StepUntil(() =>
        {
            if (navigator.Agent is { HasPath: false }) navigator.SetDestination(nearest.Transform.Position, false);
            return Counter.Value != had;
        });
        navigator.Stop();
        return shimmersBefore.Count(static shimmer => !shimmer.IsActiveAndEnabled);
    }

    private void OpenGift()
    {
        _play.StepUntil(() => Gift is not null);
        _play.StepUntil(() => Objects.Find("GodRays") is not null);
        _play.Step(3);
        for (int i = 0; i < 3; i++)
        {
            // Anywhere on the screen.
            _play.Hand.Tap(Display.Main.RenderingSize * new Vector2(0.1f + 0.4f * i, 0.95f - 0.4f * i));
            _play.StepFor(0.3f);
        }
    }

    /// <summary>Young children tap the present again and again, because they want to open it.</summary>
    [Theory, InlineData("Present"), InlineData("Star")]
    public void Tapping_an_icon_of_the_bar_does_not_send_the_character_away(string icon)
    {
        var before = ActiveCharacter!.SceneObject!.Transform.Position;
        _play.Tap(Bar.Transform.FindBelow(icon)!.Object);
        _play.StepFor(2);
        Assert.True(Vector3.Distance(before, ActiveCharacter.SceneObject.Transform.Position) < 0.1f);
    }

    [Fact]
    public void Collecting_twenty_shimmers_earns_a_gift()
    {
        // There are 18 shimmers, or fewer if objects are in the way.
        _play.StepUntil(() => FindShimmers().Count > 10);
        _play.StepFor(1.3f);
        Counter.Value = 0;
        Assert.Equal(CollectNearest(), Counter.Value);
        _play.StepFor(0.4f);
        Assert.InRange(DisplayedRatio, 0.08f, 0.3f);
        CoreServices.Get<IRewardsService>()!.Reset();
        Assert.Equal(0, DisplayedRatio);

        var before = Owned();
        Counter.Value = 19;
        CollectNearest();
        Assert.InRange(Counter.Value, 0, 1);
        Assert.Equal((20, 1), (Counter.Threshold, DisplayedRatio));
        OpenGift();
        _play.StepUntil(() => Gift is null && !Bar.IsHidden, seconds: 12);
        _play.StepFor(0.5f);
        Assert.InRange(DisplayedRatio, 0, 0.2f);
        Assert.NotNull(Objects.Find("MapButton"));
        var after = Owned();
        Assert.NotEqual(before, after);

        // The items from the gift are saved immediately, so they are not lost if the game is killed.
        _play.Crash();
        StartInTown();
        Assert.Equal(after, Owned());
        _play.StepFor(3);
        Assert.Null(Gift);
    }

    /// <summary>
    /// During a mission, the stage has no shimmer on the ground, and gifts are not shown. The player ends the mission
    /// by travelling to another stage.
    /// </summary>
    [Fact]
    public void Player_can_abandon_a_quest_and_still_earn_a_gift()
    {
        var before = Owned();
        var giver = Objects.FindFirst<TreasureHuntNpcSpotHandler>()!.NPCSpot!.Transform;
        _play.LeadCharacter(() => giver.Position, until: IsInMission);
        while (Gift is null)
        {
            _play.LeadCharacter(
                () => NearestShimmer()?.Transform.Position,
                until: () => Gift is not null || IsInMission() || FindShimmers().Count == 0);
            _play.StepFor(2);                               // the last shimmers are still flying into the bar
            if (Gift is null) _play.Travel(Game.ActiveStage!.Name == "SaltmereBay" ? "Beach" : "SaltmereBay");
        }
        OpenGift();
        _play.StepUntil(() => Gift is null && !Bar.IsHidden, seconds: 12);
        _play.StepFor(1);
        Assert.NotEqual(before, Owned());
        _play.OpenMap();

        static bool IsInMission() => CoreServices.Get<IActivitiesService>()!.IsMissionActive;
    }

    [Fact]
    public void Gift_opens_by_itself_if_it_is_not_tapped()
    {
        Counter.Value = 20;
        _play.StepUntil(() => Gift is not null);
        _play.StepUntil(() => Objects.Find("giftRevealParent") is not null, seconds: 12);
        _play.StepUntil(() => Gift is null && !Bar.IsHidden, seconds: 12);
    }

    [Fact]
    public void Gift_accepts_taps_while_it_is_still_appearing()
    {
        Counter.Value = 20;
        _play.StepUntil(() => Gift is not null);
        _play.StepFor(0.5f);
        _play.Hand.Tap(Display.Main.RenderingSize / 2);
        _play.StepUntil(() => Objects.Find("GodRays") is not null);
        _play.Step(3);
        for (int i = 0; i < 2; i++) _play.Hand.Tap(Display.Main.RenderingSize / 2);
        _play.StepUntil(() => Objects.Find("giftRevealParent") is not null, seconds: 3);
    }

    [Fact]
    public void Taps_on_the_items_of_a_gift_do_not_open_the_next_one()
    {
        Counter.Value = 40;
        OpenGift();
        _play.StepUntil(() => Objects.Find("giftRevealParent") is not null);
        _play.StepFor(1);
        _play.Hand.Tap(Display.Main.RenderingSize / 2);
        _play.StepUntil(() => Objects.Find("giftRevealParent") is null);
        _play.StepUntil(() => Objects.Find("GodRays") is null);
        _play.StepUntil(() => Objects.Find("GodRays") is not null);
        _play.Step(3);
        for (int i = 0; i < 2; i++) _play.Hand.Tap(Display.Main.RenderingSize / 2);
        _play.StepFor(2);
        Assert.Null(Objects.Find("giftRevealParent"));
        _play.Hand.Tap(Display.Main.RenderingSize / 2);
        _play.StepUntil(() => Objects.Find("giftRevealParent") is not null, seconds: 3);
    }

    /// <summary>Without the controls, the player could not leave the stage.</summary>
    [Fact]
    public void Controls_reappear_after_a_gift_even_if_the_quit_prompt_was_opened()
    {
        Counter.Value = 20;
        OpenGift();
        _play.StepUntil(() => Objects.Find("giftRevealParent") is not null);
        _play.Hand.PressKey(Key.Escape);
        _play.AwaitView("QuitPrompt");
        _play.StepFor(12);
        Assert.NotNull(Objects.FindFirst<ShimmerPayoffController>());             // the gift waits
        _play.Hand.PressKey(Key.Escape);
        _play.AwaitView("SaltmereBay_Stage");
        _play.StepUntil(() => Objects.FindFirst<ShimmerPayoffController>() is null, seconds: 12);
        _play.StepFor(2);
        _play.OpenMap();
    }

    [Fact]
    public void Two_gifts_are_shown_in_turn_and_fly_to_different_icons()
    {
        Counter.Value = 40;
        Assert.Equal(("CL_EditMode_Icon", "VO_GIFT_ROOM"), OpenAndFollow());
        Assert.Equal(("FlightShow_Icon", "VO_GIFT_SHOW"), OpenAndFollow());
        _play.StepUntil(() => Gift is null && !Bar.IsHidden, seconds: 12);

        (string Icon, string Voiceover) OpenAndFollow()
        {
            OpenGift();
            _play.StepUntil(() => Objects.Find("giftRevealParent") is not null);
            _play.StepUntil(static () => AudioManager.Instance.NarratorAudioSource is { IsPlaying: true });
            var voiceover = AudioManager.Instance.NarratorAudioSource!.Clip!.Name;
            _play.StepUntil(() => Objects.Find("giftRevealParent") is null);
            var face = Objects.FindFirst<GiftCollectionCharacterUI>()!.Object.InChildren<KestrySprite>()!;
            return (face.CurrentSprite, voiceover);
        }
    }

    [Fact]
    public void Gift_earned_while_leaving_a_stage_is_shown_in_the_next_one()
    {
        _play.StepFor(3);
        int count = FindShimmers().Count;
        Counter.Value = 19;
        var circle = Objects.FindFirst<ShimmerCircle>()!;
        circle.Count = 3;
        circle.Position = ActiveCharacter!.SceneObject!.Transform.Position + new Vector3(3, 0, 3);
        circle.Radius = 1;
        circle.IsAutoCollectEnabled = true;
        circle.Spawn(null);
        _play.StepUntil(() => FindShimmers().Count == count + 3);
        // The shimmers are on the ground now, and would soon be collected automatically.
        _play.StepFor(1.3f);
        Stages.Journey.Begin(Locations.LocationFlowActions.GetFlowAction(Locations.ELocationID.Beach), null);
        while (Game.ActiveStage?.Name != "Beach" || Scene.ByName("LoadingSea") is not null)
        {
            Assert.Null(Gift);
            _play.Step();
        }
        OpenGift();
    }

    [Fact]
    public void Shimmer_on_its_way_to_the_bar_counts_if_the_player_leaves()
    {
        Counter.Value = 0;
        NearestShimmer()!.Need<Shimmer>().Collect(false);
        Stages.Journey.Begin(Locations.LocationFlowActions.GetFlowAction(Locations.ELocationID.Beach), null);
        Assert.Equal(0, Counter.Value);
        _play.Arrive("Beach");
        Assert.Equal(1, Counter.Value);
    }

    [Fact]
    public void Impossible_saved_number_of_pending_shimmers_does_not_freeze_the_next_stage()
    {
        SaveManager.Instance.Save("PosterActivityOwedShimmers", 100_000);
        _play.Travel("Beach");
        Assert.InRange(CoreServices.Get<IRewardsService>()!.EarnedRewardsToItems.Count, 1, 20);
        OpenGift();
    }

    [Fact]
    public void Opening_the_map_closes_a_gift_and_no_other_gift_covers_the_map()
    {
        var before = Owned();
        Counter.Value = 20;
        _play.StepUntil(() => Gift is not null);
        FlowManager.Instance.TriggerAction("GO_TO_WORLD_MAP");
        _play.AwaitView("WorldMap");
        _play.StepFor(1);
        Assert.Null(Objects.FindFirst<ShimmerPayoffController>());
        Assert.NotEqual(before, Owned());
        Counter.Value = 20;                                 // the next gift is earned while the map is open
        _play.StepFor(1);
        Assert.Null(Objects.FindFirst<ShimmerPayoffController>());
        _play.Tap("Back");
        OpenGift();
    }

    [Fact]
    public void Gift_earned_right_after_opening_the_map_is_shown_later()
    {
        FlowManager.Instance.TriggerAction("GO_TO_WORLD_MAP");
        Counter.Value = 20;
        _play.AwaitView("WorldMap");
        _play.StepFor(1);
        _play.Tap("Back");
        OpenGift();
        _play.StepUntil(() => Gift is null && !Bar.IsHidden, seconds: 12);
    }

    [Fact]
    public void Held_prop_is_released_before_a_gift_appears()
    {
        var ball = Objects.Find("SquareBall")!.Transform.Child(0).Object.Need<DraggableProp>();
        var position = ball.Transform.Position;
        _play.Hand.Press(Camera.Main!.WorldToScreen(position).XY());
        _play.Hand.Move(Camera.Main!.WorldToScreen(position + new Vector3(-0.5f, 1, 0.5f)).XY());
        _play.StepFor(0.5f);
        Assert.True(ball.IsHeld);
        Counter.Value = 20;
        _play.StepUntil(() => Gift is not null);
        Assert.False(ball.IsHeld);
        _play.StepFor(2);
        Assert.InRange(ball.Transform.Position.Y, 0, 0.5f);
    }

    /// <summary>Objects in the stage must not block the path to any shimmer.</summary>
    [Theory, InlineData("SaltmereBay"), InlineData("Beach"), InlineData("Garden"), InlineData("NimbrelHeights")]
    public void Every_shimmer_trail_is_reachable(string location)
    {
        if (location != "SaltmereBay") _play.Travel(location);
        foreach (var trail in Objects.FindActive<ShimmerSplineSet>()) trail.Spawn(null);
        _play.StepFor(1);
        var (walker, path) = (ActiveCharacter!.SceneObject!.Need<Navigator>(), new NavigationPath());
        var positions = FindShimmers().Select(static shimmer => shimmer.Transform.Position);
        var unreachable = positions.Where(position =>
            !walker.ComputePath(position, path) || (path.Corners[^1] - position).WithY(0).Length() > 0.6f);
        Assert.Empty(unreachable);
        // The number varies, because there is no shimmer where a quest or a trail begins.
        Assert.InRange(FindShimmers().Count, 40, 72);
    }

    /// <summary>
    /// Tutorials and cutscenes keep shimmers below the ground. Meanwhile, the character may be in a position from which
    /// no path leads to them, such as a seat.
    /// </summary>
    [Fact]
    public void Shimmers_created_while_hidden_rise_to_their_positions_when_revealed()
    {
        var set = Objects.FindActive<ShimmerSplineSet>()[0];
        var expected = ShimmerSplineSet.GetPointPositions(set.Splines);
        var shimmer = CoreServices.Get<IShimmerService>()!;
        shimmer.RevealGroundShimmer(false);
        _play.StepFor(1.5f);
        foreach (var old in FindShimmers().ToArray()) Objects.Destroy(old);
        ActiveCharacter!.SceneObject!.Need<Navigator>().Warp(new(0, 8, 0));
        set.Spawn(set.Transform.Parent);
        _play.StepFor(0.5f);
        Assert.All(FindShimmers(), static token => Assert.True(token.Transform.Position.Y < -2));
        shimmer.RevealGroundShimmer(true);
        _play.StepFor(1.5f);
        Assert.NotEmpty(FindShimmers());
        Assert.All(FindShimmers(), token => Assert.Contains(expected, position =>
            Vector3.Distance(position, token.Transform.Position) < 0.3f));
    }

    [Fact]
    public void Props_with_hidden_shimmer_release_it_only_once()
    {
        _play.Travel("Garden");
        _play.StepFor(1);
        // A lost item would send the character to its owner, whose request hides all shimmer.
        CoreServices.Get<ITreasureHuntService>()!.SetActivityVisibility(false);
        int count = FindShimmers().Count;
        TouchAll();
        int more = FindShimmers().Count - count;
        Assert.True(more > 0 && more % 3 == 0, $"{more} shimmers appeared");
        // The shimmers are collected automatically.
        _play.StepUntil(() => FindShimmers().Count == count);
        TouchAll();
        Assert.Equal(count, FindShimmers().Count);

        void TouchAll()
        {
            foreach (var prop in Objects.FindActive<TouchableProp>()) prop.OnTouchBegan(default);
            _play.StepFor(1);
        }
    }
}
