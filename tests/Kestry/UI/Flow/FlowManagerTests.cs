using Kestry.Flow;
using Kestry.Patterns.Observer;
using Kestry.TouchInput;

namespace Kestry.Tests.Frame.Flow;

public sealed class FlowManagerTests
{
    public static TheoryData<string, string, string> Ways => new()
    {
        { "B", "A close, B loaded, B open", "B" },
        { "B.loading", "A close, B loaded, B open", "B" },
        { "P", "A blur, P loaded, P open", "A P" },
        { "P CLOSE", "A blur, P loaded, P open, P close, A focus", "A" },
        { "P Q", "A blur, P loaded, P open, P blur, Q loaded, Q open", "A P Q" },
        { "P Q CLOSE", "A blur, P loaded, P open, P blur, Q loaded, Q open, Q close, P focus", "A P" },
        { "P Q CloseAll", "A blur, P loaded, P open, P blur, Q loaded, Q open, P close, Q close, A focus", "A" },
        { "P Q A", "A blur, P loaded, P open, P blur, Q loaded, Q open, P close, Q close, A focus", "A" },
        { "P Q.forP", "A blur, P loaded, P open, P close, Q loaded, Q open", "A Q" },
        { "Q.forP", "A blur, Q loaded, Q open", "A Q" },
        { "P Q.forAll", "A blur, P loaded, P open, P close, Q loaded, Q open", "A Q" },
        { "P B.forAll", "A blur, P loaded, P open, A close, P close, B loaded, B open", "B" },
        { "P P.anew", "A blur, P loaded, P open, P close, P loaded, P open", "A P" },
        { "P Q.loading", "A blur, P loaded, P open, P blur, Q loaded, Q open", "A P Q" },
        { "A", "A handle", "A" },
        { "P P", "A blur, P loaded, P open, P handle", "A P" },
        { "A.reload", "A close, A loaded, A open", "A" },
        { "A.reloading", "A close, A loaded, A open", "A" },
        // The last screen stays, or there would be no way on.
        { "CLOSE", "", "A" },
        { "CloseAll", "", "A" },
        { "P CLOSE CLOSE", "A blur, P loaded, P open, P close, A focus", "A" }
    };

    [Theory, MemberData(nameof(Ways))]
    public void Each_screen_is_asked_what_concerns_it(string actions, string notes, string stack)
    {
        foreach (int frames in (int[])[0, 3])                // whether screens come and go at once or in their own time
        {
            using var stage = new FlowFixture().Launch();
            (stage.TransitionFrames, stage.LoadingFrames) = (frames, frames);
            foreach (var action in actions.Split(' '))
            {
                stage.Trigger(action);
                stage.Settle();
            }
            Assert.Equal(notes, stage.TakeEvents());
            Assert.Equal(stack, stage.Scenes);
            Assert.True(TouchManager.Instance.IsHandlingTouches);
        }
    }

    [Fact]
    public void A_screen_is_told_what_to_show_before_it_does_anything_and_knows_it_after_a_popup()
    {
        using var stage = new FlowFixture().Launch();
        stage.Flow.TriggerAction("B", new() { ["Page"] = "Meadow" });
        stage.Settle();
        var screen = Objects.FindFirst<RecordingView>()!;
        Assert.Equal("Meadow", screen.Page);
        foreach (var action in (string[])["P", "CLOSE"])
        {
            stage.Trigger(action);
            stage.Settle();
        }
        Assert.Equal(("Meadow", "P"), (screen.GetParameter("Page"), screen.GetParameter("FROM")));
        stage.Trigger("P");
        stage.Settle();
        stage.Flow.TriggerAction("B", new() { ["Page"] = "Forest" });          // back from there, to another page
        stage.Settle();
        stage.Trigger("P");
        stage.Settle();
        Assert.Equal("Forest", screen.GetParameter("Page"));
    }

