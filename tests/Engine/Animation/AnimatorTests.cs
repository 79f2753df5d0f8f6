namespace Engine.Tests;

public sealed class AnimatorTests : IDisposable
{
    /// <summary>Records clip events and state callbacks, and lets a test react to them.</summary>
    public sealed class EventRecorder : Component
    {
        public readonly List<string> Events = [];
        public Action<string>? OnEvent { get; set; }

        public void Record(string name)
        {
            Events.Add(name);
            OnEvent?.Invoke(name);
        }

        private void OnAnimationClipStart() => Record("start");
        private void OnAnimationClipEnd() => Record("end");
        private void Count(int number) => Record("count " + number);
    }

    public sealed class Reporter : StateBehaviour
    {
        [Authored] public string Id = "";
        private bool _isUpdated;

        protected override void Enter(Animator animator, StateInfo state, int layer) => Report(animator, "enter");
        protected override void Exit(Animator animator, StateInfo state, int layer) => Report(animator, "exit");
        protected override void MachineEnter(Animator animator, int pathHash) => Report(animator, "group in");
        protected override void MachineExit(Animator animator, int pathHash) => Report(animator, "group out");
        protected override void Update(Animator animator, StateInfo state, int layer)
        {
            if (!_isUpdated) Report(animator, "update");
            _isUpdated = true;
        }

        private void Report(Animator animator, string callback)
        {
            if (callback != "update") _isUpdated = false;
            animator.Get<EventRecorder>()?.Record($"{Id} {callback}");
        }
    }

    private const string Chest = """
        {"type": "Controller", "clips": ["Open", "Close", "Shake"], "Floats": {"Speed": 1, "Fill": 0}, "Bools": {"Locked": false}, "Triggers": ["Open", "Close", "Shake"],
         "Layers": [{
            "States": {
                "Shut": {"Behaviours": [{"type": "Reporter", "Id": "shut"}]},
                "Open": {"Clip": "Open", "SpeedBy": "Speed", "Behaviours": [{"type": "Reporter", "Id": "open"}]},
                "Busy/Shake": {"Clip": "Shake"},
                "Busy/Close": {"Clip": "Close"}},
            "Groups": {"Busy": [{"type": "Reporter", "Id": "busy"}]},
            "Transitions": [
                {"To": "Open", "When": ["Open", "!Locked"], "Over": 0.2},
                {"To": "Close", "When": ["Close"], "Over": 0},
                {"To": "Shake", "When": ["Shake"], "Over": 0},
                {"From": "Close", "To": "Shut", "Over": 0.1}]}]}
        """;

    private readonly TestContent _content = new();
    private readonly Play _play = new();

    public AnimatorTests()
    {
        _content.Write("room/Open.asset.json", """
            {"type": "Clip", "Length": 1, "Tracks": [{"Path": "Lid", "keys": [[0, 0, 0, 0], [1, 0, 10, 0]]}],
             "Events": [{"Method": "OnAnimationClipStart"}, {"Method": "Count", "Time": 0.5, "Argument": 5}, {"Method": "OnAnimationClipEnd", "Time": 1}]}
            """);
        _content.Write("room/Close.asset.json", """{"type": "Clip", "Tracks": [{"Path": "Lid", "keys": [[0, 0, 10, 0], [0.5, 0, 0, 0]]}]}""");
        _content.Write("room/Shake.asset.json", """
            {"type": "Clip", "Length": 0.25, "Loops": true, "Tracks": [{"Property": "rotation", "keys": [[0, 0, 0, 20], [0.25, 0, 0, -20]]}], "Events": [{"Method": "OnAnimationClipEnd", "Time": 0.25}]}
            """);
        _content.Write("room/Chest.asset.json", Chest);
    }

    public void Dispose()
    {
        _play.Dispose();
        _content.Dispose();
    }

