/*
 * Drives scene objects through waking, stepping, copying and destruction, and compares what a
 * probe component logged with the exact sequence expected. Diary is that probe: its lifecycle
 * overrides go through Write, which logs the step and then calls an optional hook, so a test can
 * deactivate or destroy objects from inside a running step. Tests open a Play before creating
 * objects and advance time with play.Step, because start, update and deferred destruction wait for
 * a step.
 */
namespace Engine.Tests;

public sealed class LifeTests
{
    private sealed class Diary : Component
    {
        /// <summary>
        /// Not marked Authored, so a copy starts with its own empty log. It stays readable after
        /// the component is destroyed.
        /// </summary>
        public readonly List<string> Said = [];
        [Authored] public string Title = "";
        [Authored] public Diary? Friend;
        public Action<string>? Also;

        private void Write(string what)
        {
            // Log before calling the hook: a hook that destroys the object re-enters Write, and
            // "destroyed" would otherwise land ahead of the step that caused it.
            Said.Add(what);
            Also?.Invoke(what);
        }

        protected override void OnWake() => Write("wake");
        protected override void OnEnabled() => Write("enabled");
        protected override void OnStart() => Write("start");
        protected override void Update() => Write("update");
        protected override void OnDisabled() => Write("disabled");
        protected override void OnDestroyed() => Write("destroyed");
    }

    [Fact]
    public void A_component_lives_through_its_steps_in_order()
    {
        using var play = new Play();
        var diary = Objects.New("Desk").Add<Diary>();
        Assert.Equal(["wake", "enabled"], diary.Said);

        play.Step(2);
        diary.Object.SetActive(false);
        // The object is inactive during this step, so nothing is logged.
        play.Step();
        diary.Object.SetActive(true);
        // Destroy is deferred: the diary still compares as non-null, and the next step runs one
        // more update before "disabled" and "destroyed". Reactivation does not repeat "start".
        Objects.Destroy(diary.Object);
        Assert.True(diary != null);

        play.Step();
        Assert.Equal(["wake", "enabled", "start", "update", "update", "disabled", "enabled", "update", "disabled", "destroyed"], diary!.Said);
        // The reference itself is still set, as reading Said shows; comparison with null reports a
        // destroyed component as null.
        Assert.True(diary == null);
        Assert.Throws<MissingObjectException>(() => diary!.Transform);
    }

    [Fact]
    public void A_copy_takes_what_was_authored_and_refers_to_its_own_parts()
    {
        using var play = new Play();
        var original = Objects.New("Pair").Add<Diary>();
        var child = Objects.New("Child", original.Transform).Add<Diary>();
        original.Title = "mine";
        original.Friend = child;
        child.Friend = original;

        var copy = Objects.Copy(original);

        Assert.Equal("Pair(Clone)", copy.Name);
        Assert.Equal("mine", copy.Title);
        // References inside the copied tree are redirected to the copies, even in this parent and
        // child cycle.
        Assert.Same(copy.Transform.Child(0).Object.Get<Diary>(), copy.Friend);
        Assert.Same(copy, copy.Friend!.Friend);
        Assert.Equal(["wake", "enabled"], copy.Said);
    }

    [Fact]
    public void A_copy_leaves_out_what_a_component_has_made_for_itself()
    {
        using var play = new Play();
        var desk = Objects.New("Desk").Add<Diary>();
        var mark = Objects.New("Mark", desk.Transform).KeepOutOfCopies();
        var page = Objects.New("Page", mark.Transform).Add<Diary>();
        var added = Objects.New("Added", desk.Transform).Add<Diary>();
        (desk.Friend, added.Friend) = (page, desk);

        var copy = Objects.Copy(desk);
        // Page sits under the excluded Mark, so the reference to it becomes null instead of
        // pointing at the original page.
        Assert.Null(copy.Friend);
        Assert.Same(copy, Assert.Single(copy.Transform.Children).Object.Get<Diary>()!.Friend);
        Assert.Single(Objects.Copy(mark).Transform.Children);          // whoever wants it gets it

        added.Friend = page;
        // Here page lies outside the tree being copied, so the reference is kept as it is.
        Assert.Same(page, Objects.Copy(added).Friend);
    }

