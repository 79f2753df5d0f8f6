using Kestry.Animations;
using Kestry.Animations.Behaviours;
using Kestry.Animations.Events;
using Kestry.Events;

namespace Kestry.Tests.Media;

/// <summary>Tests extensions of the animator: behaviours of its states, and temporary overrides of its clips.</summary>
public sealed class AnimatorComponentTests : IDisposable
{
    private readonly TestContent _content = new();
    private readonly Play _play = new();

    public AnimatorComponentTests()
    {
        foreach (var (name, height) in (ReadOnlySpan<(string, int)>)[("Low", 1), ("High", 2), ("Higher", 3), ("Aside", 4)])
            _content.Write($"test/{name}.asset.json", $$"""{"type": "Clip", "Length": 1, "Loops": true, "Tracks": [{"Path": "", "Property": "position", "keys": [[0, 0, {{height}}, 0]]}]}""");
        _content.Write("test/Toy.asset.json", """{"type": "Controller", "clips": ["Low", "High"], "Layers": [{"States": {"Down": {"Clip": "Low"}, "Up": {"Clip": "High"}}}]}""");
    }

    private Animator New(string controller)
    {
        var animator = Objects.New("Toy").Add<Animator>();
        animator.Controller = Resources.Load<Controller>(controller);
        _play.Step();
        return animator;
    }

    public void Dispose()
    {
        _play.Dispose();
        _content.Dispose();
    }

    // ---- Behaviours ----

    [Theory]
    [InlineData("", "0 1 2 3 4")]
    [InlineData("\"_iterationInterval\": 2", "0 2 4")]
    [InlineData("\"_isOneShot\": true", "0")]
    [InlineData("\"_useParameter\": true, \"_parameterName\": \"Wind\", \"_parameterMaximum\": 1", "0 1")]
    public void AnimatorMoment_is_triggered_once_in_each_loop_that_meets_its_conditions(string settings, string loops)
    {
        _content.Write("test/Mill.asset.json", """
            {"type": "Controller", "clips": ["Low"], "Floats": {"Wind": 0}, "Layers": [{"States": {"Turning": {"Clip": "Low", "Behaviours":
              [{"type": "AnimatorMoment", "_id": "Creak", "_normalizedTime": 0.5, SETTINGS}]}}}]}
            """.Replace("SETTINGS", settings));
        var mill = New("Mill");
        var (moment, iterations, looped) = (AnimatorBehaviour.Find<AnimatorMoment>(mill, "creak")!, new List<int>(), 0);
        moment.Triggered += (sender, args) =>
        {
            Assert.True(args.Animator == mill && args.StateInfo.Is("Turning"));
            Assert.True(args.StateInfo.NormalizedTime % 1 is >= 0.5f and < 0.6f);
            iterations.Add(sender.Iteration);
        };
        moment.Looped += (_, _) => looped++;
        _play.StepFor(1.8f);
        mill.SetFloat("Wind", 1);
        _play.StepFor(2.9f);
        Assert.Equal(loops, string.Join(" ", iterations));
        Assert.Equal(4, looped);
    }

    [Fact]
    public void AnimatorMoment_at_the_end_of_a_non_looping_clip_is_triggered_once()
    {
        _content.Write("test/Wave.asset.json", """{"type": "Clip", "Length": 0.5}""");
        _content.Write("test/Hand.asset.json", """
            {"type": "Controller", "clips": ["Wave"], "Layers": [{"States": {"Waving": {"Clip": "Wave", "Behaviours": [{"type": "AnimatorMoment", "_id": "Down", "_normalizedTime": 0.999}]}}}]}
            """);
        var hand = New("Hand");
        int fired = 0;
        AnimatorBehaviour.Find<AnimatorMoment>(hand, "Down")!.Triggered += (_, _) => fired++;
        _play.StepFor(2);
        Assert.Equal(1, fired);
    }

    private sealed class RecordingStateEventHandler : AnimatorStateEventHandler
    {
        public readonly List<string> Events = [];

        protected override void OnStateEntered(IAnimatorBehaviour sender, IAnimatorStateEventArgs args) =>
            Events.Add($"{sender.ID} entered");

        protected override void OnStateExited(IAnimatorBehaviour sender, IAnimatorStateEventArgs args) =>
            Events.Add($"{sender.ID} left");

        protected override void OnStateIK(IAnimatorBehaviour sender, IAnimatorStateEventArgs args) =>
            Events.Add("ik");

        protected override void OnStateMoved(IAnimatorBehaviour sender, IAnimatorStateEventArgs args) =>
            Events.Add("moved");

        protected override void OnStateUpdated(IAnimatorBehaviour sender, IAnimatorStateEventArgs args) =>
            Events.Add("updated");

        protected override void OnStateMachineEntered(IAnimatorBehaviour sender, IAnimatorStateMachineEventArgs args) =>
            Events.Add("group entered");

        protected override void OnStateMachineExited(IAnimatorBehaviour sender, IAnimatorStateMachineEventArgs args) =>
            Events.Add("group left");
    }

