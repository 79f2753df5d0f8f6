using Kestry.Cameras;
using Kestry.Core;
using Kestry.Rewards;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Tests;

/// <summary>Tests the order of steps in a payoff.</summary>
/// <remarks>The prizes complete a step only when the test tells them to.</remarks>
[Trait("Process", "4")]
public sealed class GiftPresentationTests : IDisposable
{
    private sealed class FakePrize(string name, List<string> events, bool needsTap = true)
        : IPayoffPrize, IPayoffInteraction
    {
        public event Action<IPayoffPrize>? Collected;
        public event Action<IPayoffPrize>? Presented;
        public event Action<IPayoffInteraction>? Completed;

        public IPayoffInteraction? Interaction => needsTap ? this : null;
        public bool IsEnabled { set => events.Add($"{name} {(value ? "can be opened" : "is open")}"); }
        public void Present() => events.Add($"{name} is presented");
        public void Collect() => events.Add($"{name} is collected");
        public void Complete(string step) => ((Action)(step switch
        {
            "presenting" => () => Presented?.Invoke(this),
            "opening" => () => Completed?.Invoke(this),
            _ => () => Collected?.Invoke(this)
        }))();
    }

    private readonly Play _play = new();
    private readonly List<string> _events = [];

    public void Dispose() => _play.Dispose();

    private string TakeEvents()
    {
        _play.Step(2);
        var all = string.Join(", ", _events);
        _events.Clear();
        return all;
    }

    private ShimmerPayoff StartPayoff(params IPayoffPrize?[] prizes)
    {
        var payoff = new ShimmerPayoff(prizes);
        payoff.Ended += _ => _events.Add("payoff ended");
        payoff.Activate();
        return payoff;
    }

    [Fact]
    public void Gifts_are_presented_one_after_the_other()
    {
        FakePrize first = new("one", _events), second = new("two", _events, needsTap: false);
        StartPayoff(first, null, second);
        Assert.Equal("one is presented", TakeEvents());
        first.Complete("presenting");
        Assert.Equal("one can be opened", TakeEvents());
        first.Complete("opening");
        Assert.Equal("one is open, one is collected", TakeEvents());
        first.Complete("collecting");
        Assert.Equal("two is presented", TakeEvents());
        second.Complete("presenting");
        Assert.Equal("two is collected", TakeEvents());
        second.Complete("collecting");
        _play.Step(3);
        Assert.Equal("payoff ended", TakeEvents());
        Assert.Equal("", TakeEvents());
    }

    private sealed class BrokenPrize : IPayoffPrize
    {
        public event Action<IPayoffPrize>? Collected { add { } remove { } }
        public event Action<IPayoffPrize>? Presented { add { } remove { } }
        public IPayoffInteraction? Interaction => null;
        public void Present() => throw new InvalidOperationException("it has no image");
        public void Collect() => throw new InvalidOperationException("it has no target");
    }

    [Fact]
    public void Exception_in_a_gift_does_not_block_the_next_one()
    {
        _play.ExpectErrors();
        StartPayoff(new BrokenPrize(), new FakePrize("two", _events));
        _play.Step(5);
        Assert.Equal("two is presented", TakeEvents());
    }

    [Fact]
    public void Gift_presentation_without_gifts_ends_by_itself()
    {
        StartPayoff();
        _play.Step(5);
        Assert.Equal("payoff ended", TakeEvents());
    }

    [Theory, InlineData("is presented"), InlineData("can be opened"), InlineData("is collected")]
    public void Gift_presentation_can_be_completed_in_any_state(string during)
    {
        var gift = new FakePrize("one", _events);
        var payoff = StartPayoff(gift);
        _play.Step(2);
        if (during != "is presented") gift.Complete("presenting");
        _play.Step(2);
        if (during == "is collected") gift.Complete("opening");
        Assert.EndsWith($"one {during}", TakeEvents(), StringComparison.Ordinal);
        payoff.Complete();
        payoff.Complete();
        Assert.Equal("payoff ended", TakeEvents());
    }

