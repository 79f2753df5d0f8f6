using Kestry.Colors;
using Kestry.Commands;
using Kestry.Debugging;
using Kestry.Events;
using Kestry.Patterns.Observer;
using Kestry.Patterns.Pooling;
using Kestry.Patterns.Pooling.Generic;
using Kestry.Patterns.Singleton;
using Kestry.Pausing;
using Kestry.Utilities;

namespace Kestry.Tests;

public sealed class RingEvent : ScriptableEvent<int>;
public sealed class RingHandler : ScriptableEventHandler<int>;

public sealed class DoorKeeper : Component
{
    public int Heard;
    public void Hear(int times) => Heard += times;
}

public sealed class Watchman : Observer
{
    public int Heard;
    public override void OnNotify(ISubject subject, object? args) => Heard++;
}

public sealed class PatternTests
{
    private sealed class Listener(Action<Listener> hear) : IObserver
    {
        public void OnNotify(ISubject subject, object? args) => hear(this);
    }

    [Fact]
    public void Who_leaves_while_news_is_told_costs_nobody_else_the_news()
    {
        var subject = new BaseSubject();
        var heard = new List<string>();
        bool isFirst = true;
        subject.RegisterObserver(new Listener(me =>
        {
            heard.Add("a");
            if (!isFirst) return;
            isFirst = false;
            subject.NotifyObservers(null);                   // news of the news
        }));
        subject.RegisterObserver(new Listener(me =>
        {
            heard.Add("b");
            subject.UnregisterObserver(me);
        }));
        subject.RegisterObserver(new Listener(_ => heard.Add("c")));
        subject.NotifyObservers(null);
        Assert.Equal(["a", "a", "b", "c", "c"], heard);
    }

    [Fact]
    public void Somebody_who_fails_costs_nobody_else_the_news()
    {
        using var play = new Play().ExpectErrors();
        var subject = new BaseSubject();
        int heard = 0;
        subject.RegisterObserver(new Listener(static _ => throw new InvalidOperationException("hiccup")));
        subject.RegisterObserver(new Listener(_ => heard++));
        subject.NotifyObservers(null);
        Assert.Equal(1, heard);
        Assert.Contains("hiccup", Assert.Single(play.LogErrors));
    }

    [Fact]
    public void Who_watches_others_by_the_content_hears_of_them_until_it_is_gone()
    {
        using var content = new TestContent();
        using var play = new Play();
        content.Write("a/Gate.template.json", """{"name": "Gate", "components": [{"type": "Subject"}, {"type": "Watchman", "SubjectsList": [null, "#:Subject"]}]}""");
        var gate = Objects.Copy(Resources.Load<SceneObject>("Gate")!);
        var (subject, watchman) = (gate.Get<Subject>()!, gate.Get<Watchman>()!);
        play.Step();
        subject.NotifyObservers(null);
        Objects.DestroyNow(watchman);
        subject.NotifyObservers(null);
        Assert.Equal(1, watchman.Heard);
    }

    public sealed class Bell : SingletonComponent<Bell>;

    [Fact]
    public void A_singleton_takes_the_object_of_its_name_stays_across_scenes_and_is_not_revived_at_the_end()
    {
        using var play = new Play();
        var tower = Objects.New("Bell");
        Assert.Same(tower, Bell.Instance.Object);
        Scene.Unload(Scene.Active);
        play.Step();
        Assert.False(Bell.IsInstanceNull);
        App.Quitting += () => Objects.DestroyNow(tower);
        App.Quit();
        play.Step();
        Assert.Null(Bell.Instance);
    }

    private sealed class GameClock : SingletonComponent<GameClock>
    {
        public float Played { get; private set; }
        protected override void Update() => Played += Clock.Delta;
    }

    [Fact]
    public void A_game_s_own_clock_stands_still_with_its_world()
    {
        using var play = new Play();
        _ = GameClock.Instance;
        play.StepFor(1);
        Clock.TimeScale = 0;
        play.StepFor(1);
        Assert.Equal(1, GameClock.Instance.Played, 0.05f);
    }

    [Fact]
    public void The_singleton_of_a_scene_that_goes_gives_way_to_the_one_before_it()
    {
        using var play = new Play();
        var town = Objects.New("Town").Transform;
        var first = Objects.New("Bell", town).Add<Bell>();
        Objects.DestroyNow(Objects.New("Chapel").Add<Bell>().Object);
        Assert.Equal((first, town), (Bell.Instance, first.Transform.Parent));
    }

    private sealed class Diary : SingletonComponent<Diary>;

    private sealed class Writer : Component
    {
        protected override void OnWake() => Diary.PrewarmInstance();
    }

