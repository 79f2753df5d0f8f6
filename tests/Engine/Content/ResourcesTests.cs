using System.Runtime.CompilerServices;
using System.Threading;

namespace Engine.Tests;

public sealed class ResourcesTests : IDisposable
{
    private sealed class Recipe : SettingsAsset
    {
        [Authored] public Recipe? Next = null;
        [Authored] public SceneObject? Cake = null;
        [Authored] public AssetReference[] Further = [];
        public string Story = "";
        protected override void OnEnabled() => Story += Resources.Load<Recipe>("Recipes/" + (Name == "Dough" ? "Icing" : "Dough"))?.Name;
    }

    private sealed class Oven : Component
    {
        [Authored] public SceneObject? Bakes = null;
        [Authored] public Listeners Done = new();
        [Authored] public Oven? Next = null;
        [Authored] public AssetReference? Further = null;
        public List<string> Events = [];
        public void Ring(SceneObject? target) => Events.Add(target?.Name ?? "nobody");
        public void Ring(string text) => Events.Add(text);
        public void Follow(AssetReference recipe) => Events.Add(recipe.KeyIsValid ? "recipe" : "nothing");
        public float Heat { get; set; }
        protected override void OnFieldsRestored()
        {
            if (Next is null) throw new InvalidOperationException("no next");
        }
    }

    private readonly TestContent _content = new();

    public void Dispose() => _content.Dispose();

    [Fact]
    public void Settings_that_refer_to_each_other_are_loaded_once()
    {
        using var play = new Play();
        _content.Write("a/Recipes/Dough.asset.json", """{"type": "Recipe", "Next": "Recipes/Icing"}""");
        _content.Write("a/Recipes/Icing.asset.json", """{"type": "Recipe", "Next": "Recipes/Dough"}""");
        var dough = Resources.Load<Recipe>("Recipes/Dough")!;
        Assert.Same(dough, dough.Next!.Next);
        Assert.Equal(("Icing", "Dough"), (dough.Story, dough.Next.Story));
        Assert.Same(dough, Resources.Load<Recipe>("Recipes/Dough"));
        Assert.Equal(["Dough", "Icing"], Resources.LoadAll<Recipe>("Recipes/").Select(r => r.Name));
    }

    [Fact]
    public void File_that_several_assets_need_is_read_once()
    {
        using var play = new Play();
        int readCount = 0;
        Resources.Register(
            ".cream",
            file =>
            {
                Interlocked.Increment(ref readCount);
                return file;
            },
            static (_, _) => new Recipe());
        _content.Write("a/Recipes/Filling.cream", "");
        foreach (var name in (string[])["Roll", "Cake", "Pie"]) _content.Write($"a/Recipes/{name}.asset.json", """{"type": "Recipe", "Next": "Recipes/Filling"}""");
        var baked = Array.ConvertAll(["Roll", "Cake", "Pie"], static name => Resources.LoadAsync("Recipes/" + name, typeof(Recipe)));
        play.StepUntil(() => Array.TrueForAll(baked, static one => one.IsDone));
        Assert.Single(baked.Select(static one => ((Recipe)one.Asset!).Next).Distinct());
        Assert.Equal(1, readCount);

        Resources.Unload(Resources.Load<Recipe>("Recipes/Filling")!);
        Resources.Load<Recipe>("Recipes/Filling");
        Assert.Equal(2, readCount);
    }

    [Fact]
    public void Asset_reference_reads_its_file_only_when_it_is_loaded()
    {
        using var play = new Play();
        int readCount = 0;
        Resources.Register(
            ".cream",
            file =>
            {
                Interlocked.Increment(ref readCount);
                return file;
            },
            static (_, _) => new Recipe());
        _content.Write("a/Recipes/Filling.cream", "");
        _content.Write("a/Props/Oven.template.json", """{"name": "Oven", "components": [{"type": "Oven", "Next": "#", "Further": "Recipes/Filling"}]}""");
        _content.Write("a/Props/Kitchen.template.json", """{"name": "Kitchen", "children": [{"template": "Props/Oven", "set": {":Oven": {"Further": "Recipes/Filling"}}}]}""");
        _content.Write("a/Recipes/Cake.asset.json", """{"type": "Recipe", "Cake": "Props/Kitchen", "Further": ["Recipes/Filling"]}""");
        var cake = Resources.LoadAsync("Recipes/Cake", typeof(Recipe));
        play.StepUntil(() => cake.IsDone);
        Assert.Equal(0, readCount);
        var filling = ((Recipe)cake.Asset!).Cake!.InChildren<Oven>()!.Further!.Load<Recipe>();
        play.StepUntil(() => filling.IsDone);
        Assert.Equal(1, readCount);
    }

