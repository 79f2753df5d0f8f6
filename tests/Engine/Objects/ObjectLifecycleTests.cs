/*
 * Checks the order of component lifecycle calls, how copying treats references, and what remains
 * usable after destruction. Recorder overrides the lifecycle methods and sends them through
 * Record, which stores the name and then runs an optional Handler; the handlers let tests change
 * the object tree in the middle of a call. Waking and enabling happen as soon as an object is
 * active, while start, update and Objects.Destroy take effect in play.Step, so the placement of
 * the steps decides what a test sees.
 */
namespace Engine.Tests;

public sealed class ObjectLifecycleTests
{
    private sealed class Recorder : Component
    {
        public readonly List<string> Events = [];
        [Authored] public string Title = "";
        /// <summary>
        /// Authored, so copying carries it over; the copy tests use it to see where a reference
        /// ends up.
        /// </summary>
        [Authored] public Recorder? Friend;
        public Action<string>? Handler;

        private void Record(string name)
        {
            // The name is stored first because Handler may destroy the object and cause nested
            // Record calls, which must appear after this one.
            Events.Add(name);
            Handler?.Invoke(name);
        }

        protected override void OnWake() => Record("wake");
        protected override void OnEnabled() => Record("enabled");
        protected override void OnStart() => Record("start");
        protected override void Update() => Record("update");
        protected override void OnDisabled() => Record("disabled");
        protected override void OnDestroyed() => Record("destroyed");
    }

    [Fact]
    public void Lifecycle_methods_are_called_in_order()
    {
        using var play = new Play();
        var recorder = Objects.New("Desk").Add<Recorder>();
        // Both calls have already run inside Add; "start" waits for the first step, just before
        // the first update.
        Assert.Equal(["wake", "enabled"], recorder.Events);

        play.Step(2);
        recorder.Object.SetActive(false);
        play.Step();
        recorder.Object.SetActive(true);
        // Only schedules the destruction, so the object gets one more update in the next step
        // before it is disabled and destroyed.
        Objects.Destroy(recorder.Object);
        Assert.True(recorder != null);

        play.Step();
        Assert.Equal(["wake", "enabled", "start", "update", "update", "disabled", "enabled", "update", "disabled", "destroyed"], recorder!.Events);
        Assert.True(recorder == null);
        Assert.Throws<MissingObjectException>(() => recorder!.Transform);
    }

    [Fact]
    public void Copied_object_keeps_its_field_values_and_refers_to_its_own_children()
    {
        using var play = new Play();
        var original = Objects.New("Pair").Add<Recorder>();
        var child = Objects.New("Child", original.Transform).Add<Recorder>();
        original.Title = "mine";
        original.Friend = child;
        child.Friend = original;

        // Copying a component copies its object with the children and returns the matching
        // component of the copy.
        var copy = Objects.Copy(original);

        Assert.Equal("Pair(Clone)", copy.Name);
        Assert.Equal("mine", copy.Title);
        Assert.Same(copy.Transform.Child(0).Object.Get<Recorder>(), copy.Friend);
        Assert.Same(copy, copy.Friend!.Friend);
        // The copy wakes by itself and has its own list; had Events been carried over, there would
        // be four entries.
        Assert.Equal(["wake", "enabled"], copy.Events);
    }

    [Fact]
    public void Copy_leaves_out_children_marked_with_KeepOutOfCopies()
    {
        using var play = new Play();
        var desk = Objects.New("Desk").Add<Recorder>();
        var mark = Objects.New("Mark", desk.Transform).KeepOutOfCopies();
        var page = Objects.New("Page", mark.Transform).Add<Recorder>();
        var added = Objects.New("Added", desk.Transform).Add<Recorder>();
        (desk.Friend, added.Friend) = (page, desk);

        var copy = Objects.Copy(desk);
        // The target was under Mark and was not copied, so the reference is cleared rather than
        // left on the original.
        Assert.Null(copy.Friend);
        Assert.Same(copy, Assert.Single(copy.Transform.Children).Object.Get<Recorder>()!.Friend);
        // KeepOutOfCopies does not prevent copying the object itself.
        Assert.Single(Objects.Copy(mark).Transform.Children);

        added.Friend = page;
        // Copying Added alone leaves page outside the copied tree, and such references still point
        // to the original.
        Assert.Same(page, Objects.Copy(added).Friend);
    }