    [Fact]
    public void Steps_may_deactivate_and_destroy_their_own_object()
    {
        using var play = new Play();
        var shy = Objects.New("Shy");
        // Inactive before Add, so waking waits until the hook is attached.
        shy.SetActive(false);
        var diary = shy.Add<Diary>();
        diary.Also = what =>
        {
            if (what == "wake") shy.SetActive(false);
            if (what == "update") Objects.DestroyNow(shy);
        };
        shy.SetActive(true);
        Assert.Equal(["wake"], diary.Said);

        // Waking happens once, so this activation goes straight to "enabled". The first of the
        // three steps then logs "start" and "update", and DestroyNow adds "disabled" and
        // "destroyed" at once.
        shy.SetActive(true);
        play.Step(3);
        Assert.Equal(["wake", "enabled", "start", "update", "disabled", "destroyed"], diary.Said);
    }

    [Fact]
    public void Who_leaves_while_the_tree_wakes_or_ends_takes_nobody_s_turn()
    {
        using var play = new Play();
        var parent = Objects.New("Parent");
        parent.SetActive(false);
        var children = Enumerable.Range(0, 4).Select(i => Objects.New(i.ToString(), parent.Transform).Add<Diary>()).ToArray();
        var part = children[2].Object.Add<Diary>();
        // Steps other than "wake" pass null, which DestroyNow has to accept.
        children[0].Also = what => Objects.DestroyNow(what == "wake" ? children[0].Object : null);
        children[2].Also = what =>
        {
            // Removes only the component; its own "destroyed" step then removes the whole object,
            // while the parent is still activating its children.
            if (what == "wake") Objects.DestroyNow(children[2]);
            if (what == "destroyed") Objects.DestroyNow(children[2].Object);
        };
        children[3].Also = what => Objects.DestroyNow(what == "destroyed" ? parent : null);

        parent.SetActive(true);
        Assert.Equal(["wake", "destroyed"], children[0].Said);
        Assert.Equal(["wake", "enabled"], children[1].Said);
        Assert.Equal(["wake", "destroyed"], children[2].Said);
        // The second diary on that object was destroyed before its turn to wake, so it logs
        // nothing, not even "destroyed".
        Assert.Equal([], part.Said);
        Assert.Equal(["wake", "enabled"], children[3].Said);

        // The hook destroys the parent while this child is still being destroyed, yet no diary may
        // log "destroyed" twice.
        Objects.DestroyNow(children[3]);
        foreach (var child in children) Assert.Single(child.Said, "destroyed");
        Assert.True(parent == null);
    }

    [Fact]
    public void What_is_destroyed_raises_one_recognisable_error()
    {
        using var play = new Play();
        var gone = Objects.New("Gone").Add<Diary>();
        var transform = gone.Transform;
        _ = transform.Position;
        Objects.DestroyNow(gone.Object);
        var other = Objects.New("Other").Transform;
        foreach (var use in (Action[])[() => _ = transform.Position, () => gone.Object.SetActive(false), () => gone.StartTask(Array.Empty<int>().GetEnumerator()), () => other.SetParent(transform)])
            Assert.Throws<MissingObjectException>(use);
        Assert.Equal("Other does not have a Diary.", Assert.Throws<MissingComponentException>(() => other.Object.Need<Diary>()).Message);
    }

    [Fact]
    public void Whoever_keeps_one_part_of_what_is_gone_keeps_nothing_else()
    {
        using var play = new Play();
        var (part, rest) = Make();
        play.Step(2);
        GC.Collect();
        Assert.False(rest.TryGetTarget(out _));
        // Keeps the destroyed component reachable during the collection; without it, the test
        // could pass simply because nothing was held.
        GC.KeepAlive(part);

        // Not inlined, so no leftover local in the test's own frame can keep Furniture alive.
        [System.Runtime.CompilerServices.MethodImpl(System.Runtime.CompilerServices.MethodImplOptions.NoInlining)]
        static (Component, WeakReference<SceneObject>) Make()
        {
            var part = Objects.New("House").Add<Diary>();
            var rest = Objects.New("Furniture", part.Transform);
            Objects.Destroy(part.Object);
            return (part, new(rest));
        }
    }
}