    private static (Animator Animator, EventRecorder EventRecorder, Transform Lid) MakeChest(string controller = "Chest")
    {
        var chest = Objects.New("Chest");
        var lid = Objects.New("Lid", chest.Transform).Transform;
        var recorder = chest.Add<EventRecorder>();
        var animator = chest.Add<Animator>();
        animator.Controller = Resources.Load<Controller>(controller);
        return (animator, recorder, lid);
    }

    [Fact]
    public void Trigger_waits_until_all_other_conditions_of_its_transition_are_met()
    {
        var (chest, _, lid) = MakeChest();
        chest.SetBool("Locked", true);
        chest.SetTrigger("Open");
        chest.SetTrigger("no such thing");
        _play.StepFor(0.5f);
        Assert.True(chest.Current(0).Is("Shut"));

        chest.SetBool("Locked", false);
        _play.Step(2);
        Assert.True(chest.InTransition(0) && chest.Current(0).Is("Shut") && chest.Next(0).Is("Base/Open"));
        _play.StepFor(0.5f);
        Assert.True(chest.Current(0).Is("Open") && !chest.InTransition(0));
        Assert.InRange(lid.LocalPosition.Y, 3, 7);
        _play.StepFor(1);
        Assert.Equal(10, lid.LocalPosition.Y, 3);
        Assert.InRange(chest.Current(0).NormalizedTime, 1.3f, 1.6f);
    }

    [Fact]
    public void Staggered_state_shows_another_part_of_its_clip_on_each_object()
    {
        _content.Write("room/Bells.asset.json", """{"type": "Controller", "clips": ["Shake"], "Layers": [{"States": {"Ring": {"Clip": "Shake", "IsStaggered": true}}}]}""");
        var bells = Enumerable.Range(0, 5).Select(static _ => MakeChest("Bells").Animator).ToArray();
        _play.Step();
        var times = bells.Select(static bell => bell.Current(0).NormalizedTime % 1).Order().ToArray();
        Assert.All(times.Zip(times.Skip(1)), static pair => Assert.True(pair.Second - pair.First > 0.1f));
    }

    [Theory, InlineData(1 / 60f), InlineData(0.3f), InlineData(5f)]
    public void Clip_events_are_raised_once_and_in_order_at_any_frame_rate(float delta)
    {
        var (chest, recorder, _) = MakeChest();
        chest.SetTrigger("Open");
        _play.StepFor(12, delta);
        Assert.Equal(["shut enter", "open enter", "start", "count 5", "end", "shut exit"], recorder.Events.Where(line => !line.Contains("update")).OrderBy(line => line == "shut exit"));

        recorder.Events.Clear();
        chest.SetTrigger("Shake");
        _play.Step();
        recorder.Events.Clear();
        _play.StepFor(10, delta);
        Assert.InRange(recorder.Events.Count(line => line == "end"), 39, 60);
    }

    [Fact]
    public void Clip_played_backwards_returns_to_its_start_and_raises_its_events_in_reverse()
    {
        var (chest, recorder, lid) = MakeChest();
        chest.Play("Open");
        _play.StepFor(3);
        recorder.Events.Clear();
        chest.SetFloat("Speed", -2);
        _play.StepFor(0.25f);
        Assert.InRange(lid.LocalPosition.Y, 4, 6);
        _play.StepFor(1);
        Assert.Equal(["count 5", "start"], recorder.Events);
        Assert.Equal(0, lid.LocalPosition.Y);
    }

    [Fact]
    public void Speed_of_the_animator_applies_to_clips_and_transitions()
    {
        var (chest, _, lid) = MakeChest();
        chest.Speed = 0.5f;
        chest.SetTrigger("Open");
        _play.StepFor(0.3f);
        Assert.True(chest.InTransition(0));
        _play.StepFor(0.7f);
        Assert.InRange(lid.LocalPosition.Y, 4, 6);
    }