    [Fact]
    public void Lifecycle_methods_can_deactivate_and_destroy_their_own_object()
    {
        using var play = new Play();
        var shy = Objects.New("Shy");
        shy.SetActive(false);
        var recorder = shy.Add<Recorder>();
        recorder.Handler = name =>
        {
            // Deactivating during "wake" cancels the enabling that would follow, so neither
            // "enabled" nor "disabled" is recorded.
            if (name == "wake") shy.SetActive(false);
            if (name == "update") Objects.DestroyNow(shy);
        };
        shy.SetActive(true);
        Assert.Equal(["wake"], recorder.Events);

        shy.SetActive(true);
        // All the remaining events fall in the first step, since the update handler destroys the
        // object immediately; the other two steps add nothing.
        play.Step(3);
        Assert.Equal(["wake", "enabled", "start", "update", "disabled", "destroyed"], recorder.Events);
    }

    [Fact]
    public void Destroying_objects_during_activation_does_not_skip_other_objects()
    {
        using var play = new Play();
        var parent = Objects.New("Parent");
        // Keeps the children from waking in Add, so that the handlers are in place before the
        // single activation below.
        parent.SetActive(false);
        var children = Enumerable.Range(0, 4)
            .Select(i => Objects.New(i.ToString(), parent.Transform).Add<Recorder>())
            .ToArray();
        var part = children[2].Object.Add<Recorder>();
        children[0].Handler = name => Objects.DestroyNow(name == "wake" ? children[0].Object : null);
        children[2].Handler = name =>
        {
            if (name == "wake") Objects.DestroyNow(children[2]);
            if (name == "destroyed") Objects.DestroyNow(children[2].Object);
        };
        children[3].Handler = name => Objects.DestroyNow(name == "destroyed" ? parent : null);

        parent.SetActive(true);
        Assert.Equal(["wake", "destroyed"], children[0].Events);
        Assert.Equal(["wake", "enabled"], children[1].Events);
        // Destroyed while waking, so it was never enabled and gets no "disabled" either.
        Assert.Equal(["wake", "destroyed"], children[2].Events);
        Assert.Equal([], part.Events);
        Assert.Equal(["wake", "enabled"], children[3].Events);

        // Recorder 3 destroys the parent from its own "destroyed" call, which takes recorder 1
        // along. Recorders 0 and 2 were already gone, so each list holds the event exactly once.
        Objects.DestroyNow(children[3]);
        foreach (var child in children) Assert.Single(child.Events, "destroyed");
        Assert.True(parent == null);
    }

    [Fact]
    public void Using_a_destroyed_object_throws_a_MissingObjectException()
    {
        using var play = new Play();
        var gone = Objects.New("Gone").Add<Recorder>();
        var transform = gone.Transform;
        // Reading the position works while the object lives, so the later exception comes from its
        // destruction.
        _ = transform.Position;
        Objects.DestroyNow(gone.Object);
        var other = Objects.New("Other").Transform;
        Action[] uses =
        [
            () => _ = transform.Position,
            () => gone.Object.SetActive(false),
            () => gone.StartTask(Array.Empty<int>().GetEnumerator()),
            () => other.SetParent(transform)
        ];
        foreach (var use in uses) Assert.Throws<MissingObjectException>(use);
        // A component missing from a live object is a different error, and its message names both
        // the object and the type.
        Assert.Equal("Other does not have a Recorder.", Assert.Throws<MissingComponentException>(() => other.Object.Need<Recorder>()).Message);
    }

    [Fact]
    public void Reference_to_a_destroyed_component_keeps_no_other_objects_in_memory()
    {
        using var play = new Play();
        var (part, rest) = Make();
        // Make uses the deferred Destroy, so Furniture is released only once steps have run.
        play.Step(2);
        GC.Collect();
        Assert.False(rest.TryGetTarget(out _));
        GC.KeepAlive(part);

        // Inlining could leave a reference to Furniture in the caller's frame and make the
        // collection check fail.
        [System.Runtime.CompilerServices.MethodImpl(System.Runtime.CompilerServices.MethodImplOptions.NoInlining)]
        static (Component, WeakReference<SceneObject>) Make()
        {
            var part = Objects.New("House").Add<Recorder>();
            var rest = Objects.New("Furniture", part.Transform);
            Objects.Destroy(part.Object);
            return (part, new(rest));
        }
    }
}