    [Theory, InlineData("Shelf", true), InlineData("Town", false)]             // a page is called like its scene
    public void A_singleton_that_is_needed_before_it_wakes_outlives_its_scene_but_not_its_page(string carrier, bool stays)
    {
        using var content = new TestContent();
        content.Write("a/Scenes/Town.scene.json", $$"""{"objects": [{"name": "Writer", "components": [{"type": "Writer"}]}, {"name": "{{carrier}}", "components": [{"type": "Diary"}]}]}""");
        content.Write("a/Scenes/Beach.scene.json", """{"objects": []}""");
        using var play = new Play();
        play.Load("Town");
        play.Load("Beach");
        Assert.Equal(stays, !Diary.IsInstanceNull);
    }

    [Fact]
    public void A_pool_gives_again_what_came_back_but_nothing_that_was_destroyed()
    {
        using var play = new Play();
        var pool = Objects.New("Pool").Add<GameObjectPool>();
        pool.Prefab = Objects.NewTemplate("Bubble");
        var first = pool.Get()!;
        Assert.Equal(("Bubble", true, null), (first.Name, first.ActiveInHierarchy, first.Transform.Parent));
        first.Get<GameObjectPoolTag>()!.Release();
        Assert.False(first.ActiveInHierarchy);
        Assert.Same(first, pool.Get());
        pool.Release(first);
        Objects.DestroyNow(first);
        Assert.True(pool.Get() is { ActiveInHierarchy: true });
        pool.TemporalFill(5, 0.2f);
        play.StepFor(2);
        Assert.Equal(5, pool.CountAll);
    }

    [Fact]
    public void A_pool_may_be_filled_before_its_screen_is_seen()
    {
        using var play = new Play();
        var screen = Objects.New("Screen");
        screen.SetActive(false);
        var pool = Objects.New("Pool", screen.Transform).Add<GameObjectPool>();
        pool.Fill(3);
        screen.SetActive(true);
        Assert.Equal((true, 3), (pool.Get()!.ActiveInHierarchy, pool.CountAll));
    }

    [Fact]
    public void A_copy_that_went_with_its_scene_is_made_anew()
    {
        using var play = new Play();
        using var copies = new InstanceCache<SceneObject>();
        var template = Objects.NewTemplate("Bubble");
        var first = copies.GetInstance(template);
        Assert.Same(first, copies.GetInstance(template));
        Scene.Unload(Scene.Active);
        play.Step();
        Assert.True(copies.GetInstance(template).ActiveInHierarchy);
    }

    [Fact]
    public void Who_fails_to_hear_of_an_error_costs_neither_the_others_the_news_nor_whoever_tells_it_his_work()
    {
        using var play = new Play().ExpectErrors();
        var heard = new List<string>();
        Tracewell.TracewellLogger += static (tags, _, _) =>
        {
            tags.Clear();
            throw new InvalidOperationException("hiccup");
        };
        Tracewell.TracewellLogger += (tags, message, _) => heard.Add($"{string.Join('+', tags)}: {message}");
        Tracewell.LogError("saving, cloud;ui", "no room");
        Assert.Equal(["saving+cloud+ui: no room"], heard);
    }

    /// <summary>Gives itself back when it is switched off, as the pool does with what comes back.</summary>
    public sealed class Spark : Component
    {
        protected override void OnDisabled() => Get<GameObjectPoolTag>()?.Release();
    }

    private sealed record Card(int Pips);

    [Fact]
    public void Two_that_look_the_same_both_come_back()
    {
        var pool = new Pool<Card>(static () => new(1));
        pool.Release(pool.Get(2));
        Assert.Equal(2, pool.CountInactive);
    }

    [Fact]
    public void What_comes_back_twice_is_not_given_to_two()
    {
        using var play = new Play().ExpectErrors();
        var pool = Objects.New("Pool").Add<GameObjectPool>();
        var spark = pool.Get()!;
        spark.Add<Spark>();
        pool.Release(spark);
        Assert.NotSame(pool.Get(), pool.Get());
        Assert.Contains("already released", Assert.Single(play.LogErrors));

        SceneObject tapped = pool.Get()!, other = pool.Get()!;
        pool.Release([tapped, other]);
        Assert.Throws<SystemException>(() => pool.Release(tapped));                // its time is up, too
    }

    [Fact]
    public void What_was_done_last_is_taken_back_first()
    {
        var lamp = new List<string> { "off" };
        var history = new CommandInvoker();
        foreach (var light in (string[])["dim", "bright"]) history.Execute(new SetPrivateValueCommand<List<string>, string>(lamp, light, () => lamp[0], value => lamp[0] = value!));
        var bright = history.RevertPrevious()!;
        Assert.Equal("dim", lamp[0]);
        history.RevertPrevious();
        Assert.Equal(("off", false, null), (lamp[0], history.HasPrevious, history.RevertPrevious()));
        history.Clear();
        Assert.Equal("receiver", Assert.Throws<ArgumentNullException>(bright.Execute).ParamName);
    }