    [Fact]
    public void Gift_presentation_can_be_completed_in_the_frame_in_which_it_starts()
    {
        _play.StartIn("SaltmereBay");
        CoreServices.Get<IRewardsService>()!.GetCounter(Shimmer.CounterID)!.Value = 20;
        var gifts = CoreServices.Get<IShimmerPayoffService>()!;
        _play.StepUntil(() => gifts.IsPayoffRunning);
        gifts.CompletePayoff();
        _play.StepUntil(() => !gifts.IsPayoffRunning);
    }

    /// <summary>
    /// While the gift covered the stage, the character used to walk, for example into an exit, which did not react.
    /// </summary>
    [Fact]
    public void Touches_do_not_reach_the_stage_while_the_shimmer_bar_is_shrinking()
    {
        _play.StartIn("SaltmereBay", "Tansy");
        CoreServices.Get<IRewardsService>()!.GetCounter(Shimmer.CounterID)!.Value = 20;
        _play.StepUntil(static () => CoreServices.Get<IShimmerPayoffService>()!.IsPayoffRunning);
        var character = Stage.GetActiveCharacter()!.SceneObject!.Transform;
        var start = character.Position;
        _play.Hand.Tap(Camera.Main!.WorldToScreen(start - new Vector3(0, 0, 2)).XY());
        _play.StepUntil(static () => Objects.Find("Sun") is not null);
        Assert.Equal(start, character.Position);
    }

    [Theory, InlineData("Brisa", 960), InlineData("Garrow", 1280)]
    public void Chosen_character_is_happy_about_its_gifts(string character, int screenWidth)
    {
        Display.Main.RenderingSize = new(screenWidth, 720);
        _play.StartIn("SaltmereBay", character);
        var counter = CoreServices.Get<IRewardsService>()!.GetCounter(Shimmer.CounterID)!;
        counter.Value = 20;
        counter.Value = 20;                                  // a second gift
        for (int gift = 0; gift < 2; gift++)
        {
            _play.StepUntil(static () => Objects.Find("Sun") is not null, seconds: 20);
            var body = Objects.FindActive<Onlooker>().Single().Object.InChildren<Animator>()!;
            var renderer = body.Object.InChildren<SkinnedRenderer>()!;
            Assert.Equal(character, renderer.Mesh!.Name, ignoreCase: true);
            var boxParts = Objects.Find("Box")!.AllInChildren<Renderer>();
            Assert.True(renderer.WorldBounds.Max.X < boxParts.Min(static part => part.WorldBounds.Min.X));
            for (int tap = 0; tap < 3; tap++)
            {
                _play.StepFor(0.6f);
                _play.Hand.Tap(Display.Main.RenderingSize / 2);
            }
            var camera = CameraManager.Instance.GUICamera!;
            bool isDrawn = camera.CullingMask.Has(renderer.Object.Layer);
            var position = camera.WorldToViewport(renderer.WorldBounds.Center);
            Assert.True(isDrawn && position is { X: > 0 and < 1, Y: > 0 and < 1 }, "The character is not visible");
            _play.StepUntil(() => body.Current(0).Is("HappyDance"), seconds: 1);
            float nearest = float.PositiveInfinity;
            bool hasLookedAtPlayer = false;
            _play.StepUntil(() =>
            {
                hasLookedAtPlayer |= body.Transform.FindBelow("head")!.Forward.Z < -0.9f;
                nearest = Math.Min(nearest, VaseAnimatorTests.GetNearestVertex(renderer));
                return Objects.Find("Sun") is null;
            });
            Assert.InRange(nearest - camera.Transform.Position.Z, 5, 400);   // the camera does not cut off the muzzle
            Assert.True(hasLookedAtPlayer);
        }
        _play.StepUntil(static () => Objects.FindActive<Onlooker>().Length == 0);
    }

    /// <summary>It used to disappear while it was still closed.</summary>
    [Fact]
    public void Gift_that_is_not_tapped_opens_by_itself()
    {
        _play.StartIn("SaltmereBay");
        CoreServices.Get<IRewardsService>()!.GetCounter(Shimmer.CounterID)!.Value = 20;
        _play.StepUntil(static () => Objects.Find("Sun") is not null);
        var lid = Objects.Find("Box")!.Transform.FindBelow("lid")!;
        _play.StepUntil(() => lid.LocalPosition.Y > 1);
    }