    [Fact]
    public void What_is_made_on_a_screen_outlives_its_popups_and_goes_with_it()
    {
        using var stage = new FlowFixture().Launch();
        string[] toys = ["Ball", "Kite"];
        Objects.New(toys[0]);
        stage.Trigger("P");
        stage.Settle();
        Objects.New(toys[1]);
        stage.Trigger("CLOSE");
        stage.Settle();
        Assert.All(toys, static toy => Assert.NotNull(Objects.Find(toy)));
        stage.Trigger("B");
        stage.Settle();
        Assert.All(toys, static toy => Assert.Null(Objects.Find(toy)));
    }

    /// <summary>Has a toy as soon as it wakes.</summary>
    public sealed class ToyBox : Component
    {
        protected override void OnWake() => Objects.New("Hoop");
    }

    [Fact]
    public void What_a_screen_makes_as_it_wakes_does_not_go_with_the_one_before()
    {
        using var stage = new FlowFixture(files: new() { ["Scenes/B.scene"] = """{"objects": [{"name": "B", "components": [{"type": "RecordingView"}, {"type": "ToyBox"}]}]}""" }).Launch();
        foreach (var (action, isThere) in (ReadOnlySpan<(string, bool)>)[("B", true), ("P", true), ("CLOSE", true), ("A", false)])
        {
            stage.Trigger(action);
            stage.Settle();
            Assert.Equal(isThere, Objects.Find("Hoop") is not null);
        }
    }

    /// <summary>What happens when a screen begins the next action from within one of its own hooks.</summary>
    public static TheoryData<string, string, string, string, string> Turns => new()
    {
        // first, at this note, trigger -> notes, displayed
        { "B", "B loaded", "CLOSE", "A close, B loaded, B open", "B" },
        { "P", "P loaded", "CLOSE", "A blur, P loaded, P close, A focus", "CLOSE" },
        { "P", "P loaded", "B.forAll", "A blur, P loaded, A close, P close, B loaded, B open", "B.forAll" },
        { "P", "P loaded", "Q", "A blur, P loaded, P open, P blur, Q loaded, Q open", "P Q" },
        { "B", "B loaded", "A", "A close, B loaded, B close, A loaded, A open", "A" },
        { "B.loading", "B loaded", "A", "A close, B loaded, B close, A loaded, A open", "A" },
        { "B.loading", "B loaded", "P", "A close, B loaded, B open, B blur, P loaded, P open", "B.loading P" },
        { "P", "P opened", "CLOSE", "A blur, P loaded, P open, P close, A focus", "P CLOSE" },
        { "P", "P opened", "Q", "A blur, P loaded, P open, P blur, Q loaded, Q open", "P Q" },
        // Its components wake and start before it stands.
        { "P", "P woke", "Q", "A blur, P loaded, P open, P blur, Q loaded, Q open", "P Q" },
        { "B.loading", "B started", "A", "A close, B loaded, B open, B close, A loaded, A open", "B.loading A" },
        // Busy: dropped without "queue", else carried out when the screen stands.
        { "P", "A blur", "Q", "A blur, P loaded, P open", "P" },
        { "P", "P open", "CLOSE", "A blur, P loaded, P open", "P" },
        { "P", "P open", "CLOSE.later", "A blur, P loaded, P open, P close, A focus", "P CLOSE.later" },
        { "P", "A blur", "Q.later", "A blur, P loaded, P open, P blur, Q loaded, Q open", "P Q.later" },
        { "B", "A close", "Q.later", "A close, B loaded, B open, B blur, Q loaded, Q open", "B Q.later" }
    };

    [Theory, MemberData(nameof(Turns))]
    public void A_screen_may_begin_the_next_action(string first, string at, string then, string notes, string displayed)
    {
        foreach (int frames in (int[])[0, 3])
        {
            using var stage = new FlowFixture().Launch();
            stage.TransitionFrames = frames;
            stage.On(at, then);
            stage.Trigger(first);
            stage.Settle();
            Assert.Equal(notes, stage.TakeEvents());
            Assert.Equal(displayed, string.Join(" ", stage.Displayed));
            Assert.True(TouchManager.Instance.IsHandlingTouches);
        }
    }

