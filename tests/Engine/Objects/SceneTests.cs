namespace Engine.Tests;

public sealed class SceneTests : IDisposable
{
    private sealed class Resident : Component
    {
        public static readonly List<string> Events = [];
        protected override void OnWake() =>
            Events.Add($"{Object.Scene!.Name} wakes, {Objects.FindActive<Resident>().Length} there, {Scene.Active.Name}");
        protected override void OnStart() => Events.Add($"{Object.Scene!.Name} starts");
        protected override void OnDestroyed() => Events.Add($"{Object.Scene!.Name} ends, {Object.Scene.IsLoaded}");
    }

    private readonly TestContent _content = new();

    public SceneTests()
    {
        Resident.Events.Clear();
        foreach (var name in (string[])["Bay", "Beach"])
            _content.Write($"a/Scenes/{name}.scene.json", $$"""{"objects": [{"name": "{{name}}", "components": [{"type": "Resident"}]}, {"name": "Second", "components": [{"type": "Resident"}]}]}""");
        _content.Write("a/Scenes/Build.txt", "Preload\nBay\n");
    }

    public void Dispose() => _content.Dispose();

    /// <summary>Creates another balloon when this one is destroyed.</summary>
    private sealed class Balloon : Component
    {
        public static int Popped;
        protected override void OnDestroyed()
        {
            if (++Popped < 100) Objects.New("Balloon").Add<Balloon>();
        }
    }

    [Theory, InlineData(true), InlineData(false)]
    public void Objects_that_recreate_themselves_do_not_keep_a_scene_from_unloading(bool isQuit)
    {
        using var play = new Play();
        Balloon.Popped = 0;
        Objects.New("Balloon").Add<Balloon>();
        play.Step();
        Objects.DestroyNow(Objects.Find("Balloon"));
        Assert.NotNull(Objects.Find("Balloon"));
        if (isQuit) play.Restart();
        else Scene.Unload(Scene.Active);
        play.Step(2);
        Assert.InRange(Balloon.Popped, 2, 3);
        Assert.Null(Objects.Find("Balloon"));
    }

    private sealed class Ferryman : Component
    {
        public SceneObject Passenger { private get; set; } = null!;
        protected override void OnDestroyed() => Passenger.KeepAcrossScenes();
    }

    [Fact]
    public void Object_can_be_kept_across_scenes_while_its_scene_is_being_unloaded()
    {
        using var play = new Play();
        var passenger = Objects.New("Passenger");
        Objects.New("Ferryman").Add<Ferryman>().Passenger = passenger;
        play.Step();
        Scene.Unload(Scene.Active);
        play.Step(2);
        Assert.Null(Objects.Find("Ferryman"));
        Assert.NotNull(Objects.Find("Passenger"));
    }

    [Fact]
    public void Loading_in_single_mode_replaces_all_other_scenes()
    {
        using var play = new Play();
        var kept = Objects.New("Kept", Objects.New("Parent").Transform);
        kept.KeepAcrossScenes();
        Scene.LoadNow("1");
        Assert.Null(Objects.Find("Bay"));
        play.Step();
        Assert.Equal(["Bay wakes, 2 there, Bay", "Bay wakes, 2 there, Bay", "Bay starts", "Bay starts"], Resident.Events);
        Assert.Equal((1, null), (Scene.Active.BuildIndex, Objects.Find("Parent")));
        Resident.Events.Clear();

        Scene.LoadNow("Beach");
        play.Step();
        Assert.Equal(["Bay ends, False", "Bay ends, False", "Beach wakes, 2 there, Beach"], Resident.Events[..3]);
        Assert.Same(kept, Objects.Find("Kept"));
        Assert.Equal(["Beach"], Scene.Loaded.Select(scene => scene.Name));
    }

    [Theory, InlineData(false, "Bay"), InlineData(true, "New bay")]
    public void Preloaded_scene_is_only_read_again_after_unused_content_was_unloaded(bool isUnloaded, string found)
    {
        using var play = new Play();
        Scene.Preload("Bay");
        play.Step();
        if (isUnloaded) Resources.UnloadUnused();
        File.WriteAllText(Path.Combine(_content.Path, "a/Scenes/Bay.scene.json"), """{"objects": [{"name": "New bay"}]}""");
        Scene.LoadNow("Bay");
        play.Step();
        Assert.NotNull(Objects.Find(found));
    }

    [Fact]
    public void Scenes_with_the_same_name_are_unloaded_separately()
    {
        using var play = new Play();
        var home = Scene.Active;
        var first = play.Load("Bay", LoadMode.Additive);
        var second = play.Load("Bay", LoadMode.Additive);
        Assert.Same(home, Scene.Active);
        Assert.Equal(4, Objects.FindActive<Resident>().Length);

        var unload = Scene.Unload(first);
        Assert.Equal((false, false, 2), (first.IsLoaded, unload.IsDone, Objects.FindActive<Resident>().Length));
        Assert.Equal(2, first.Roots.Count);                 // unloaded objects stay until the end of the frame
        play.Step();
        Assert.Equal((true, 0, 2), (unload.IsDone, first.Roots.Count, second.Roots.Count));
        Assert.True(Scene.Unload(first).IsDone);

        Scene.Active = second;
        Objects.New("New");
        Scene.Unload(second);
        play.Step();
        Assert.Null(Objects.Find("New"));
        Assert.Same(home, Scene.Active);
    }

    [Fact]
    public void Loading_a_missing_or_damaged_scene_changes_nothing()
    {
        using var play = new Play().ExpectErrors();
        _content.Write("a/Scenes/Torn.scene.json", """{"objects": [{"name": """);
        var here = Objects.New("Here");
        foreach (var load in (SceneLoad[])[Scene.LoadAsync("Nowhere"), Scene.LoadNow("Torn"), Scene.LoadAsync("Torn"), Scene.LoadAsync("../Bay")])
        {
            play.StepUntil(() => load.IsDone);
            Assert.Null(load.Scene);
        }
        Assert.Same(here, Objects.Find("Here"));
        Assert.Contains(play.LogErrors, error => error.Contains("Torn.scene.json"));
    }
}
