using Kestry.Flow;
using Kestry.Patterns.Observer;
using Kestry.TouchInput;

namespace Kestry.Tests.UI.Flow;

public sealed class FlowManagerTests
{
    public static TheoryData<string, string, string> ActionSequences => new()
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
        { "P P.reload", "A blur, P loaded, P open, P close, P loaded, P open", "A P" },
        { "P Q.loading", "A blur, P loaded, P open, P blur, Q loaded, Q open", "A P Q" },
        { "A", "A handle", "A" },
        { "P P", "A blur, P loaded, P open, P handle", "A P" },
        { "A.reload", "A close, A loaded, A open", "A" },
        { "A.reloading", "A close, A loaded, A open", "A" },
        // The last view can't be closed, because the player would be stuck.
        { "CLOSE", "", "A" },
        { "CloseAll", "", "A" },
        { "P CLOSE CLOSE", "A blur, P loaded, P open, P close, A focus", "A" }
    };

    [Theory, MemberData(nameof(ActionSequences))]
    public void Flow_actions_call_the_lifecycle_methods_of_views_in_order(string actions, string events, string stack)
    {
        // The calls must be the same whether transitions and loading take time or not.
        foreach (int frames in (int[])[0, 3])
        {
            using var fixture = new FlowFixture().Launch();
            (fixture.TransitionFrames, fixture.LoadingFrames) = (frames, frames);
            foreach (var action in actions.Split(' '))
            {
                fixture.Trigger(action);
                fixture.Settle();
            }
            Assert.Equal(events, fixture.TakeEvents());
            Assert.Equal(stack, fixture.Scenes);
            Assert.True(TouchManager.Instance.IsHandlingTouches);
        }
    }

    [Fact]
    public void View_parameters_are_set_before_loading_and_kept_after_a_popup()
    {
        using var fixture = new FlowFixture().Launch();
        fixture.Flow.TriggerAction("B", new() { ["Page"] = "Meadow" });
        fixture.Settle();
        var view = Objects.FindFirst<RecordingView>()!;
        Assert.Equal("Meadow", view.Page);
        foreach (var action in (string[])["P", "CLOSE"])
        {
            fixture.Trigger(action);
            fixture.Settle();
        }
        Assert.Equal(("Meadow", "P"), (view.GetParameter("Page"), view.GetParameter("FROM")));
        fixture.Trigger("P");
        fixture.Settle();
        fixture.Flow.TriggerAction("B", new() { ["Page"] = "Forest" });        // returns to the same view with another value
        fixture.Settle();
        fixture.Trigger("P");
        fixture.Settle();
        Assert.Equal("Forest", view.GetParameter("Page"));
    }

    [Fact]
    public void Objects_created_in_a_view_survive_popups_and_are_destroyed_with_the_view()
    {
        using var fixture = new FlowFixture().Launch();
        string[] names = ["Ball", "Kite"];
        Objects.New(names[0]);
        fixture.Trigger("P");
        fixture.Settle();
        Objects.New(names[1]);
        fixture.Trigger("CLOSE");
        fixture.Settle();
        Assert.All(names, static name => Assert.NotNull(Objects.Find(name)));
        fixture.Trigger("B");
        fixture.Settle();
        Assert.All(names, static name => Assert.Null(Objects.Find(name)));
    }

    /// <summary>Creates an object while the view that contains this component wakes.</summary>
    public sealed class ObjectCreator : Component
    {
        protected override void OnWake() => Objects.New("Hoop");
    }

    [Fact]
    public void Objects_created_while_a_view_wakes_are_not_destroyed_with_the_previous_view()
    {
        using var fixture = new FlowFixture(files: new() { ["Scenes/B.scene"] = """{"objects": [{"name": "B", "components": [{"type": "RecordingView"}, {"type": "ObjectCreator"}]}]}""" }).Launch();
        foreach (var (action, exists) in (ReadOnlySpan<(string, bool)>)[("B", true), ("P", true), ("CLOSE", true), ("A", false)])
        {
            fixture.Trigger(action);
            fixture.Settle();
            Assert.Equal(exists, Objects.Find("Hoop") is not null);
        }
    }

    /// <summary>Actions that are triggered from within a method of a view, while another action is running.</summary>
    public static TheoryData<string, string, string, string, string> NestedActions => new()
    {
        // first action, event during which the nested action is triggered, nested action, recorded events, displayed
        // actions
        { "B", "B loaded", "CLOSE", "A close, B loaded, B open", "B" },
        { "P", "P loaded", "CLOSE", "A blur, P loaded, P close, A focus", "CLOSE" },
        { "P", "P loaded", "B.forAll", "A blur, P loaded, A close, P close, B loaded, B open", "B.forAll" },
        { "P", "P loaded", "Q", "A blur, P loaded, P open, P blur, Q loaded, Q open", "P Q" },
        { "B", "B loaded", "A", "A close, B loaded, B close, A loaded, A open", "A" },
        { "B.loading", "B loaded", "A", "A close, B loaded, B close, A loaded, A open", "A" },
        { "B.loading", "B loaded", "P", "A close, B loaded, B open, B blur, P loaded, P open", "B.loading P" },
        { "P", "P opened", "CLOSE", "A blur, P loaded, P open, P close, A focus", "P CLOSE" },
        { "P", "P opened", "Q", "A blur, P loaded, P open, P blur, Q loaded, Q open", "P Q" },
        // The components of a view wake and start before it opens.
        { "P", "P woke", "Q", "A blur, P loaded, P open, P blur, Q loaded, Q open", "P Q" },
        { "B.loading", "B started", "A", "A close, B loaded, B open, B close, A loaded, A open", "B.loading A" },
        // If the flow is busy, actions without "queue" are dropped. The others run when the view has opened.
        { "P", "A blur", "Q", "A blur, P loaded, P open", "P" },
        { "P", "P open", "CLOSE", "A blur, P loaded, P open", "P" },
        { "P", "P open", "CLOSE.later", "A blur, P loaded, P open, P close, A focus", "P CLOSE.later" },
        { "P", "A blur", "Q.later", "A blur, P loaded, P open, P blur, Q loaded, Q open", "P Q.later" },
        { "B", "A close", "Q.later", "A close, B loaded, B open, B blur, Q loaded, Q open", "B Q.later" }
    };

    [Theory, MemberData(nameof(NestedActions))]
    public void View_can_trigger_the_next_action_from_its_callbacks(
        string first, string duringEvent, string nestedAction, string events, string displayed)
    {
        foreach (int frames in (int[])[0, 3])
        {
            using var fixture = new FlowFixture().Launch();
            fixture.TransitionFrames = frames;
            fixture.On(duringEvent, nestedAction);
            fixture.Trigger(first);
            fixture.Settle();
            Assert.Equal(events, fixture.TakeEvents());
            Assert.Equal(displayed, string.Join(" ", fixture.Displayed));
            Assert.True(TouchManager.Instance.IsHandlingTouches);
        }
    }

    [Fact]
    public void Second_tap_during_loading_does_not_skip_the_next_view()
    {
        using var fixture = new FlowFixture().Launch();
        fixture.LoadingFrames = 20;
        fixture.Trigger("B");
        fixture.Play.Step(10);
        fixture.Trigger("A");
        fixture.Settle();
        Assert.Equal("A close, B loaded, B open", fixture.TakeEvents());
    }

    private sealed class RedirectingComponent : ViewComponent
    {
        public override bool OnTriggerAction(string? action, Dictionary<string, object?>? parameters) =>
            action != "B" || FlowManager.Instance.TriggerAction("Q.later");
    }

    [Fact]
    public void View_component_can_replace_an_action_by_another()
    {
        using var fixture = new FlowFixture().Launch();
        fixture.Flow.CurrentView!.Object.Add<RedirectingComponent>();
        fixture.Flow.CurrentView.InitViewComponents();
        fixture.Trigger("B");
        fixture.Settle();
        Assert.Equal("A Q", fixture.Scenes);
    }

    [Fact]
    public void Popup_covers_a_view_only_after_the_view_has_opened()
    {
        using var fixture = new FlowFixture().Launch();
        fixture.On("P loaded", "P");
        fixture.Trigger("P");
        fixture.Trigger("Q.later");
        fixture.Settle();
        Assert.Equal("A blur, P loaded, P handle, P open, P blur, Q loaded, Q open", fixture.TakeEvents());
    }

    /// <summary>Players press buttons at any time, and views trigger actions themselves.</summary>
    [Fact]
    public void Random_actions_always_end_with_one_open_view()
    {
        string[] actions = ["A", "B", "B.loading", "A.reload", "A.reloading", "P", "Q", "P.reload", "Q.loading", "Q.forP", "Q.forAll", "B.forAll", "CLOSE", "CloseAll", "CLOSE.later", "Q.later", "B.later"];
        string[] hooks = ["loaded", "open", "opened", "blur", "close", "focus", "handle"];
        for (int seed = 0; seed < 100; seed++)
        {
            var random = new Random(seed);
            using var fixture = new FlowFixture().Launch();
            for (int i = 0; i < 6; i++)
            {
                (fixture.TransitionFrames, fixture.LoadingFrames) = (random.Next(5), random.Next(4));
                if (random.Next(3) == 0)
                {
                    var hook = $"{"ABPQ"[random.Next(4)]} {hooks[random.Next(hooks.Length)]}";
                    fixture.On(hook, actions[random.Next(actions.Length)]);
                }
                fixture.Trigger(actions[random.Next(actions.Length)]);
                fixture.Play.Step(random.Next(12));
            }
            fixture.Settle();
            var covered = Objects.FindActive<View>().Where(view => view != fixture.Flow.CurrentView);
            Assert.All(covered, static view => Assert.Equal(ViewStateId.FocusLost, view.State));
            bool isOpen = fixture.Flow.CurrentView?.State == ViewStateId.Opened;
            Assert.True(isOpen && TouchManager.Instance.IsHandlingTouches, $"{seed}: {fixture.TakeEvents()}");
        }
    }

    /// <summary>
    /// Unlike in the test above, the views and the flow graph are random as well, and some views are missing.
    /// </summary>
    [Fact]
    public void Random_flows_end_with_the_requested_view() =>
        RandomSequences.Run(Enumerable.Range(0, 40).Select(RandomFlow.CreateSteps), RandomFlow.FindFailure);

    [Fact, Trait("Length", "Trial")]
    public void Thousands_of_random_flows_end_with_the_requested_view() =>
        RandomSequences.Run(Enumerable.Range(40, 2000).Select(RandomFlow.CreateSteps), RandomFlow.FindFailure);

    /// <summary>A handler redirects an action to another view, or to none.</summary>
    [Theory]
    [InlineData("B", "Q", "A close, Q loaded, Q open", "Q")]
    [InlineData("B P CLOSE", "A", "A handle, A blur, P loaded, P open, P close, A focus", "A")]
    [InlineData("B", null, "", "A")]
    public void Redirect_handler_changes_the_target_of_an_action(
        string actions, string? targetOfB, string events, string stack)
    {
        using var fixture = new FlowFixture().Launch();
        fixture.Play.ExpectErrors();
        fixture.Flow.RedirectAction += static _ => throw new InvalidOperationException("on purpose");
        fixture.Flow.RedirectAction += action => action.View == "B" ? targetOfB : action.View;
        foreach (var action in actions.Split(' '))
        {
            fixture.Trigger(action);
            fixture.Settle();
        }
        Assert.Equal((events, stack), (fixture.TakeEvents(), fixture.Scenes));
    }

    /// <summary>
    /// After each kind of failure, the flow must accept actions again, and the previous view must be usable.
    /// </summary>
    [Theory, InlineData("Nowhere"), InlineData("Nowhere.loading")]
    public void Previous_view_stays_usable_when_a_popup_cannot_be_shown(string action)
    {
        using var fixture = new FlowFixture().Launch();
        fixture.Play.ExpectErrors();
        fixture.Trigger(action);
        fixture.Settle();
        Assert.Equal("A blur, A focus", fixture.TakeEvents());
        Assert.Empty(fixture.Displayed);
        Assert.DoesNotContain(true, fixture.Flow.OverlayStack);
        Assert.True(TouchManager.Instance.IsHandlingTouches);
        Assert.True(fixture.Trigger("B"));
    }

    [Fact]
    public void Queued_action_waits_until_the_loading_screen_of_a_failed_view_is_hidden()
    {
        using var fixture = new FlowFixture().Launch();
        fixture.Play.ExpectErrors();
        var loadingScreen = Objects.NewTemplate("Cover");
        fixture.Flow.LoadingScreenTemplate = loadingScreen.Add<RecordingLoadingScreen>();
        fixture.On("uncover", "Q.later");
        fixture.Trigger("Nowhere.loading");
        fixture.Settle();
        Assert.Equal("A blur, cover, uncover, A focus, A blur, Q loaded, Q open", fixture.TakeEvents());
    }

    [Theory, InlineData("Gone"), InlineData("Gone.loading")]
    public void Previous_view_is_reopened_when_the_next_one_cannot_be_shown(string action)
    {
        using var fixture = new FlowFixture().Launch();
        fixture.Play.ExpectErrors();
        View? fallbackView = null;
        fixture.Flow.ActionFailed += view => fallbackView = view;
        Assert.True(fixture.Trigger(action));
        fixture.Settle();
        Assert.Equal(("A", "A"), (fixture.Flow.CurrentView?.Key, fixture.Scenes));
        Assert.Same(fixture.Flow.CurrentView, fallbackView);
        Assert.True(TouchManager.Instance.IsHandlingTouches && fixture.Trigger("B"));
    }

    [Theory, InlineData("A close"), InlineData("B loaded"), InlineData("B open")]
    public void Exception_in_a_view_callback_does_not_block_the_flow(string failingEvent)
    {
        using var fixture = new FlowFixture().Launch();
        fixture.Play.ExpectErrors();
        fixture.Fail(failingEvent);
        fixture.Trigger("B");
        fixture.Settle();
        Assert.Equal("B", fixture.Scenes);
        Assert.Equal(["B"], fixture.Displayed);
        Assert.Contains(fixture.Play.LogErrors, static error => error.Contains("on purpose"));
    }

    [Theory, InlineData("A"), InlineData("P")]
    public void Flow_does_not_wait_for_a_destroyed_view(string destroyed)
    {
        using var fixture = new FlowFixture().Launch();
        if (destroyed == "A") fixture.TransitionFrames = 1000;  // view A never finishes losing focus
        fixture.Trigger("P");
        // If view P will be destroyed, it never finishes opening.
        fixture.TransitionFrames = 1000 - fixture.TransitionFrames;
        fixture.Play.Step(10);
        Assert.True(fixture.Flow.IsBusy);
        Objects.Destroy(Objects.Find(destroyed));
        fixture.Settle();
        Assert.True(TouchManager.Instance.IsHandlingTouches);
    }

    [Theory, InlineData(0), InlineData(1), InlineData(3)]
    public void Relaunching_the_flow_cancels_the_running_action(int frames)
    {
        using var fixture = new FlowFixture().Launch();
        fixture.LoadingFrames = 2;
        fixture.Trigger("B");
        fixture.Play.Step(frames);
        fixture.Flow.LaunchWithAction("XML/Flow", "P", clearViews: true, null, "Q", null);
        fixture.Settle();
        Assert.Equal("P Q", fixture.Scenes);
    }

    private sealed class RecordingObserver : IObserver
    {
        public readonly List<ViewStateId> States = [];
        public void OnNotify(ISubject subject, object? args) => States.Add(((View)subject).State);
    }

    [Theory, InlineData("B"), InlineData("P B")]
    public void Observers_are_notified_when_a_view_closes_or_is_replaced(string actions)
    {
        using var fixture = new FlowFixture().Launch();
        var observer = new RecordingObserver();
        fixture.Flow.CurrentView!.RegisterObserver(observer);
        foreach (var action in actions.Split(' '))
        {
            fixture.Trigger(action);
            fixture.Settle();
        }
        Assert.Contains(ViewStateId.Closing, observer.States);
    }

    /// <summary>
    /// A view is also removed if it is replaced without being asked to close, but not if a popup covers it.
    /// </summary>
    [Theory, InlineData("B", 1), InlineData("P B", 1), InlineData("A.reloading", 1), InlineData("P", 0), InlineData("P CLOSE", 0)]
    public void OnRemoved_is_called_once_when_a_view_closes_or_is_replaced(string actions, int timesRemoved)
    {
        using var fixture = new FlowFixture().Launch();
        var first = (RecordingView)fixture.Flow.CurrentView!;
        foreach (var action in actions.Split(' '))
        {
            fixture.Trigger(action);
            fixture.Settle();
        }
        Assert.Equal(timesRemoved, first.TimesRemoved);
    }

    [Theory, InlineData(true), InlineData(false)]
    public void OnRemoved_is_called_once_for_views_that_fail_to_close_or_have_already_closed(bool fails)
    {
        using var fixture = new FlowFixture().Launch();
        fixture.Play.ExpectErrors();
        var first = (RecordingView)fixture.Flow.CurrentView!;
        if (fails) fixture.Fail("A close");
        else first.CloseView(null);
        fixture.Trigger("B");
        fixture.Settle();
        Assert.Equal(1, first.TimesRemoved);
    }

    private sealed class ViewWithoutBaseCall : View
    {
        public static string Events { get; private set; } = "";

        public override void OnViewLoaded(Dictionary<string, object?>? parameters) => Events = "loaded";
        protected override void OnFocusGain()
        {
            base.OnFocusGain();
            Events += " focused";
        }
        protected override void OnRemoved() => Events += " removed";
    }

    [Fact]
    public void View_opens_and_closes_even_if_OnViewLoaded_does_not_call_its_base_method()
    {
        using var fixture = new FlowFixture(files: new() { ["Scenes/B.scene"] = """{"objects": [{"name": "B", "components": [{"type": "ViewWithoutBaseCall"}]}]}""" }).Launch();
        foreach (var action in (string[])["B", "P", "CLOSE", "A"])
        {
            fixture.Trigger(action);
            fixture.Settle();
        }
        Assert.Equal("loaded focused removed", ViewWithoutBaseCall.Events);
    }

    [Fact]
    public void Queued_actions_run_in_order_each_after_the_previous_view_has_opened()
    {
        using var fixture = new FlowFixture().Launch();
        fixture.TransitionFrames = 5;
        fixture.Trigger("P");
        Assert.False(fixture.Trigger("CLOSE.later"));
        Assert.False(fixture.Trigger("B.later"));
        Assert.False(fixture.Trigger("Q"));                  // dropped, because the flow graph doesn't queue this action
        fixture.Settle();
        Assert.Equal("A blur, P loaded, P open, P close, A focus, A close, B loaded, B open", fixture.TakeEvents());
        Assert.Equal(["P", "CLOSE.later", "B.later"], fixture.Displayed);
    }
}