    [Fact]
    public void Who_taps_again_while_the_next_screen_loads_does_not_skip_it()
    {
        using var stage = new FlowFixture().Launch();
        stage.LoadingFrames = 20;
        stage.Trigger("B");
        stage.Play.Step(10);
        stage.Trigger("A");
        stage.Settle();
        Assert.Equal("A close, B loaded, B open", stage.TakeEvents());
    }

    private sealed class Detour : ViewComponent
    {
        public override bool OnTriggerAction(string? action, Dictionary<string, object?>? parameters) => action != "B" || FlowManager.Instance.TriggerAction("Q.later");
    }

    [Fact]
    public void A_screen_may_lead_elsewhere_than_it_is_asked_to()
    {
        using var stage = new FlowFixture().Launch();
        stage.Flow.CurrentView!.Object.Add<Detour>();
        stage.Flow.CurrentView.InitViewComponents();
        stage.Trigger("B");
        stage.Settle();
        Assert.Equal("A Q", stage.Scenes);
    }

    [Fact]
    public void A_screen_that_is_called_before_it_opens_is_covered_only_afterwards()
    {
        using var stage = new FlowFixture().Launch();
        stage.On("P loaded", "P");
        stage.Trigger("P");
        stage.Trigger("Q.later");
        stage.Settle();
        Assert.Equal("A blur, P loaded, P handle, P open, P blur, Q loaded, Q open", stage.TakeEvents());
    }

    /// <summary>Children press everything at any time, and screens begin actions of their own.</summary>
    [Fact]
    public void Whatever_comes_in_whatever_order_one_screen_stands_in_the_end()
    {
        string[] actions = ["A", "B", "B.loading", "A.reload", "A.reloading", "P", "Q", "P.anew", "Q.loading", "Q.forP", "Q.forAll", "B.forAll", "CLOSE", "CloseAll", "CLOSE.later", "Q.later", "B.later"];
        string[] hooks = ["loaded", "open", "opened", "blur", "close", "focus", "handle"];
        for (int seed = 0; seed < 100; seed++)
        {
            var dice = new Random(seed);
            using var stage = new FlowFixture().Launch();
            for (int i = 0; i < 6; i++)
            {
                (stage.TransitionFrames, stage.LoadingFrames) = (dice.Next(5), dice.Next(4));
                if (dice.Next(3) == 0) stage.On($"{"ABPQ"[dice.Next(4)]} {hooks[dice.Next(hooks.Length)]}", actions[dice.Next(actions.Length)]);
                stage.Trigger(actions[dice.Next(actions.Length)]);
                stage.Play.Step(dice.Next(12));
            }
            stage.Settle();
            var covered = Objects.FindActive<View>().Where(view => view != stage.Flow.CurrentView).Select(static view => view.State);
            Assert.All(covered, static state => Assert.Equal(ViewStateId.FocusLost, state));
            Assert.True(stage.Flow.CurrentView?.State == ViewStateId.Opened && TouchManager.Instance.IsHandlingTouches, $"{seed}: {stage.TakeEvents()}");
        }
    }

    /// <summary>Nor does it matter what the screens are like, or whether some are missing.</summary>
    [Fact]
    public void Whoever_is_asked_for_comes_in_the_end() => RandomSequences.Run(Enumerable.Range(0, 40).Select(RandomFlow.Tell), RandomFlow.FindFault);

    [Fact, Trait("Length", "Trial")]
    public void Whoever_is_asked_for_comes_however_long_one_tries() => RandomSequences.Run(Enumerable.Range(40, 2000).Select(RandomFlow.Tell), RandomFlow.FindFault);