    public sealed class Moment : Patterns.States.State
    {
        public int Updates;
        public override void UpdateState() => Updates++;
    }

    [Fact]
    public void A_moment_that_is_over_gives_way_to_the_one_it_names_but_not_during_the_pause()
    {
        using var play = new Play();
        var day = Objects.New("Day").Add<Patterns.States.Context>();
        var (morning, noon) = (day.Object.Add<Moment>(), day.Object.Add<Moment>());
        (morning.StateId, morning.NextStateID, noon.StateId) = ("morning", "noon", "noon");
        day.States = [morning, null, noon];
        day.SetCurrentState("morning");
        play.Step();
        morning.IsDone = true;
        PauseManager.Instance.Pause();
        play.Step(3);
        Assert.Equal((1, 0), (morning.Updates, noon.Updates));
        PauseManager.Instance.Resume();
        play.Step();
        Assert.Equal((1, 1, "morning"), (morning.Updates, noon.Updates, day.PreviousStateId));
        noon.IsDone = true;
        play.Step();
        Assert.Null(day.CurrentState);
    }

    [Fact]
    public void Who_hears_that_a_moment_ends_or_begins_may_choose_the_next_one()
    {
        using var play = new Play();
        var day = Objects.New("Day").Add<Patterns.States.Context>();
        var (morning, noon, night) = (day.Object.Add<Moment>(), day.Object.Add<Moment>(), day.Object.Add<Moment>());
        (morning.StateId, noon.StateId, night.StateId) = ("morning", "noon", "night");
        day.States = [morning, noon, night];
        day.SetCurrentState("morning");
        morning.OnStateDone = () => day.SetCurrentState("noon");
        morning.IsDone = true;                               // and names none that would follow
        play.Step();
        Assert.Same(noon, day.CurrentState);
        Assert.Equal("morning", day.PreviousStateId);

        morning.OnStateBegin += short_ => short_.IsDone = true;
        morning.NextStateID = "night";
        day.SetCurrentState("morning");
        play.Step();
        Assert.Same(night, day.CurrentState);
    }

    [Fact]
    public void An_event_of_the_content_is_answered_once_and_only_while_somebody_listens()
    {
        using var content = new TestContent();
        using var play = new Play().ExpectErrors();
        content.Write("a/Ring.asset.json", """{"type": "RingEvent"}""");
        content.Write("a/Door.template.json", """{"name": "Door", "components": [{"type": "DoorKeeper"}, {"type": "RingHandler", "_response": [{"target": "#:DoorKeeper", "method": "Hear"}]}]}""");
        var door = Objects.Copy(Resources.Load<SceneObject>("Door")!);
        var (ring, handler) = (Resources.Load<RingEvent>("Ring")!, door.Get<RingHandler>()!);
        ring.Invoked += static _ => throw new InvalidOperationException("somebody else's trouble");
        handler.Enabled = false;
        handler.Event = ring;
        ring.Invoke(1);
        handler.Enabled = true;
        ring.Invoke(10);
        handler.Event = ring;
        ring.Invoke(100);
        door.SetActive(false);
        ring.Invoke(1000);
        Assert.Equal(110, door.Get<DoorKeeper>()!.Heard);
    }

    [Fact]
    public void A_colour_ramp_is_shown_on_a_copy_and_taken_back()
    {
        using var content = new TestContent();
        using var play = new Play();
        content.Write("a/Ramp.asset.json", """{"type": "ColorRampResource", "_gradient": [["000000", 0], ["FFFFFF", 1]], "_textureWidth": 4, "_textureHeight": 2}""");
        content.Write("a/Tab.template.json", """{"name": "Tab", "components": [{"type": "MeshRenderer"}, {"type": "DynamicColorRamp", "_resource": "Ramp"}]}""");
        var template = Resources.Load<SceneObject>("Tab")!;
        var shared = new Material(Shader.TabRamp);
        template.Get<MeshRenderer>()!.SharedMaterial = shared;
        var tab = Objects.Copy(template);
        var renderer = tab.Get<MeshRenderer>()!;
        var ramp = renderer.Material!.Get<Texture>("_RampTex")!;
        Assert.Equal([0, 64, 128, 191, 0, 64, 128, 191], ramp.Pixels.ToArray().Select(pixel => (int)pixel.R));
        Assert.Null(shared.Get<Texture>("_RampTex"));
        tab.SetActive(false);
        Assert.Null(renderer.Material!.Get<Texture>("_RampTex"));
    }
}
