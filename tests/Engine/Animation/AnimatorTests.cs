namespace Engine.Tests;

public sealed class AnimatorTests : IDisposable
{
    /// <summary>Notes what it hears, and does then what a test wants.</summary>
    public sealed class Diary : Component
    {
        public readonly List<string> Lines = [];
        public Action<string>? Heard { get; set; }

        public void Note(string what)
        {
            Lines.Add(what);
            Heard?.Invoke(what);
        }

        private void OnAnimationClipStart() => Note("start");
        private void OnAnimationClipEnd() => Note("end");
        private void Count(int number) => Note("count " + number);
    }

    public sealed class Reporter : StateBehaviour
    {
        [Authored] public string Id = "";
        private bool isUpdated;

        protected override void Enter(Animator animator, StateInfo state, int layer) => Tell(animator, "enter");
        protected override void Exit(Animator animator, StateInfo state, int layer) => Tell(animator, "exit");
        protected override void MachineEnter(Animator animator, int pathHash) => Tell(animator, "group in");
        protected override void MachineExit(Animator animator, int pathHash) => Tell(animator, "group out");
        protected override void Update(Animator animator, StateInfo state, int layer)
        {
            if (!isUpdated) Tell(animator, "update");
            isUpdated = true;
        }

        private void Tell(Animator animator, string what)
        {
            if (what != "update") isUpdated = false;
            animator.Get<Diary>()?.Note($"{Id} {what}");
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

    private readonly TestContent content = new();
    private readonly Play play = new();

    public AnimatorTests()
    {
        content.Write("room/Open.asset.json", """
            {"type": "Clip", "Length": 1, "Tracks": [{"Path": "Lid", "keys": [[0, 0, 0, 0], [1, 0, 10, 0]]}],
             "Events": [{"Method": "OnAnimationClipStart"}, {"Method": "Count", "Time": 0.5, "Argument": 5}, {"Method": "OnAnimationClipEnd", "Time": 1}]}
            """);
        content.Write("room/Close.asset.json", """{"type": "Clip", "Tracks": [{"Path": "Lid", "keys": [[0, 0, 10, 0], [0.5, 0, 0, 0]]}]}""");
        content.Write("room/Shake.asset.json", """
            {"type": "Clip", "Length": 0.25, "Loops": true, "Tracks": [{"Property": "rotation", "keys": [[0, 0, 0, 20], [0.25, 0, 0, -20]]}], "Events": [{"Method": "OnAnimationClipEnd", "Time": 0.25}]}
            """);
        content.Write("room/Chest.asset.json", Chest);
    }

    public void Dispose()
    {
        play.Dispose();
        content.Dispose();
    }

    private static (Animator Animator, Diary Diary, Transform Lid) MakeChest(string controller = "Chest")
    {
        var chest = Objects.New("Chest");
        var lid = Objects.New("Lid", chest.Transform).Transform;
        var diary = chest.Add<Diary>();
        var animator = chest.Add<Animator>();
        animator.Controller = Resources.Load<Controller>(controller);
        return (animator, diary, lid);
    }

    [Fact]
    public void A_trigger_leads_to_its_state_once_the_other_conditions_hold()
    {
        var (chest, _, lid) = MakeChest();
        chest.SetBool("Locked", true);
        chest.SetTrigger("Open");
        chest.SetTrigger("no such thing");
        play.StepFor(0.5f);
        Assert.True(chest.Current(0).Is("Shut"));

        chest.SetBool("Locked", false);
        play.Step(2);
        Assert.True(chest.InTransition(0) && chest.Current(0).Is("Shut") && chest.Next(0).Is("Base/Open"));
        play.StepFor(0.5f);
        Assert.True(chest.Current(0).Is("Open") && !chest.InTransition(0));
        Assert.InRange(lid.LocalPosition.Y, 3, 7);
        play.StepFor(1);
        Assert.Equal(10, lid.LocalPosition.Y, 3);
        Assert.InRange(chest.Current(0).NormalizedTime, 1.3f, 1.6f);
    }

    [Theory, InlineData(1 / 60f), InlineData(0.3f), InlineData(5f)]
    public void Calls_in_a_clip_come_once_and_in_order_however_long_a_frame_is(float delta)
    {
        var (chest, diary, _) = MakeChest();
        chest.SetTrigger("Open");
        play.StepFor(12, delta);
        Assert.Equal(["shut enter", "open enter", "start", "count 5", "end", "shut exit"], diary.Lines.Where(line => !line.Contains("update")).OrderBy(line => line == "shut exit"));

        diary.Lines.Clear();
        chest.SetTrigger("Shake");
        play.Step();
        diary.Lines.Clear();
        play.StepFor(10, delta);
        Assert.InRange(diary.Lines.Count(line => line == "end"), 39, 60);
    }

    [Fact]
    public void Backwards_the_clip_falls_from_its_last_picture_to_its_start_and_says_so()
    {
        var (chest, diary, lid) = MakeChest();
        chest.Play("Open");
        play.StepFor(3);
        diary.Lines.Clear();
        chest.SetFloat("Speed", -2);
        play.StepFor(0.25f);
        Assert.InRange(lid.LocalPosition.Y, 4, 6);
        play.StepFor(1);
        Assert.Equal(["count 5", "start"], diary.Lines);
        Assert.Equal(0, lid.LocalPosition.Y);
    }

    [Fact]
    public void State_behaviours_hear_each_step_once_and_nothing_after_the_exit()
    {
        var (chest, diary, _) = MakeChest();
        play.Step(2);
        chest.SetTrigger("Open");
        play.StepFor(0.5f);
        chest.SetTrigger("Shake");
        play.Step(2);
        chest.SetTrigger("Close");
        play.StepFor(1);
        Assert.Equal(["shut enter", "shut update", "open enter", "start", "open update", "shut exit",
            "busy group in", "busy enter", "open exit", "busy update", "busy enter", "busy exit", "busy update", "shut enter", "shut update", "busy exit", "busy group out"],
            diary.Lines.Where(line => line is not ("end" or "count 5")));
    }

    [Fact]
    public void Who_is_called_may_play_destroy_and_switch_off()
    {
        var (again, diary, lid) = MakeChest();
        diary.Heard = what =>
        {
            if (what == "end") again.Play("Open");
        };
        var (ended, other, _) = MakeChest();
        other.Heard = what =>
        {
            if (what == "count 5") Objects.DestroyNow(ended.Object);
        };
        again.Play("Open");
        ended.Play("Open");
        play.StepFor(1.05f);
        Assert.InRange(lid.LocalPosition.Y, 0, 1.5f);
        Assert.Equal("count 5", other.Lines[^1]);
        play.StepFor(2);
        Assert.InRange(diary.Lines.Count(line => line == "start"), 3, 4);
    }

    [Fact]
    public void A_state_behaviour_may_end_its_animator_or_give_it_another_controller()
    {
        content.Write("room/Other.asset.json", """{"type": "Controller", "clips": ["Close"], "Layers": [{"States": {"Close": {"Clip": "Close"}}}]}""");
        var (ended, first, _) = MakeChest();
        first.Heard = what =>
        {
            if (what == "open enter") Objects.DestroyNow(ended.Object);
        };
        var (changed, second, lid) = MakeChest();
        second.Heard = what =>
        {
            if (what == "open enter") changed.Controller = Resources.Load<Controller>("Other");
        };
        ended.SetTrigger("Open");
        changed.SetTrigger("Open");
        play.StepFor(1);
        Assert.True(changed.Current(0).Is("Close"));
        Assert.Equal(0, lid.LocalPosition.Y);
        Assert.DoesNotContain("start", first.Lines.Concat(second.Lines));
    }

    [Fact]
    public void Switched_off_it_freezes_and_an_inactive_object_begins_anew()
    {
        var (chest, _, lid) = MakeChest();
        chest.Play("Open");
        play.StepFor(0.5f);
        chest.Enabled = false;
        float height = lid.LocalPosition.Y;
        play.StepFor(1);
        Assert.Equal(height, lid.LocalPosition.Y);
        chest.Enabled = true;
        play.StepFor(0.25f);
        Assert.InRange(lid.LocalPosition.Y, height + 2, height + 3);

        chest.Object.SetActive(false);
        chest.Object.SetActive(true);
        play.Step();
        Assert.True(chest.Current(0).Is("Shut"));
        Assert.Equal(0, lid.LocalPosition.Y);

        chest.KeepStateOnDisable = true;
        chest.Play("Open", normalizedTime: 0.5f);
        play.Step();
        chest.Object.SetActive(false);
        chest.Object.SetActive(true);
        play.Step();
        Assert.True(chest.Current(0).Is("Open"));
        Assert.Equal(5, lid.LocalPosition.Y, 0);
    }

    [Fact]
    public void Stopped_it_stays_until_the_next_wish()
    {
        var (chest, _, lid) = MakeChest();
        chest.Play("Open");
        play.StepFor(0.5f);
        chest.Stop();
        float height = lid.LocalPosition.Y;
        play.StepFor(0.5f);
        Assert.Equal(height, lid.LocalPosition.Y);
        chest.SetTrigger("Close");
        play.StepFor(1);
        Assert.Equal(0, lid.LocalPosition.Y);
    }

    [Fact]
    public void A_state_can_be_noted_down_and_taken_up_again()
    {
        var (chest, _, lid) = MakeChest();
        chest.Play("Open", normalizedTime: 0.25f);
        play.Step();
        Assert.Equal(2.5f, lid.LocalPosition.Y, 3);
        var noted = chest.Current(0);
        chest.Play("Close");
        play.StepFor(0.2f);
        chest.Play(noted.PathHash, 0, noted.NormalizedTime);
        play.Step();
        Assert.Equal((noted.PathHash, noted.NormalizedTime), (chest.Current(0).PathHash, chest.Current(0).NormalizedTime));
        Assert.Equal(2.5f, lid.LocalPosition.Y, 3);
    }

    [Fact]
    public void A_cut_short_fade_goes_on_from_the_pose_on_the_way()
    {
        var (chest, _, lid) = MakeChest();
        chest.Play("Open", normalizedTime: 1);
        play.Step();
        chest.CrossFade("Shut", 0.4f);
        play.StepFor(0.2f);
        float before = lid.LocalPosition.Y;
        chest.CrossFade("Open", 0.4f);
        play.Step();
        Assert.Equal(before, lid.LocalPosition.Y, 0);
        Assert.True(chest.Current(0).Is("Shut") && chest.Next(0).Is("Open"));
    }

    [Theory, InlineData(""), InlineData(", \"PlaysByName\": true, \"Layers\": [{\"States\": {\"Rest\": {}}}]")]
    public void A_controller_that_plays_by_name_takes_clips_into_its_empty_slots(string more)
    {
        content.Write("room/Prop.asset.json", $$"""{"type": "Controller", "clips": ["Close"], "Placeholders": 2{{more}}}""");
        var (prop, diary, lid) = MakeChest("Prop");
        var over = new OverrideController { Base = prop.Controller };
        prop.Controller = over;
        var open = new Clip { Name = "Tap", Length = 0.5f, Tracks = [new("Lid", "position", [0, 0.5f], [default, new(0, 3, 0, 0)])] };
        open.AddStartAndEndEvents();
        play.StepFor(0.2f);
        Assert.True(prop.Current(0).Is("Rest"));

        over["Custom000"] = open;
        prop.Rebind();
        Assert.Equal(2, over.Clips.Count(clip => clip.Name.Contains("Custom")));
        Assert.Contains(open, over.Clips);
        prop.SetTrigger("Custom000");
        play.StepFor(0.7f);
        Assert.Equal(["start", "end"], diary.Lines);
        Assert.Equal((3, 0.5f), (lid.LocalPosition.Y, prop.Current(0).Length));

        // Bound and played within one frame, by a blend.
        over["Custom001"] = open;
        prop.Rebind();
        prop.CrossFade("Custom001", 0.1f);
        play.Step();
        Assert.True(prop.Next(0).Is("Custom001"));
        play.StepFor(1);

        // The same one again, as a loop by its end would.
        prop.Play("Custom000", normalizedTime: 1);
        play.Step();
        prop.SetTrigger("Custom000");
        play.StepFor(0.25f);
        Assert.InRange(lid.LocalPosition.Y, 1, 2);

        var pushed = over.GetAll();
        over["Custom000"] = null;
        play.Step();
        Assert.Equal(0, lid.LocalPosition.Y);
        over.Apply(pushed);
        Assert.Same(open, over["Custom000"]);
    }

    [Fact]
    public void Upper_layers_cover_only_what_their_mask_holds()
    {
        content.Write("room/Two.asset.json", """
            {"type": "Controller", "clips": ["Open", "Shake", "Wave"],
             "Layers": [{"States": {"Open": {"Clip": "Open"}}},
                        {"Name": "Top", "Weight": 0.5, "Mask": ["Lid"], "States": {"Wave": {"Clip": "Wave"}}},
                        {"Name": "More", "IsAdditive": true, "States": {"Wave": {"Clip": "Wave"}}}]}
            """);
        content.Write("room/Wave.asset.json", """{"type": "Clip", "Length": 1, "Tracks": [{"Path": "Lid", "keys": [[0, 0, 20, 0], [1, 0, 30, 0]]}, {"keys": [[0, 5, 0, 0]]}]}""");
        var (chest, _, lid) = MakeChest("Two");
        play.StepFor(2);
        Assert.Equal((10 + 30) / 2 + 10, lid.LocalPosition.Y, 3);
        Assert.Equal(0, chest.Transform.LocalPosition.X);
        chest.SetWeight(1, 0);
        play.Step();
        Assert.Equal(20, lid.LocalPosition.Y, 3);
    }

    [Fact]
    public void Clips_change_sprites_numbers_colours_and_what_is_there()
    {
        content.Write("room/Show.asset.json", """
            {"type": "Clip", "Length": 1, "Tracks": [
                {"Path": "Lid", "Property": "active", "keys": [[0, 1], [0.5, 0]]},
                {"Property": "SpriteRenderer.SortingOrder", "keys": [[0, 0], [1, 8]]},
                {"Property": "alpha", "keys": [[0, 1], [1, 0]]},
                {"Property": "sprite", "Sprites": ["A", "B"], "keys": [[0, 0], [0.5, 1]]}]}
            """);
        foreach (var name in (string[])["A", "B"]) content.Write($"room/{name}.asset.json", """{"type": "Sprite"}""");
        content.Write("room/Shown.asset.json", """
            {"type": "Controller", "clips": ["Show"], "Triggers": ["Go", "Rest"],
             "Layers": [{"States": {"Rest": {}, "Show": {"Clip": "Show"}}, "Transitions": [{"To": "Show", "When": ["Go"], "Over": 0}, {"To": "Rest", "When": ["Rest"], "Over": 0}]}]}
            """);
        var (chest, _, lid) = MakeChest("Shown");
        var picture = chest.Object.Add<SpriteRenderer>();
        chest.SetTrigger("Go");
        play.StepFor(0.25f);
        Assert.Equal(("A", true, 2), (picture.Sprite!.Name, lid.Object.ActiveSelf, picture.SortingOrder));
        play.StepFor(0.5f);
        Assert.Equal(("B", false, 6), (picture.Sprite.Name, lid.Object.ActiveSelf, picture.SortingOrder));
        Assert.Equal(0.25f, picture.Color.A, 1);
        chest.SetTrigger("Rest");
        play.Step();
        Assert.Equal((true, 0, 1f), (lid.Object.ActiveSelf, picture.SortingOrder, picture.Color.A));
        Assert.Null(picture.Sprite);
    }

    [Fact]
    public void A_missing_clip_or_state_is_said_once_and_nobody_hangs()
    {
        play.ExpectErrors();
        content.Write("room/Poor.asset.json", """{"type": "Controller", "Layers": [{"States": {"A": {"Clip": "Nothing"}, "B": {}}, "Transitions": [{"From": "A", "To": "B"}, {"To": "C"}]}]}""");
        var (poor, _, _) = MakeChest("Poor");
        play.StepFor(0.5f);
        Assert.True(poor.Current(0).Is("B"));
        poor.Play("C");
        poor.Play("C");
        poor.CrossFade("", 1);
        Assert.Equal(2, play.LogErrors.Count);
        Assert.Single(play.LogLines, line => line.Contains("\"C\" to play"));
        for (int i = 0; i < 2; i++) MakeChest().Animator.SetTrigger("Opne");
        Assert.Single(play.LogLines, "\"Chest\" has no parameter \"Opne\" (is \"Open\" meant?); it goes on as it is");
        Assert.Empty(Objects.New("Bare").Add<Animator>().Parameters);
    }
}
