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
    private sealed class CallbackObserver(Action<CallbackObserver> callback) : IObserver
    {
        public void OnNotify(ISubject subject, object? args) => callback(this);
    }

    [Fact]
    public void Unregistering_during_a_notification_skips_no_other_observer()
    {
        var subject = new BaseSubject();
        var events = new List<string>();
        bool isFirst = true;
        subject.RegisterObserver(new CallbackObserver(self =>
        {
            events.Add("a");
            if (!isFirst) return;
            isFirst = false;
            subject.NotifyObservers(null);                   // starts another notification during the first one
        }));
        subject.RegisterObserver(new CallbackObserver(self =>
        {
            events.Add("b");
            subject.UnregisterObserver(self);
        }));
        subject.RegisterObserver(new CallbackObserver(_ => events.Add("c")));
        subject.NotifyObservers(null);
        Assert.Equal(["a", "a", "b", "c", "c"], events);
    }

    [Fact]
    public void Exception_in_an_observer_does_not_affect_the_others()
    {
        using var play = new Play().ExpectErrors();
        var subject = new BaseSubject();
        int notifications = 0;
        subject.RegisterObserver(new CallbackObserver(static _ => throw new InvalidOperationException("hiccup")));
        subject.RegisterObserver(new CallbackObserver(_ => notifications++));
        subject.NotifyObservers(null);
        Assert.Equal(1, notifications);
        Assert.Contains("hiccup", Assert.Single(play.LogErrors));
    }

    [Fact]
    public void Observer_is_notified_by_subjects_assigned_in_its_template()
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
    public void Singleton_component_survives_scene_changes_and_is_not_recreated_on_quit()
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
    public void Singleton_component_defined_by_an_app_pauses_with_the_game()
    {
        using var play = new Play();
        _ = GameClock.Instance;
        play.StepFor(1);
        Clock.TimeScale = 0;
        play.StepFor(1);
        Assert.Equal(1, GameClock.Instance.Played, 0.05f);
    }

    [Fact]
    public void Destroying_the_latest_singleton_component_reactivates_the_previous_one()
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

    [Theory, InlineData("Shelf", true), InlineData("Town", false)]             // an object with the same name as its scene is the root of a view
    public void Singleton_component_survives_its_scene_unless_it_is_part_of_a_view(string objectName, bool survives)
    {
        using var content = new TestContent();
        content.Write("a/Scenes/Town.scene.json", $$"""{"objects": [{"name": "Writer", "components": [{"type": "Writer"}]}, {"name": "{{objectName}}", "components": [{"type": "Diary"}]}]}""");
        content.Write("a/Scenes/Beach.scene.json", """{"objects": []}""");
        using var play = new Play();
        play.Load("Town");
        play.Load("Beach");
        Assert.Equal(survives, !Diary.IsInstanceNull);
    }

    [Fact]
    public void Pool_reuses_released_objects_but_not_destroyed_ones()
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
    public void Pool_can_be_filled_while_its_view_is_inactive()
    {
        using var play = new Play();
        var view = Objects.New("Screen");
        view.SetActive(false);
        var pool = Objects.New("Pool", view.Transform).Add<GameObjectPool>();
        pool.Fill(3);
        view.SetActive(true);
        Assert.Equal((true, 3), (pool.Get()!.ActiveInHierarchy, pool.CountAll));
    }

    [Fact]
    public void Instance_cache_replaces_a_copy_that_was_destroyed_with_its_scene()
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
    public void Exception_in_an_error_logger_affects_neither_other_loggers_nor_the_caller()
    {
        using var play = new Play().ExpectErrors();
        var events = new List<string>();
        Tracewell.TracewellLogger += static (tags, _, _) =>
        {
            tags.Clear();
            throw new InvalidOperationException("hiccup");
        };
        Tracewell.TracewellLogger += (tags, message, _) => events.Add($"{string.Join('+', tags)}: {message}");
        Tracewell.LogError("saving, cloud;ui", "no room");
        Assert.Equal(["saving+cloud+ui: no room"], events);
    }

    /// <summary>Releases its object when it is disabled.</summary>
    /// <remarks>The pool also disables each object that is released, so the object is then released twice.</remarks>
    public sealed class Spark : Component
    {
        protected override void OnDisabled() => Get<GameObjectPoolTag>()?.Release();
    }

    private sealed record Card(int Pips);

    [Fact]
    public void Pool_accepts_two_objects_that_are_equal()
    {
        var pool = new Pool<Card>(static () => new(1));
        pool.Release(pool.Get(2));
        Assert.Equal(2, pool.CountInactive);
    }

    [Fact]
    public void Object_that_is_released_twice_is_only_returned_to_the_pool_once()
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
        // The object was already released, for example because its time was up just after a tap.
        Assert.Throws<SystemException>(() => pool.Release(tapped));
    }

    [Fact]
    public void Command_invoker_reverts_the_latest_command_first()
    {
        var lamp = new List<string> { "off" };
        var history = new CommandInvoker();
        foreach (var light in (string[])["dim", "bright"])
        {
            history.Execute(new SetPrivateValueCommand<List<string>, string>(
                lamp, light, () => lamp[0], value => lamp[0] = value!));
        }
        var bright = history.RevertPrevious()!;
        Assert.Equal("dim", lamp[0]);
        history.RevertPrevious();
        Assert.Equal(("off", false, null), (lamp[0], history.HasPrevious, history.RevertPrevious()));
        history.Clear();
        Assert.Equal("receiver", Assert.Throws<ArgumentNullException>(bright.Execute).ParamName);
    }

    public sealed class CountingState : Patterns.States.State
    {
        public int Updates;
        public override void UpdateState() => Updates++;
    }

    [Fact]
    public void State_context_enters_the_next_state_when_the_current_one_is_done()
    {
        using var play = new Play();
        var day = Objects.New("Day").Add<Patterns.States.Context>();
        var (morning, noon) = (day.Object.Add<CountingState>(), day.Object.Add<CountingState>());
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
    public void Event_handlers_of_a_state_can_change_the_current_state()
    {
        using var play = new Play();
        var day = Objects.New("Day").Add<Patterns.States.Context>();
        var morning = day.Object.Add<CountingState>();
        var noon = day.Object.Add<CountingState>();
        var night = day.Object.Add<CountingState>();
        (morning.StateId, noon.StateId, night.StateId) = ("morning", "noon", "night");
        day.States = [morning, noon, night];
        day.SetCurrentState("morning");
        morning.OnStateDone = () => day.SetCurrentState("noon");
        morning.IsDone = true;                               // without a next state, only the handler changes it
        play.Step();
        Assert.Same(noon, day.CurrentState);
        Assert.Equal("morning", day.PreviousStateId);

        morning.OnStateBegin += state => state.IsDone = true;
        morning.NextStateID = "night";
        day.SetCurrentState("morning");
        play.Step();
        Assert.Same(night, day.CurrentState);
    }

    [Fact]
    public void Event_asset_calls_a_handler_component_once_and_only_while_enabled()
    {
        using var content = new TestContent();
        using var play = new Play().ExpectErrors();
        content.Write("a/Ring.asset.json", """{"type": "RingEvent"}""");
        content.Write("a/Door.template.json", """{"name": "Door", "components": [{"type": "DoorKeeper"}, {"type": "RingHandler", "_response": [{"target": "#:DoorKeeper", "method": "Hear"}]}]}""");
        var door = Objects.Copy(Resources.Load<SceneObject>("Door")!);
        var (ring, handler) = (Resources.Load<RingEvent>("Ring")!, door.Get<RingHandler>()!);
        ring.Invoked += static _ => throw new InvalidOperationException("hiccup");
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

    private class Alarm
    {
        public int Sounds;
        public void RingOnce() => Sounds++;
    }

    private sealed class FireAlarm : Alarm
    {
        public void RingTwice() => Sounds += 2;
    }

    [Fact]
    public void MethodInvoker_ignores_methods_that_the_type_argument_lacks()
    {
        var alarm = new FireAlarm();
        MethodInvoker.CallMethodWithNameContaining<Alarm>(alarm, "Ring", null);
        Assert.Equal(1, alarm.Sounds);
        MethodInvoker.CallMethodWithNameContaining(alarm, "Ring", null);
        Assert.Equal(4, alarm.Sounds);
    }

    [Fact]
    public void DynamicColorRamp_changes_only_its_own_material_and_only_while_enabled()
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