    [Fact]
    public void AnimatorStateEventHandler_receives_the_chosen_events_while_enabled()
    {
        _content.Write("test/Entered.asset.json", """{"type": "ScriptableAnimatorStateEvent"}""");
        _content.Write("test/Door.asset.json", """
            {"type": "Controller", "clips": ["Low"], "Layers": [{"States": {"Shut": {}, "Room/Open": {"Clip": "Low", "Behaviours":
              [{"type": "AnimatorStateEventInvoker", "_id": "Door", "_flags": ["OnStateEnter", "OnStateExit", "OnStateMove", "OnStateIK", "OnStateMachineExit"], "_stateEntered": "Entered"},
               {"type": "AnimatorStateEventInvoker", "_id": "DOOR", "_flags": "OnStateUpdate"}]}}}]}
            """);
        _content.Write("test/Hall.scene.json", """
            {"objects": [{"name": "Door", "components": [{"type": "Animator", "Controller": "Door"},
              {"type": "RecordingStateEventHandler", "_behaviourID": "door", "_flags": ["OnStateEnter", "OnStateUpdate", "OnStateMove", "OnStateIK", "OnStateMachineEnter", "OnStateMachineExit"]}]}]}
            """);
        int raised = 0;
        Resources.Load<ScriptableAnimatorStateEvent>("Entered")!.Invoked += args => raised += args!.LayerIndex + 1;
        _play.Load("Hall");
        var (door, handler) = (Objects.FindFirst<Animator>()!, Objects.FindFirst<RecordingStateEventHandler>()!);
        door.Play("Open");
        _play.Step(2);
        door.Play("Shut");
        _play.Step(2);
        Assert.Equal(["Door entered", "moved", "ik", "moved", "ik", "group left"], handler.Events);
        handler.Enabled = false;
        door.Play("Open");
        _play.Step(2);
        Assert.Equal((6, 2), (handler.Events.Count, raised));
    }

    [Fact]
    public void State_behaviours_set_random_parameters_and_invoke_random_events()
    {
        foreach (var name in "ABC") _content.Write($"test/{name}.asset.json", """{"type": "ScriptableAnimatorStateEvent"}""");
        _content.Write("test/Bird.asset.json", """
            {"type": "Controller", "clips": ["Low"], "Ints": {"Song": 0}, "Floats": {"Pitch": 0}, "Triggers": ["Fly", "Hide"], "Layers": [{"States": {"Rest": {}, "Sing": {"Clip": "Low", "Behaviours":
              [{"type": "IntParameterRandomizer", "_flags": "OnStateEnter", "_parameter": "Song", "_minimum": 1, "_maximum": 3},
               {"type": "FloatParameterRandomizer", "_flags": "OnStateExit", "_parameter": "Pitch", "_minimum": 5, "_maximum": 6},
               {"type": "ResetTriggerModifier", "_flags": "OnStateEnter", "_resetAllTriggers": true},
               {"type": "RandomScriptableEventInvoker", "_flags": "OnStateEnter", "_events": ["A", null, "B", "C"]}]}}}]}
            """);
        var bird = New("Bird");
        var (songs, events) = (new HashSet<float>(), new List<string>());
        foreach (var name in (string[])["A", "B", "C"])
            Resources.Load<ScriptableAnimatorStateEvent>(name)!.Invoked += _ => events.Add(name);
        for (int i = 0; i < 60; i++)
        {
            bird.SetTrigger("Fly");
            bird.Play("Sing");
            _play.Step();
            Assert.Equal((0, i > 0), (bird.GetFloat("Fly"), bird.GetFloat("Pitch") is >= 5 and <= 6));
            songs.Add(bird.GetFloat("Song"));
            bird.Play("Rest");
            _play.Step();
        }
        Assert.Equal([1, 2, 3], songs.Order());
        Assert.Equal(60 / 4 * 3, events.Count);             // every fourth time, the turn of null, nothing is raised
        foreach (var round in events.Chunk(3)) Assert.Equal(["A", "B", "C"], round.Order());
    }

    [Fact]
    public void PeriodicTrigger_sets_its_trigger_at_random_intervals()
    {
        _content.Write("test/Frog.asset.json", """{"type": "Controller", "clips": ["Low"], "Triggers": ["Hop"], "Layers": [{"States": {"Rest": {}, "Hopping": {"Clip": "Low"}}}]}""");
        _content.Write("test/Pond.scene.json", """
            {"objects": [{"name": "Frog", "components": [{"type": "Animator", "Controller": "Frog"},
              {"type": "Kestry.Animations.Behaviours.PeriodicTrigger", "_parameter": "Hop", "_minimumInterval": 1, "_maximumInterval": 2}]}]}
            """);
        _play.Load("Pond");
        var frog = Objects.FindFirst<Animator>()!;
        _play.StepUntil(() => frog.GetFloat("Hop") == 1, seconds: 0.1f);
        frog.ResetTrigger("Hop");
        _play.StepFor(0.9f);
        Assert.Equal(0, frog.GetFloat("Hop"));
        _play.StepUntil(() => frog.GetFloat("Hop") == 1, seconds: 1.2f);
    }

