namespace Engine.Tests;

public sealed class LifeTests
{
    private sealed class Diary : Component
    {
        public readonly List<string> Said = [];
        [Authored] public string Title = "";
        [Authored] public Diary? Friend;
        public Action<string>? Also;

        private void Write(string what)
        {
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
        play.Step();
        diary.Object.SetActive(true);
        Objects.Destroy(diary.Object);
        Assert.True(diary != null);

        play.Step();
        Assert.Equal(["wake", "enabled", "start", "update", "update", "disabled", "enabled", "update", "disabled", "destroyed"], diary!.Said);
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
        Assert.Same(copy.Transform.Child(0).Object.Get<Diary>(), copy.Friend);
        Assert.Same(copy, copy.Friend!.Friend);
        Assert.Equal(["wake", "enabled"], copy.Said);
    }

    [Fact]
    public void Steps_may_deactivate_and_destroy_their_own_object()
    {
        using var play = new Play();
        var shy = Objects.New("Shy");
        shy.SetActive(false);
        var diary = shy.Add<Diary>();
        diary.Also = what =>
        {
            if (what == "wake") shy.SetActive(false);
            if (what == "update") Objects.DestroyNow(shy);
        };
        shy.SetActive(true);
        Assert.Equal(["wake"], diary.Said);

        shy.SetActive(true);
        play.Step(3);
        Assert.Equal(["wake", "enabled", "start", "update", "disabled", "destroyed"], diary.Said);
    }
}