    /// <summary>Somebody answers that an action leads elsewhere, or nowhere.</summary>
    [Theory]
    [InlineData("B", "Q", "A close, Q loaded, Q open", "Q")]
    [InlineData("B P CLOSE", "A", "A handle, A blur, P loaded, P open, P close, A focus", "A")]
    [InlineData("B", null, "", "A")]
    public void An_action_may_be_led_to_another_screen(string actions, string? insteadOfB, string notes, string stack)
    {
        using var stage = new FlowFixture().Launch();
        stage.Play.ExpectErrors();
        stage.Flow.RedirectAction += static _ => throw new InvalidOperationException("on purpose");
        stage.Flow.RedirectAction += action => action.View == "B" ? insteadOfB : action.View;
        foreach (var action in actions.Split(' '))
        {
            stage.Trigger(action);
            stage.Settle();
        }
        Assert.Equal((notes, stack), (stage.TakeEvents(), stage.Scenes));
    }

    /// <summary>What may go wrong on the way to a screen. Afterwards the flow is free, and the screen before can be used again.</summary>
    [Theory, InlineData("Nowhere"), InlineData("Nowhere.loading")]
    public void A_screen_that_cannot_be_shown_leaves_the_one_before(string action)
    {
        using var stage = new FlowFixture().Launch();
        stage.Play.ExpectErrors();
        stage.Trigger(action);
        stage.Settle();
        Assert.Equal("A blur, A focus", stage.TakeEvents());
        Assert.Empty(stage.Displayed);
        Assert.DoesNotContain(true, stage.Flow.OverlayStack);
        Assert.True(TouchManager.Instance.IsHandlingTouches);
        Assert.True(stage.Trigger("B"));
    }

    [Fact]
    public void What_waits_begins_only_when_a_missing_screen_has_been_given_up()
    {
        using var stage = new FlowFixture().Launch();
        stage.Play.ExpectErrors();
        var cover = Objects.NewTemplate("Cover");
        stage.Flow.LoadingScreenTemplate = cover.Add<RecordingLoadingScreen>();
        stage.On("uncover", "Q.later");
        stage.Trigger("Nowhere.loading");
        stage.Settle();
        Assert.Equal("A blur, cover, uncover, A focus, A blur, Q loaded, Q open", stage.TakeEvents());
    }

    [Theory, InlineData("Gone"), InlineData("Gone.loading")]
    public void When_nothing_is_left_the_screen_before_comes_once_more(string action)
    {
        using var stage = new FlowFixture().Launch();
        stage.Play.ExpectErrors();
        View? standsIn = null;
        stage.Flow.ActionFailed += view => standsIn = view;
        Assert.True(stage.Trigger(action));
        stage.Settle();
        Assert.Equal(("A", "A"), (stage.Flow.CurrentView?.Key, stage.Scenes));
        Assert.Same(stage.Flow.CurrentView, standsIn);
        Assert.True(TouchManager.Instance.IsHandlingTouches && stage.Trigger("B"));
    }

    [Theory, InlineData("A close"), InlineData("B loaded"), InlineData("B open")]
    public void A_screen_that_fails_in_a_hook_holds_nobody_up(string at)
    {
        using var stage = new FlowFixture().Launch();
        stage.Play.ExpectErrors();
        stage.Fail(at);
        stage.Trigger("B");
        stage.Settle();
        Assert.Equal("B", stage.Scenes);
        Assert.Equal(["B"], stage.Displayed);
        Assert.Contains(stage.Play.LogErrors, static error => error.Contains("on purpose"));
    }

    [Theory, InlineData("A"), InlineData("P")]
    public void Nobody_waits_for_a_screen_that_is_gone(string gone)
    {
        using var stage = new FlowFixture().Launch();
        if (gone == "A") stage.TransitionFrames = 1000;      // never done with stepping back
        stage.Trigger("P");
        stage.TransitionFrames = 1000 - stage.TransitionFrames;                // or never done with opening
        stage.Play.Step(10);
        Assert.True(stage.Flow.IsBusy);
        Objects.Destroy(Objects.Find(gone));
        stage.Settle();
        Assert.True(TouchManager.Instance.IsHandlingTouches);
    }