    [Fact]
    public void State_behaviours_receive_each_callback_once_and_none_after_Exit()
    {
        var (chest, recorder, _) = MakeChest();
        _play.Step(2);
        chest.SetTrigger("Open");
        _play.StepFor(0.5f);
        chest.SetTrigger("Shake");
        _play.Step(2);
        chest.SetTrigger("Close");
        _play.StepFor(1);
        Assert.Equal(["shut enter", "shut update", "open enter", "start", "open update", "shut exit",
            "busy group in", "busy enter", "open exit", "busy update", "busy enter", "busy exit", "busy update", "shut enter", "shut update", "busy exit", "busy group out"],
            recorder.Events.Where(line => line is not ("end" or "count 5")));
    }

    [Fact]
    public void Clip_event_handlers_may_restart_or_destroy_the_animator()
    {
        var (restarted, recorder, lid) = MakeChest();
        recorder.OnEvent = name =>
        {
            if (name == "end") restarted.Play("Open");
        };
        var (destroyed, destroyedRecorder, _) = MakeChest();
        destroyedRecorder.OnEvent = name =>
        {
            if (name == "count 5") Objects.DestroyNow(destroyed.Object);
        };
        restarted.Play("Open");
        destroyed.Play("Open");
        _play.StepFor(1.05f);
        Assert.InRange(lid.LocalPosition.Y, 0, 1.5f);
        Assert.Equal("count 5", destroyedRecorder.Events[^1]);
        _play.StepFor(2);
        Assert.InRange(recorder.Events.Count(line => line == "start"), 3, 4);
    }

    [Fact]
    public void State_behaviours_may_destroy_the_animator_or_change_its_controller()
    {
        _content.Write("room/Other.asset.json", """{"type": "Controller", "clips": ["Close"], "Layers": [{"States": {"Close": {"Clip": "Close"}}}]}""");
        var (destroyed, first, _) = MakeChest();
        first.OnEvent = name =>
        {
            if (name == "open enter") Objects.DestroyNow(destroyed.Object);
        };
        var (changed, second, lid) = MakeChest();
        second.OnEvent = name =>
        {
            if (name == "open enter") changed.Controller = Resources.Load<Controller>("Other");
        };
        destroyed.SetTrigger("Open");
        changed.SetTrigger("Open");
        _play.StepFor(1);
        Assert.True(changed.Current(0).Is("Close"));
        Assert.Equal(0, lid.LocalPosition.Y);
        Assert.DoesNotContain("start", first.Events.Concat(second.Events));
    }

    [Fact]
    public void Animator_resumes_when_enabled_again_and_restarts_when_its_object_is_reactivated()
    {
        var (chest, _, lid) = MakeChest();
        chest.Play("Open");
        _play.StepFor(0.5f);
        chest.Enabled = false;
        float height = lid.LocalPosition.Y;
        _play.StepFor(1);
        Assert.Equal(height, lid.LocalPosition.Y);
        chest.Enabled = true;
        _play.StepFor(0.25f);
        Assert.InRange(lid.LocalPosition.Y, height + 2, height + 3);

        chest.Object.SetActive(false);
        chest.Object.SetActive(true);
        _play.Step();
        Assert.True(chest.Current(0).Is("Shut"));
        Assert.Equal(0, lid.LocalPosition.Y);

        chest.KeepStateOnDisable = true;
        chest.Play("Open", normalizedTime: 0.5f);
        _play.Step();
        chest.Object.SetActive(false);
        chest.Object.SetActive(true);
        _play.Step();
        Assert.True(chest.Current(0).Is("Open"));
        Assert.Equal(5, lid.LocalPosition.Y, 0);
    }

    [Fact]
    public void Stopped_animator_keeps_its_pose_until_the_next_trigger()
    {
        var (chest, _, lid) = MakeChest();
        chest.Play("Open");
        _play.StepFor(0.5f);
        chest.Stop();
        float height = lid.LocalPosition.Y;
        _play.StepFor(0.5f);
        Assert.Equal(height, lid.LocalPosition.Y);
        chest.SetTrigger("Close");
        _play.StepFor(1);
        Assert.Equal(0, lid.LocalPosition.Y);
    }