    [Fact]
    public void Template_that_contains_itself_is_an_error_but_does_not_crash()
    {
        using var play = new Play().ExpectErrors();
        _content.Write("a/Props/Box.template.json", """{"name": "Box", "children": [{"template": "Props/Box"}, {"name": "Lid"}]}""");
        var box = Resources.Load<SceneObject>("Props/Box")!;
        Assert.NotNull(box.Transform.Find("Lid"));
        Assert.Contains(play.LogErrors, e => e.Contains("Box.template.json") && e.Contains("contains itself"));
    }

    [Fact]
    public void Template_built_by_code_works_like_a_template_file()
    {
        using var play = new Play();
        int buildCount = 0;
        Resources.Build("Props/Built", () =>
        {
            buildCount++;
            var template = Objects.NewTemplate("Built");
            template.Add<WakeRecorder>();
            Objects.New("Part", template.Transform).Add<WakeRecorder>();
            return template;
        });
        _content.Write("a/Props/Yard.template.json", """{"name": "Yard", "children": [{"template": "Props/Built"}]}""");

        var copy = Objects.Copy(Resources.Load<SceneObject>("Props/Built")!);
        var yard = Objects.Copy(Resources.Load<Transform>("Props/Yard")!);

        Assert.Equal(1, buildCount);
        Assert.False(Resources.Load<SceneObject>("Props/Built")!.Get<WakeRecorder>()!.IsAwake);
        var recorders = copy.AllInChildren<WakeRecorder>().Concat(yard.Object.AllInChildren<WakeRecorder>());
        Assert.All(recorders, recorder => Assert.True(recorder.IsAwake));
        Assert.Equal(2, yard.Object.AllInChildren<WakeRecorder>().Length);
    }

    private sealed class WakeRecorder : Component
    {
        public bool IsAwake { get; private set; }
        protected override void OnWake() => IsAwake = true;
    }

    [Fact]
    public void Events_in_a_scene_file_call_methods_with_arguments_and_log_mistakes()
    {
        using var play = new Play().ExpectErrors();
        _content.Write("a/Scenes/Kitchen.scene.json", """
            {"objects": [{"name": "Oven", "layer": 3, "components": [{"type": "Oven", "Next": "#:Oven", "Bakes": "#Bun", "Done": [
                {"target": "#Oven:Oven", "method": "Ring", "argument": "bell"},
                {"target": "#Oven:Oven", "method": "Ring", "object": "#Bun"},
                {"target": "#Oven:Oven", "method": "Heat", "argument": 3},
                {"target": "#Bun", "method": "SetActive", "argument": false},
                {"target": "#Oven:Oven", "method": "Follow", "argument": "Recipes/Pie"},
                {"target": "#Oven:Oven", "method": "Follow", "argument": "Recipes/Nowhere"},
                {"target": "#Oven:Oven", "method": "Rang"},
                {"target": "#Oven:Oven", "method": "Heat", "argument": "high"},
                {"target": "#Oven:Oven", "method": "Heat"},
                {"target": "#Nobody", "method": "Ring"}]}]},
             {"name": "Bun"},
             {"name": "Cold", "components": [{"type": "Oven"}]}, {"name": "Last"}]}
            """);
        _content.Write("a/Recipes/Pie.asset.json", """{"type": "Recipe"}""");
        play.Load("Kitchen");
        var oven = Objects.Find("Oven")!.Get<Oven>()!;
        oven.Done.Invoke();
        Assert.Equal(["bell", "Bun", "recipe"], oven.Events);
        Assert.Equal((3f, false), (oven.Heat, oven.Bakes!.ActiveSelf));
        Assert.NotNull(Objects.Find("Last"));
        string[] expected =
        [
            "Oven: layer: expected a string", "Done: Oven \"Oven\" has no method \"Rang\"", "Done: target: there is no \"Nobody\"", "Done: a call has no target", "\"Follow\": there is no asset \"Recipes/Nowhere\"", "no next",
            "Kitchen.scene.json: Oven: Oven: Done: Oven \"Oven\" has no method \"Heat\" that takes \"high\"; there is Heat(Single)", "\"Heat\" that takes the arguments of this event; there is Heat(Single)"
        ];
        foreach (var part in expected) Assert.Contains(play.LogErrors, error => error.Contains(part));
        Assert.Equal(expected.Length, play.LogErrors.Count);
    }