    [Theory, InlineData(0), InlineData(1), InlineData(3)]
    public void Nothing_that_was_on_its_way_comes_after_a_new_beginning(int frames)
    {
        using var stage = new FlowFixture().Launch();
        stage.LoadingFrames = 2;
        stage.Trigger("B");
        stage.Play.Step(frames);
        stage.Flow.LaunchWithAction("XML/Flow", "P", clearViews: true, null, "Q", null);
        stage.Settle();
        Assert.Equal("P Q", stage.Scenes);
    }

    private sealed class Watcher : IObserver
    {
        public readonly List<ViewStateId> Seen = [];
        public void OnNotify(ISubject subject, object? args) => Seen.Add(((View)subject).State);
    }

    [Theory, InlineData("B"), InlineData("P B")]
    public void Who_watches_a_screen_hears_that_it_goes_whatever_leads_on(string actions)
    {
        using var stage = new FlowFixture().Launch();
        var watcher = new Watcher();
        stage.Flow.CurrentView!.RegisterObserver(watcher);
        foreach (var action in actions.Split(' '))
        {
            stage.Trigger(action);
            stage.Settle();
        }
        Assert.Contains(ViewStateId.Closing, watcher.Seen);
    }

    /// <summary>Also when another screen takes its place without asking it, and not while something only lies over it.</summary>
    [Theory, InlineData("B", 1), InlineData("P B", 1), InlineData("A.reloading", 1), InlineData("P", 0), InlineData("P CLOSE", 0)]
    public void A_screen_leaves_once_and_for_good(string actions, int timesLeft)
    {
        using var stage = new FlowFixture().Launch();
        var first = (RecordingView)stage.Flow.CurrentView!;
        foreach (var action in actions.Split(' '))
        {
            stage.Trigger(action);
            stage.Settle();
        }
        Assert.Equal(timesLeft, first.TimesLeft);
    }

    [Theory, InlineData(true), InlineData(false)]
    public void A_screen_that_fails_to_close_or_has_closed_by_itself_leaves_once_too(bool fails)
    {
        using var stage = new FlowFixture().Launch();
        stage.Play.ExpectErrors();
        var first = (RecordingView)stage.Flow.CurrentView!;
        if (fails) stage.Fail("A close");
        else first.CloseView(null);
        stage.Trigger("B");
        stage.Settle();
        Assert.Equal(1, first.TimesLeft);
    }

    private sealed class CurtView : View
    {
        public static string Heard { get; private set; } = "";

        public override void OnViewLoaded(Dictionary<string, object?>? parameters) => Heard = "loaded";
        protected override void OnFocusGain()
        {
            base.OnFocusGain();
            Heard += " focused";
        }
        protected override void OnRemoved() => Heard += " left";
    }

    [Fact]
    public void A_screen_whose_own_step_stands_in_place_of_the_first_one_opens_and_leaves_as_any_other()
    {
        using var stage = new FlowFixture(files: new() { ["Scenes/B.scene"] = """{"objects": [{"name": "B", "components": [{"type": "CurtView"}]}]}""" }).Launch();
        foreach (var action in (string[])["B", "P", "CLOSE", "A"])
        {
            stage.Trigger(action);
            stage.Settle();
        }
        Assert.Equal("loaded focused left", CurtView.Heard);
    }

    [Fact]
    public void What_waits_comes_in_its_order_each_when_a_screen_stands()
    {
        using var stage = new FlowFixture().Launch();
        stage.TransitionFrames = 5;
        stage.Trigger("P");
        Assert.False(stage.Trigger("CLOSE.later"));
        Assert.False(stage.Trigger("B.later"));
        Assert.False(stage.Trigger("Q"));                    // the flow graph does not let it wait
        stage.Settle();
        Assert.Equal("A blur, P loaded, P open, P close, A focus, A close, B loaded, B open", stage.TakeEvents());
        Assert.Equal(["P", "CLOSE.later", "B.later"], stage.Displayed);
    }
}