    [Fact]
    public void Progress_of_a_state_can_be_saved_and_restored()
    {
        var (chest, _, lid) = MakeChest();
        chest.Play("Open", normalizedTime: 0.25f);
        _play.Step();
        Assert.Equal(2.5f, lid.LocalPosition.Y, 3);
        var saved = chest.Current(0);
        chest.Play("Close");
        _play.StepFor(0.2f);
        chest.Play(saved.PathHash, 0, saved.NormalizedTime);
        _play.Step();
        var current = chest.Current(0);
        Assert.Equal((saved.PathHash, saved.NormalizedTime), (current.PathHash, current.NormalizedTime));
        Assert.Equal(2.5f, lid.LocalPosition.Y, 3);
    }

    [Fact]
    public void Interrupted_transition_continues_from_the_current_pose()
    {
        var (chest, _, lid) = MakeChest();
        chest.Play("Open", normalizedTime: 1);
        _play.Step();
        chest.CrossFade("Shut", 0.4f);
        _play.StepFor(0.2f);
        float before = lid.LocalPosition.Y;
        chest.CrossFade("Open", 0.4f);
        _play.Step();
        Assert.Equal(before, lid.LocalPosition.Y, 0);
        Assert.True(chest.Current(0).Is("Shut") && chest.Next(0).Is("Open"));
    }

    [Theory, InlineData(""), InlineData(", \"PlaysByName\": true, \"Layers\": [{\"States\": {\"Rest\": {}}}]")]
    public void OverrideController_can_replace_placeholder_clips_and_play_them(string more)
    {
        _content.Write("room/Prop.asset.json", $$"""{"type": "Controller", "clips": ["Close"], "Placeholders": 2{{more}}}""");
        var (prop, recorder, lid) = MakeChest("Prop");
        var overrideController = new OverrideController { Base = prop.Controller };
        prop.Controller = overrideController;
        var open = new Clip { Name = "Tap", Length = 0.5f, Tracks = [new("Lid", "position", [0, 0.5f], [default, new(0, 3, 0, 0)])] };
        open.AddStartAndEndEvents();
        _play.StepFor(0.2f);
        Assert.True(prop.Current(0).Is("Rest"));

        overrideController["Custom000"] = open;
        prop.Rebind();
        Assert.Equal(2, overrideController.Clips.Count(clip => clip.Name.Contains("Custom")));
        Assert.Contains(open, overrideController.Clips);
        prop.SetTrigger("Custom000");
        _play.StepFor(0.7f);
        Assert.Equal(["start", "end"], recorder.Events);
        Assert.Equal((3, 0.5f), (lid.LocalPosition.Y, prop.Current(0).Length));

        // Replaces a placeholder by a clip, and blends to this clip in the same frame.
        overrideController["Custom001"] = open;
        prop.Rebind();
        prop.CrossFade("Custom001", 0.1f);
        _play.Step();
        Assert.True(prop.Next(0).Is("Custom001"));
        _play.StepFor(1);

        // A clip that is triggered again at its end restarts without a blend, like a loop.
        prop.Play("Custom000", normalizedTime: 1);
        _play.Step();
        prop.SetTrigger("Custom000");
        _play.StepFor(0.25f);
        Assert.InRange(lid.LocalPosition.Y, 1, 2);

        var overrides = overrideController.GetAll();
        overrideController["Custom000"] = null;
        _play.Step();
        Assert.Equal(0, lid.LocalPosition.Y);
        overrideController.Apply(overrides);
        Assert.Same(open, overrideController["Custom000"]);
    }