    // ---- Snapshots ----

    [Fact]
    public void AnimatorStateSnapshot_restores_the_state_and_time_of_each_layer()
    {
        _content.Write("test/Two.asset.json", """
            {"type": "Controller", "clips": ["Low", "High"], "Layers": [{"States": {"Down": {"Clip": "Low"}, "Up": {"Clip": "High"}}}, {"Name": "Ears", "States": {"Still": {"Clip": "Low"}, "Wag": {"Clip": "High"}}}]}
            """);
        var animator = New("Two");
        var snapshots = new AnimatorStateSnapshotStack(animator);
        Assert.False(snapshots.RestoreState());
        animator.Play("Up", 0, 0.25f);
        animator.Play("Wag", 1, 0.75f);
        _play.Step();
        snapshots.RecordState();
        animator.Play("Down");
        animator.Play("Still", 1);
        _play.StepFor(0.4f);
        Assert.True(snapshots.RestoreState());
        _play.Step();
        Assert.True(animator.Current(0).Is("Up") && animator.Current(1).Is("Wag"));
        Assert.Equal((0.25f, 0.75f), (animator.Current(0).NormalizedTime, animator.Current(1).NormalizedTime));
    }

    // ---- Overrides ----

    [Fact]
    public void AnimatorClipOverrides_can_be_pushed_and_popped_while_their_asset_loads()
    {
        _content.Write("test/AOver.asset.json", """{"type": "OverrideController", "Base": "Toy", "overrides": {"Low": "Higher", "High": "Higher"}}""");
        _content.Write("test/BOver.asset.json", """{"type": "OverrideController", "Base": "Toy", "overrides": {"Low": "Aside"}}""");
        _content.Write("test/A.asset.json", """{"type": "AnimatorClipOverridesAsset", "Controller": "AOver"}""");
        _content.Write("test/B.asset.json", """{"type": "AnimatorClipOverridesAsset", "Controller": "BOver", "IsAdditive": true}""");
        _content.Write("test/Room.scene.json", """
            {"objects": [{"name": "Toy", "active": false, "components": [{"type": "Animator", "Controller": "Toy"}, {"type": "AnimatorClipOverrides", "_animator": "#"}, {"type": "OverrideReferences", "A": "A", "B": "B"}]}]}
            """);
        _play.Load("Room");
        var toy = Scene.Active!.Roots.Single();
        var animator = toy.Get<Animator>()!;
        var overrides = toy.Get<AnimatorClipOverrides>()!;
        var references = toy.Get<OverrideReferences>()!;
        var (a, b) = (references.A, references.B);

        Assert.Null(overrides.PopOverrides());
        overrides.PushOverrides(a);
        _play.Step(5);
        toy.SetActive(true);
        Expect(3, 3);
        overrides.PushOverrides(b);
        _play.Step(5);
        Expect(4, 3);
        Assert.Same(b, overrides.PopOverrides());
        Expect(3, 3);
        overrides.PushOverrides(b);
        overrides.PopOverrides();                           // removes the overrides before their asset is loaded
        _play.Step(5);
        Expect(3, 3);
        overrides.PushOverrides(b);
        overrides.PushOverrides(a);
        _play.Step(5);
        Expect(3, 3);
        overrides.Clear();
        Expect(1, 2);

        void Expect(float down, float up)
        {
            foreach (var (state, height) in (ReadOnlySpan<(string, float)>)[("Down", down), ("Up", up)])
            {
                animator.Play(state);
                _play.Step();
                Assert.Equal(height, animator.Transform.LocalPosition.Y);
            }
        }
    }

    [Fact]
    public void AnimatorControllerOverrides_replaces_and_restores_the_controller()
    {
        _content.Write("test/Other.asset.json", """{"type": "Controller", "clips": ["Aside"], "Layers": [{"States": {"Down": {"Clip": "Aside"}}}]}""");
        _content.Write("test/Room.scene.json", """
            {"objects": [{"name": "Toy", "components": [{"type": "Animator", "Controller": "Toy"}, {"type": "AnimatorControllerOverrides", "_animator": "#"}, {"type": "OverrideReferences",
                "OnPush": [{"target": "#Toy:AnimatorControllerOverrides", "method": "PushOverrides", "argument": "Other"}],
                "OnPop": [{"target": "#Toy:AnimatorControllerOverrides", "method": "PopOverrides"}]}]}]}
            """);
        _play.Load("Room");
        var (animator, references) = (Objects.FindFirst<Animator>()!, Objects.FindFirst<OverrideReferences>()!);
        references.OnPush.Invoke();
        _play.Step(5);
        Assert.Equal(4, animator.Transform.LocalPosition.Y);
        references.OnPop.Invoke();
        _play.Step();
        Assert.Equal(1, animator.Transform.LocalPosition.Y);
    }

    private sealed class OverrideReferences : Component
    {
        [Authored] public AnimatorClipOverridesAssetReference A = null!, B = null!;
        [Authored] public Listeners OnPush = new(), OnPop = new();
    }
}
