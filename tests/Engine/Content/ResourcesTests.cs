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
        public List<string> Said = [];
        public void Ring(SceneObject? whom) => Said.Add(whom?.Name ?? "nobody");
        public void Ring(string text) => Said.Add(text);
        public void Follow(AssetReference recipe) => Said.Add(recipe.KeyIsValid ? "recipe" : "nothing");
        public float Heat { get; set; }
        protected override void OnFieldsRestored() => Next = Next is null ? throw new InvalidOperationException("no next") : Next;
    }

    private readonly TestContent content = new();

    public void Dispose() => content.Dispose();

    [Fact]
    public void Settings_that_need_each_other_load_once_each()
    {
        using var play = new Play();
        content.Write("a/Recipes/Dough.asset.json", """{"type": "Recipe", "Next": "Recipes/Icing"}""");
        content.Write("a/Recipes/Icing.asset.json", """{"type": "Recipe", "Next": "Recipes/Dough"}""");
        var dough = Resources.Load<Recipe>("Recipes/Dough")!;
        Assert.Same(dough, dough.Next!.Next);
        Assert.Equal(("Icing", "Dough"), (dough.Story, dough.Next.Story));
        Assert.Same(dough, Resources.Load<Recipe>("Recipes/Dough"));
        Assert.Equal(["Dough", "Icing"], Resources.LoadAll<Recipe>("Recipes/").Select(r => r.Name));
    }

    [Fact]
    public void What_several_need_is_read_once()
    {
        using var play = new Play();
        int read = 0;
        Resources.Register(".cream", file => { Interlocked.Increment(ref read); return file; }, static (_, _) => new Recipe());
        content.Write("a/Recipes/Filling.cream", "");
        foreach (var name in (string[])["Roll", "Cake", "Pie"]) content.Write($"a/Recipes/{name}.asset.json", """{"type": "Recipe", "Next": "Recipes/Filling"}""");
        var baked = Array.ConvertAll(["Roll", "Cake", "Pie"], static name => Resources.LoadAsync("Recipes/" + name, typeof(Recipe)));
        play.StepUntil(() => Array.TrueForAll(baked, static one => one.IsDone));
        Assert.Single(baked.Select(static one => ((Recipe)one.Asset!).Next).Distinct());
        Assert.Equal(1, read);

        Resources.Unload(Resources.Load<Recipe>("Recipes/Filling")!);
        Resources.Load<Recipe>("Recipes/Filling");
        Assert.Equal(2, read);
    }

    [Fact]
    public void What_is_only_referred_to_is_read_when_somebody_wants_it()
    {
        using var play = new Play();
        int read = 0;
        Resources.Register(".cream", file => { Interlocked.Increment(ref read); return file; }, static (_, _) => new Recipe());
        content.Write("a/Recipes/Filling.cream", "");
        content.Write("a/Props/Oven.template.json", """{"name": "Oven", "components": [{"type": "Oven", "Next": "#", "Further": "Recipes/Filling"}]}""");
        content.Write("a/Props/Kitchen.template.json", """{"name": "Kitchen", "children": [{"template": "Props/Oven", "set": {":Oven": {"Further": "Recipes/Filling"}}}]}""");
        content.Write("a/Recipes/Cake.asset.json", """{"type": "Recipe", "Cake": "Props/Kitchen", "Further": ["Recipes/Filling"]}""");
        var cake = Resources.LoadAsync("Recipes/Cake", typeof(Recipe));
        play.StepUntil(() => cake.IsDone);
        Assert.Equal(0, read);
        var filling = ((Recipe)cake.Asset!).Cake!.InChildren<Oven>()!.Further!.Load<Recipe>();
        play.StepUntil(() => filling.IsDone);
        Assert.Equal(1, read);
    }

    [Fact]
    public void A_template_within_itself_is_an_error_and_no_crash()
    {
        using var play = new Play().ExpectErrors();
        content.Write("a/Props/Box.template.json", """{"name": "Box", "children": [{"template": "Props/Box"}, {"name": "Lid"}]}""");
        var box = Resources.Load<SceneObject>("Props/Box")!;
        Assert.NotNull(box.Transform.Find("Lid"));
        Assert.Contains(play.LogErrors, e => e.Contains("Box.template.json") && e.Contains("contains itself"));
    }

    [Fact]
    public void Code_builds_templates_as_files_do()
    {
        using var play = new Play();
        int built = 0;
        Resources.Build("Props/Built", () =>
        {
            built++;
            var template = Objects.NewTemplate("Built");
            template.Add<Witness>();
            Objects.New("Part", template.Transform).Add<Witness>();
            return template;
        });
        content.Write("a/Props/Yard.template.json", """{"name": "Yard", "children": [{"template": "Props/Built"}]}""");

        var copy = Objects.Copy(Resources.Load<SceneObject>("Props/Built")!);
        var yard = Objects.Copy(Resources.Load<Transform>("Props/Yard")!);

        Assert.Equal(1, built);
        Assert.False(Resources.Load<SceneObject>("Props/Built")!.Get<Witness>()!.IsAwake);
        Assert.All(copy.AllInChildren<Witness>().Concat(yard.Object.AllInChildren<Witness>()), w => Assert.True(w.IsAwake));
        Assert.Equal(2, yard.Object.AllInChildren<Witness>().Length);
    }

    private sealed class Witness : Component
    {
        public bool IsAwake { get; private set; }
        protected override void OnWake() => IsAwake = true;
    }

    [Fact]
    public void Authored_calls_carry_texts_numbers_and_objects_and_wrong_names_are_told_at_once()
    {
        using var play = new Play().ExpectErrors();
        content.Write("a/Scenes/Kitchen.scene.json", """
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
        content.Write("a/Recipes/Pie.asset.json", """{"type": "Recipe"}""");
        play.Load("Kitchen");
        var oven = Objects.Find("Oven")!.Get<Oven>()!;
        oven.Done.Invoke();
        Assert.Equal(["bell", "Bun", "recipe"], oven.Said);
        Assert.Equal((3f, false), (oven.Heat, oven.Bakes!.ActiveSelf));
        Assert.NotNull(Objects.Find("Last"));
        string[] told =
        [
            "Oven: layer: expected a text", "Done: Oven \"Oven\" has no method \"Rang\"", "Done: target: there is no \"Nobody\"", "Done: a call has no target", "\"Follow\": there is no asset \"Recipes/Nowhere\"", "no next",
            "Kitchen.scene.json: Oven: Oven: Done: Oven \"Oven\" has no method \"Heat\" that takes \"high\"; there is Heat(Single)", "\"Heat\" that takes what this event brings; there is Heat(Single)"
        ];
        foreach (var part in told) Assert.Contains(play.LogErrors, error => error.Contains(part));
        Assert.Equal(told.Length, play.LogErrors.Count);
    }

    [Fact]
    public void What_is_called_as_a_mere_text_is_told_wherever_it_is_missed()
    {
        using var play = new Play();
        content.Write("a/Recipes/Pie.asset.json", """{"type": "Recipe"}""");
        content.Write("a/Recipes/Pie.json", "{}");
        content.Write("a/Recipes/Roll.json", """{"type": "Recipe"}""");
        content.Write("a/Props/Bun.json", """{"name": "Bun"}""");
        Assert.Single(Resources.LoadAll<Recipe>("Recipes"));
        Assert.Contains("Resources.Load<SceneObject>(\"Props/Bun\") is missing", Assert.Throws<ArgumentNullException>(static () => Objects.Copy(Resources.Load<SceneObject>("Props/Bun")!)).Message);
        const string why = "no \".template\", \".asset\" or \".scene\" stands before its \".json\"";
        Assert.Equal([$"there is no Recipe \"Recipes/Roll\" (a/Recipes/Roll.json is there, but {why})", $"there is no SceneObject \"Props/Bun\" (a/Props/Bun.json is there, but {why})"], play.LogLines);
    }

    [Fact]
    public void Settings_whose_path_code_has_misspelt_are_told()
    {
        using var play = new Play();
        content.Write("a/Recipes/Pie.asset.json", """{"type": "Recipe"}""");
        Assert.Null(Resources.Load<Recipe>("Recipes/Pia"));
        Assert.Null(Resources.Load<Recipe>("Recipes/Pie.asset.json"));
        Assert.Null(Resources.Load<Recipe>("Recipes/Bread"));              // who asks may go without
        play.Step();
        Assert.Equal(["there is no Recipe \"Recipes/Pia\" (is \"Recipes/Pie\" meant?)", "there is no Recipe \"Recipes/Pie.asset.json\" (is \"Recipes/Pie\" meant?)"], play.LogLines);
    }

    [Fact]
    public void A_sweep_lets_go_what_nobody_uses_but_settings_stay()
    {
        using var play = new Play();
        content.Write("a/Recipes/Dough.asset.json", """{"type": "Recipe"}""");
        content.Write("a/Texts/Long.txt", "long");
        content.Write("a/Texts/Used.txt", "used");
        var used = Resources.Load<TextAsset>("Texts/Used");
        var (text, recipe) = Load();
        var sweep = Resources.UnloadUnused();
        GC.Collect();
        Assert.False(text.TryGetTarget(out _));
        Assert.True(recipe.TryGetTarget(out var kept));
        Assert.Same(kept, Resources.Load<Recipe>("Recipes/Dough"));
        Assert.Same(used, Resources.Load<TextAsset>("Texts/Used"));
        Assert.Equal("long", Resources.Load<TextAsset>("Texts/Long")!.Text);
        play.Step();
        Assert.True(sweep.IsDone);

        [MethodImpl(MethodImplOptions.NoInlining)]
        static (WeakReference<TextAsset>, WeakReference<Recipe>) Load() =>
            (new(Resources.Load<TextAsset>("Texts/Long")!), new(Resources.Load<Recipe>("Recipes/Dough")!));
    }

    [Fact]
    public void A_template_with_a_spoilt_letter_is_left_out_and_holds_up_nobody()
    {
        using var play = new Play().ExpectErrors();
        content.Write("a/Scenes/Kitchen.scene.json", """{"objects": [{"name": "Shelf", "children": [{"template": "Jar"}, {"name": "Spoon"}]}]}""");
        content.Write("a/Jar.template.json", "");
        File.WriteAllBytes(Path.Combine(content.Path, "a", "Jar.template.json"), [.. "{\"name\": \"J"u8, 0xFF, .. "r\"}"u8]);
        var jar = Resources.LoadAsync("Jar", typeof(SceneObject));
        Scene.LoadAsync("Kitchen");
        play.Step(3);
        Assert.True(jar.IsDone);
        Assert.Null(jar.Asset);
        Assert.NotNull(Objects.Find("Spoon"));
        Assert.Contains(play.LogErrors, static error => error.Contains("Jar.template.json"));
    }
}
