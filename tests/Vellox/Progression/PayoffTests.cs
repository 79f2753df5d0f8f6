using Kestry.Cameras;
using Kestry.Core;
using Kestry.Rewards;
using Kestry.Vellox.Progression;

namespace Kestry.Vellox.Tests;

/// <summary>The order of a payoff, with gifts that answer when they are told to.</summary>
public sealed class PayoffTests : IDisposable
{
    private sealed class Prize(string name, List<string> notes, bool isTapped = true) : IPayoffPrize, IPayoffInteraction
    {
        public event Action<IPayoffPrize>? Collected;
        public event Action<IPayoffPrize>? Presented;
        public event Action<IPayoffInteraction>? Completed;

        public IPayoffInteraction? Interaction => isTapped ? this : null;
        public bool IsEnabled { set => notes.Add($"{name} {(value ? "waits" : "is open")}"); }
        public void Present() => notes.Add($"{name} comes");
        public void Collect() => notes.Add($"{name} goes");
        public void Answer(string what) => ((Action)(what switch
        {
            "came" => () => Presented?.Invoke(this),
            "tapped" => () => Completed?.Invoke(this),
            _ => () => Collected?.Invoke(this)
        }))();
    }

    private readonly Play play = new();
    private readonly List<string> notes = [];

    public void Dispose() => play.Dispose();

    private string Notes()
    {
        play.Step(2);
        var all = string.Join(", ", notes);
        notes.Clear();
        return all;
    }

    private ShimmerPayoff Begin(params IPayoffPrize?[] prizes)
    {
        var payoff = new ShimmerPayoff(prizes);
        payoff.Ended += _ => notes.Add("the end");
        payoff.Activate();
        return payoff;
    }

    [Fact]
    public void Gifts_come_one_after_the_other()
    {
        Prize first = new("one", notes), second = new("two", notes, isTapped: false);
        Begin(first, null, second);
        Assert.Equal("one comes", Notes());
        first.Answer("came");
        Assert.Equal("one waits", Notes());
        first.Answer("tapped");
        Assert.Equal("one is open, one goes", Notes());
        first.Answer("gone");
        Assert.Equal("two comes", Notes());
        second.Answer("came");
        Assert.Equal("two goes", Notes());
        second.Answer("gone");
        play.Step(3);
        Assert.Equal("the end", Notes());
        Assert.Equal("", Notes());
    }

    private sealed class BrokenPrize : IPayoffPrize
    {
        public event Action<IPayoffPrize>? Collected { add { } remove { } }
        public event Action<IPayoffPrize>? Presented { add { } remove { } }
        public IPayoffInteraction? Interaction => null;
        public void Present() => throw new InvalidOperationException("it has no picture");
        public void Collect() => throw new InvalidOperationException("it has no place");
    }

    [Fact]
    public void A_gift_that_fails_holds_up_no_other()
    {
        play.ExpectErrors();
        Begin(new BrokenPrize(), new Prize("two", notes));
        play.Step(5);
        Assert.Equal("two comes", Notes());
    }

    [Fact]
    public void Without_a_gift_it_is_over_soon()
    {
        Begin();
        play.Step(5);
        Assert.Equal("the end", Notes());
    }

    [Theory, InlineData("comes"), InlineData("waits"), InlineData("goes")]
    public void It_can_be_ended_at_any_time(string during)
    {
        var gift = new Prize("one", notes);
        var payoff = Begin(gift);
        play.Step(2);
        if (during != "comes") gift.Answer("came");
        play.Step(2);
        if (during == "goes") gift.Answer("tapped");
        Assert.EndsWith($"one {during}", Notes(), StringComparison.Ordinal);
        payoff.Complete();
        payoff.Complete();
        Assert.Equal("the end", Notes());
    }

    [Fact]
    public void One_that_is_called_off_before_anything_of_it_was_seen_is_over()
    {
        play.StartIn("SaltmereBay");
        CoreServices.Get<IRewardsService>()!.GetCounter(Shimmer.CounterID)!.Value = 20;
        var gifts = CoreServices.Get<IShimmerPayoffService>()!;
        play.StepUntil(() => gifts.IsPayoffRunning);
        gifts.CompletePayoff();
        play.StepUntil(() => !gifts.IsPayoffRunning);
    }

    [Fact]
    public void The_place_behind_a_gift_is_dim_also_when_the_window_becomes_wider()
    {
        Display.Main.RenderingSize = new(960, 720);
        play.StartIn("SaltmereBay");
        CoreServices.Get<IRewardsService>()!.GetCounter(Shimmer.CounterID)!.Value = 20;
        play.StepUntil(static () => Objects.Find("Dusk") is not null);
        Display.Main.RenderingSize = new(1680, 720);
        App.ChangeDisplays();
        play.Step(2);
        var gui = CameraManager.Instance.GUICamera!;
        Assert.True(Objects.Find("Shade")!.Get<SpriteRenderer>()!.WorldBounds.Size.X >= 2 * gui.OrthographicSize * gui.Aspect);
    }

    [Fact]
    public void Where_its_things_go_is_not_seen_before_they_do()
    {
        play.StartIn("SaltmereBay");
        CoreServices.Get<IRewardsService>()!.GetCounter(Shimmer.CounterID)!.Value = 20;
        play.StepUntil(static () => Objects.Find("Track") is not null);
        Assert.True(Objects.Find("Track")!.Transform.Position.Y < -CameraManager.Instance.GUICamera!.OrthographicSize - 50);
        play.StepUntil(static () => Objects.Find("Track")!.Transform.Position.Y > -CameraManager.Instance.GUICamera!.OrthographicSize, seconds: 20);
    }

    [Fact]
    public void A_gift_that_was_earned_in_the_moment_in_which_the_map_opens_comes_after_it()
    {
        play.StartIn("SaltmereBay");
        play.Tap("Tansy");
        play.StepFor(3);
        play.Hand.Press(Play.PointOf(Objects.Find("MapButton")!));
        CoreServices.Get<IRewardsService>()!.GetCounter(Shimmer.CounterID)!.Value = 20;
        play.Hand.Lift();
        play.AwaitScreen("WorldMap");
        play.StepFor(2);
        Assert.Null(Objects.Find("Dusk"));
        play.Tap("Back");
        play.StepUntil(static () => Objects.Find("Dusk") is not null);
    }

    [Fact]
    public void The_question_whether_to_leave_lies_before_a_gift()
    {
        play.StartIn("SaltmereBay");
        CoreServices.Get<IRewardsService>()!.GetCounter(Shimmer.CounterID)!.Value = 20;
        play.StepUntil(static () => Objects.Find("Sun") is not null);
        Assert.True(LiesBefore("Sun", "MapButton"));
        play.Hand.PressKey(Key.Escape);
        play.AwaitScreen("QuitPrompt");
        play.StepFor(0.5f);
        Assert.True(LiesBefore("Stay", "Sun"));
        play.Tap("Stay");
        play.StepUntil(static () => LiesBefore("Sun", "MapButton"));

        static bool LiesBefore(string thing, string other) => Objects.Find(thing)!.Transform.Position.Z < Objects.Find(other)!.Transform.Position.Z;
    }
}