    [Fact]
    public void Upper_layers_affect_only_the_objects_in_their_mask()
    {
        _content.Write("room/Two.asset.json", """
            {"type": "Controller", "clips": ["Open", "Shake", "Wave"],
             "Layers": [{"States": {"Open": {"Clip": "Open"}}},
                        {"Name": "Top", "Weight": 0.5, "Mask": ["Lid"], "States": {"Wave": {"Clip": "Wave"}}},
                        {"Name": "More", "IsAdditive": true, "States": {"Wave": {"Clip": "Wave"}}}]}
            """);
        _content.Write("room/Wave.asset.json", """{"type": "Clip", "Length": 1, "Tracks": [{"Path": "Lid", "keys": [[0, 0, 20, 0], [1, 0, 30, 0]]}, {"keys": [[0, 5, 0, 0]]}]}""");
        var (chest, _, lid) = MakeChest("Two");
        _play.StepFor(2);
        Assert.Equal((10 + 30) / 2 + 10, lid.LocalPosition.Y, 3);
        Assert.Equal(0, chest.Transform.LocalPosition.X);
        chest.SetWeight(1, 0);
        _play.Step();
        Assert.Equal(20, lid.LocalPosition.Y, 3);
    }

    [Fact]
    public void Clips_animate_sprites_numbers_colours_and_whether_objects_are_active()
    {
        _content.Write("room/Show.asset.json", """
            {"type": "Clip", "Length": 1, "Tracks": [
                {"Path": "Lid", "Property": "active", "keys": [[0, 1], [0.5, 0]]},
                {"Property": "SpriteRenderer.SortingOrder", "keys": [[0, 0], [1, 8]]},
                {"Property": "alpha", "keys": [[0, 1], [1, 0]]},
                {"Property": "sprite", "Sprites": ["A", "B"], "keys": [[0, 0], [0.5, 1]]}]}
            """);
        foreach (var name in (string[])["A", "B"]) _content.Write($"room/{name}.asset.json", """{"type": "Sprite"}""");
        _content.Write("room/Shown.asset.json", """
            {"type": "Controller", "clips": ["Show"], "Triggers": ["Go", "Rest"],
             "Layers": [{"States": {"Rest": {}, "Show": {"Clip": "Show"}}, "Transitions": [{"To": "Show", "When": ["Go"], "Over": 0}, {"To": "Rest", "When": ["Rest"], "Over": 0}]}]}
            """);
        var (chest, _, lid) = MakeChest("Shown");
        var renderer = chest.Object.Add<SpriteRenderer>();
        chest.SetTrigger("Go");
        _play.StepFor(0.25f);
        Assert.Equal(("A", true, 2), (renderer.Sprite!.Name, lid.Object.ActiveSelf, renderer.SortingOrder));
        _play.StepFor(0.5f);
        Assert.Equal(("B", false, 6), (renderer.Sprite.Name, lid.Object.ActiveSelf, renderer.SortingOrder));
        Assert.Equal(0.25f, renderer.Color.A, 1);
        chest.SetTrigger("Rest");
        _play.Step();
        Assert.Equal((true, 0, 1f), (lid.Object.ActiveSelf, renderer.SortingOrder, renderer.Color.A));
        Assert.Null(renderer.Sprite);
    }

    [Fact]
    public void Missing_clips_and_states_are_logged_once_and_do_not_block_transitions()
    {
        _play.ExpectErrors();
        _content.Write("room/Poor.asset.json", """{"type": "Controller", "Layers": [{"States": {"A": {"Clip": "Nothing"}, "B": {}}, "Transitions": [{"From": "A", "To": "B"}, {"To": "C"}]}]}""");
        var (animator, _, _) = MakeChest("Poor");
        _play.StepFor(0.5f);
        Assert.True(animator.Current(0).Is("B"));
        animator.Play("C");
        animator.Play("C");
        animator.CrossFade("", 1);
        Assert.Equal(2, _play.LogErrors.Count);
        Assert.Single(_play.LogLines, line => line.Contains("\"C\" to play"));
        for (int i = 0; i < 2; i++) MakeChest().Animator.SetTrigger("Opne");
        Assert.Single(_play.LogLines, "Animator \"Chest\" has no parameter \"Opne\" (is \"Open\" meant?); the call has no effect");
        Assert.Empty(Objects.New("Bare").Add<Animator>().Parameters);
    }
}