    [Fact]
    public void Json_file_without_asset_or_template_in_its_name_is_logged_when_loaded()
    {
        using var play = new Play();
        _content.Write("a/Recipes/Pie.asset.json", """{"type": "Recipe"}""");
        _content.Write("a/Recipes/Pie.json", "{}");
        _content.Write("a/Recipes/Roll.json", """{"type": "Recipe"}""");
        _content.Write("a/Props/Bun.json", """{"name": "Bun"}""");
        Assert.Single(Resources.LoadAll<Recipe>("Recipes"));
        var error = Assert.Throws<ArgumentNullException>(static () => Objects.Copy(Resources.Load<SceneObject>("Props/Bun")!));
        Assert.Contains("Cannot copy Resources.Load<SceneObject>(\"Props/Bun\"): it is null", error.Message);
        const string why = "needs \".template\", \".asset\" or \".scene\" before its \".json\"";
        Assert.Equal([$"there is no Recipe \"Recipes/Roll\" (a/Recipes/Roll.json exists, but {why})", $"there is no SceneObject \"Props/Bun\" (a/Props/Bun.json exists, but {why})"], play.LogLines);
    }

    [Fact]
    public void Misspelt_settings_path_is_logged_with_a_suggestion()
    {
        using var play = new Play();
        _content.Write("a/Recipes/Pie.asset.json", """{"type": "Recipe"}""");
        Assert.Null(Resources.Load<Recipe>("Recipes/Pia"));
        Assert.Null(Resources.Load<Recipe>("Recipes/Pie.asset.json"));
        // This is not logged: no file has a similar name, and settings can be optional.
        Assert.Null(Resources.Load<Recipe>("Recipes/Bread"));
        play.Step();
        Assert.Equal(["there is no Recipe \"Recipes/Pia\" (is \"Recipes/Pie\" meant?)", "there is no Recipe \"Recipes/Pie.asset.json\" (is \"Recipes/Pie\" meant?)"], play.LogLines);
    }

    [Fact]
    public void Unused_assets_are_unloaded_but_settings_stay()
    {
        using var play = new Play();
        _content.Write("a/Recipes/Dough.asset.json", """{"type": "Recipe"}""");
        _content.Write("a/Texts/Long.txt", "long");
        _content.Write("a/Texts/Used.txt", "used");
        var used = Resources.Load<TextAsset>("Texts/Used");
        var (text, recipe) = Load();
        var unloading = Resources.UnloadUnused();
        GC.Collect();
        Assert.False(text.TryGetTarget(out _));
        Assert.True(recipe.TryGetTarget(out var kept));
        Assert.Same(kept, Resources.Load<Recipe>("Recipes/Dough"));
        Assert.Same(used, Resources.Load<TextAsset>("Texts/Used"));
        Assert.Equal("long", Resources.Load<TextAsset>("Texts/Long")!.Text);
        play.Step();
        Assert.True(unloading.IsDone);

        [MethodImpl(MethodImplOptions.NoInlining)]
        static (WeakReference<TextAsset>, WeakReference<Recipe>) Load() =>
            (new(Resources.Load<TextAsset>("Texts/Long")!), new(Resources.Load<Recipe>("Recipes/Dough")!));
    }

    [Fact]
    public void Template_with_invalid_UTF8_is_left_out_and_blocks_no_other_file()
    {
        using var play = new Play().ExpectErrors();
        _content.Write("a/Scenes/Kitchen.scene.json", """{"objects": [{"name": "Shelf", "children": [{"template": "Jar"}, {"name": "Spoon"}]}]}""");
        _content.Write("a/Jar.template.json", "");
        File.WriteAllBytes(Path.Combine(_content.Path, "a", "Jar.template.json"), [.. "{\"name\": \"J"u8, 0xFF, .. "r\"}"u8]);
        var jar = Resources.LoadAsync("Jar", typeof(SceneObject));
        Scene.LoadAsync("Kitchen");
        play.Step(3);
        Assert.True(jar.IsDone);
        Assert.Null(jar.Asset);
        Assert.NotNull(Objects.Find("Spoon"));
        Assert.Contains(play.LogErrors, static error => error.Contains("Jar.template.json"));
    }
}
