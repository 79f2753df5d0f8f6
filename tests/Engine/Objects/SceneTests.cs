namespace Engine.Tests;

public sealed class SceneTests : IDisposable
{
    private sealed class Resident : Component
    {
        public static readonly List<string> Said = [];
        protected override void OnWake() => Said.Add($"{Object.Scene!.Name} wakes, {Objects.FindActive<Resident>().Length} there, {Scene.Active.Name}");
        protected override void OnStart() => Said.Add($"{Object.Scene!.Name} starts");
        protected override void OnDestroyed() => Said.Add($"{Object.Scene!.Name} ends, {Object.Scene.IsLoaded}");
    }

    private readonly TestContent content = new();

    public SceneTests()
    {
        Resident.Said.Clear();
        foreach (var name in (string[])["Bay", "Beach"])
            content.Write($"a/Scenes/{name}.scene.json", $$"""{"objects": [{"name": "{{name}}", "components": [{"type": "Resident"}]}, {"name": "Second", "components": [{"type": "Resident"}]}]}""");
        content.Write("a/Scenes/Build.txt", "Preload\nBay\n");
    }

    public void Dispose() => content.Dispose();

    /// <summary>Popped, it comes anew.</summary>
    private sealed class Balloon : Component
    {
        public static int Popped;
        protected override void OnDestroyed()
        {
            if (++Popped < 100) Objects.New("Balloon").Add<Balloon>();
        }
    }

    [Theory, InlineData(true), InlineData(false)]
    public void What_comes_anew_when_it_goes_lets_the_scene_end(bool isQuit)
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
    public void Who_is_kept_in_the_last_step_of_another_stays()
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
    public void A_scene_alone_takes_the_place_of_all_others()
    {
        using var play = new Play();
        var kept = Objects.New("Kept", Objects.New("Parent").Transform);
        kept.KeepAcrossScenes();
        Scene.LoadNow("1");
        Assert.Null(Objects.Find("Bay"));
        play.Step();
        Assert.Equal(["Bay wakes, 2 there, Bay", "Bay wakes, 2 there, Bay", "Bay starts", "Bay starts"], Resident.Said);
        Assert.Equal((1, null), (Scene.Active.BuildIndex, Objects.Find("Parent")));
        Resident.Said.Clear();

        Scene.LoadNow("Beach");
        play.Step();
        Assert.Equal(["Bay ends, False", "Bay ends, False", "Beach wakes, 2 there, Beach"], Resident.Said[..3]);
        Assert.Same(kept, Objects.Find("Kept"));
        Assert.Equal(["Beach"], Scene.Loaded.Select(scene => scene.Name));
    }

    [Theory, InlineData(false, "Bay"), InlineData(true, "New bay")]
    public void A_scene_that_was_read_ahead_needs_its_file_no_more_until_what_nobody_uses_is_let_go_of(bool isLetGo, string found)
    {
        using var play = new Play();
        Scene.Preload("Bay");
        play.Step();
        if (isLetGo) Resources.UnloadUnused();
        File.WriteAllText(Path.Combine(content.Path, "a/Scenes/Bay.scene.json"), """{"objects": [{"name": "New bay"}]}""");
        Scene.LoadNow("Bay");
        play.Step();
        Assert.NotNull(Objects.Find(found));
    }

    [Fact]
    public void Two_scenes_of_one_name_stand_side_by_side_and_end_by_themselves()
    {
        using var play = new Play();
        var home = Scene.Active;
        var first = play.Load("Bay", LoadMode.Additive);
        var second = play.Load("Bay", LoadMode.Additive);
        Assert.Same(home, Scene.Active);
        Assert.Equal(4, Objects.FindActive<Resident>().Length);

        var unload = Scene.Unload(first);
        Assert.Equal((false, false, 2), (first.IsLoaded, unload.IsDone, Objects.FindActive<Resident>().Length));
        Assert.Equal(2, first.Roots.Count);                 // they work until the frame ends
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
    public void A_scene_that_is_missing_or_broken_leaves_everything_as_it_is()
    {
        using var play = new Play().ExpectErrors();
        content.Write("a/Scenes/Torn.scene.json", """{"objects": [{"name": """);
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