    [Fact]
    public void Gift_visibly_answers_every_tap_at_once()
    {
        _play.StartIn("SaltmereBay");
        CoreServices.Get<IRewardsService>()!.GetCounter(Shimmer.CounterID)!.Value = 20;
        _play.StepUntil(IsWrapped);
        _play.StepFor(0.15f);                               // players do not react faster than this
        int taps = 0;
        for (; IsWrapped(); taps++)
        {
            int scraps = CountScraps();
            _play.Hand.Press(Display.Main.RenderingSize / 2);
            _play.Step();
            Assert.True(CountScraps() > scraps, $"tap {taps + 1}");
            _play.Hand.Lift();
            _play.StepFor(0.3f);
        }
        Assert.InRange(taps, 5, 10);                         // some of them while the gift was still appearing

        static bool IsWrapped() => Objects.FindActive<GiftAnimationComponent>().Length > 0;
        static int CountScraps()
        {
            var effects = Objects.FindActive<ParticleSystem>();
            var scraps = effects.Where(static effect => effect.Name.StartsWith("Scraps", StringComparison.Ordinal));
            return scraps.Sum(static effect => effect.Count);
        }
    }

    [Fact]
    public void Dimmed_background_fills_the_window_after_it_was_widened()
    {
        Display.Main.RenderingSize = new(960, 720);
        _play.StartIn("SaltmereBay");
        CoreServices.Get<IRewardsService>()!.GetCounter(Shimmer.CounterID)!.Value = 20;
        _play.StepUntil(static () => Objects.Find("Dusk") is not null);
        Display.Main.RenderingSize = new(1680, 720);
        App.ChangeDisplays();
        _play.Step(2);
        var gui = CameraManager.Instance.GUICamera!;
        Assert.True(Objects.Find("Shade")!.Get<SpriteRenderer>()!.WorldBounds.Size.X >= 2 * gui.OrthographicSize * gui.Aspect);
    }

    [Fact]
    public void Destination_icon_of_gift_items_is_off_screen_until_they_fly_to_it()
    {
        _play.StartIn("SaltmereBay");
        CoreServices.Get<IRewardsService>()!.GetCounter(Shimmer.CounterID)!.Value = 20;
        _play.StepUntil(static () => Objects.Find("Track") is not null);
        Assert.True(Objects.Find("Track")!.Transform.Position.Y < -CameraManager.Instance.GUICamera!.OrthographicSize - 50);
        _play.StepUntil(
            static () => Objects.Find("Track")!.Transform.Position.Y > -CameraManager.Instance.GUICamera!.OrthographicSize,
            seconds: 20);
    }

    [Fact]
    public void Gift_earned_while_the_map_button_is_pressed_is_shown_after_the_map()
    {
        _play.StartIn("SaltmereBay");
        _play.Tap("Tansy");
        _play.StepFor(3);
        _play.Hand.Press(Play.PointOf(Objects.Find("MapButton")!));
        CoreServices.Get<IRewardsService>()!.GetCounter(Shimmer.CounterID)!.Value = 20;
        _play.Hand.Lift();
        _play.AwaitView("WorldMap");
        _play.StepFor(2);
        Assert.Null(Objects.Find("Dusk"));
        _play.Tap("Back");
        _play.StepUntil(static () => Objects.Find("Dusk") is not null);
    }

    [Fact]
    public void Quit_prompt_is_drawn_in_front_of_a_gift()
    {
        _play.StartIn("SaltmereBay");
        CoreServices.Get<IRewardsService>()!.GetCounter(Shimmer.CounterID)!.Value = 20;
        _play.StepUntil(static () => Objects.Find("Sun") is not null);
        Assert.True(IsInFrontOf("Sun", "MapButton"));
        _play.Hand.PressKey(Key.Escape);
        _play.AwaitView("QuitPrompt");
        _play.StepFor(0.5f);
        Assert.True(IsInFrontOf("Stay", "Sun"));
        _play.Tap("Stay");
        _play.StepUntil(static () => IsInFrontOf("Sun", "MapButton"));

        static bool IsInFrontOf(string name, string other) =>
            Objects.Find(name)!.Transform.Position.Z < Objects.Find(other)!.Transform.Position.Z;
    }
}
