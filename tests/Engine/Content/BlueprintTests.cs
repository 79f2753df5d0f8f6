namespace Engine.Tests;

public sealed class BlueprintTests : IDisposable
{
    private sealed class Lamp : Component
    {
        [Authored] private float _power = 1;
        [Authored] public Color Color = Color.White;
        [Authored] public Transform? Shade = null;
        [Authored] public List<Vector3> Spots = [];
        [Authored] public Listeners Lit = new();
        public float Power => _power;
        public int Switched { get; private set; }
        public void Switch(int times) => Switched += times;
    }

    private sealed class Ticket
    {
        [Authored] public string Place = "";
        [Authored] public int Price = 5;
    }

    private struct Seat
    {
        [Authored] public int Row;
        [Authored] public string Name;
        [Authored] public Ticket Ticket;
    }

    private sealed class Carriage : Component
    {
        [Authored] public Seat Seat;
        [Authored] public Ticket Ticket = new() { Place = "Harbour" };
        [Authored] public ColorBlock Lamps;
    }

    /// <summary>Has the same name as a component of the engine.</summary>
    private sealed class TrailRenderer : Component;

    private readonly TestContent _content = new();

    public void Dispose() => _content.Dispose();

    [Fact]
    public void Scene_file_creates_nested_templates_with_changed_fields()
    {
        using var play = new Play();
        _content.Write("room/Props/Lamp.template.json", """
            {"name": "Lamp", "components": [{"type": "Lamp", "_power": 2, "Shade": "#Shade", "Lit": [{"target": "#:Lamp", "method": "Switch", "argument": 3}]}],
             "children": [{"name": "Shade", "position": [0, 2, 0]}]}
            """);
        _content.Write("room/Scenes/Street.scene.json", """
            {"objects": [
                {"name": "Street", "children": [
                    {"name": "First", "template": "Props/Lamp", "position": [1, 0, 0], "set": {":Lamp": {"Color": "FF0000"}, "Shade": {"active": false}}},
                    {"name": "Second", "template": "Props/Lamp", "position": [4, 0, 0], "rotation": 90, "set": {":Lamp": {"Spots": [[1, 2, 3]]}}}]}]}
            """);

        play.Load("Street");

        var first = Objects.Find("First")!.Get<Lamp>()!;
        var second = Objects.Find("Second")!.Get<Lamp>()!;
        Assert.Equal((2, 2), (first.Power, second.Power));
        Assert.Equal((Color.Red, Color.White), (first.Color, second.Color));
        Assert.Same(first.Transform.Child(0), first.Shade);
        Assert.False(first.Shade!.Object.ActiveSelf);
        Assert.True(second.Shade!.Object.ActiveInHierarchy);
        Assert.Equal(new Vector3(4, 2, 0), second.Shade.Position);
        Assert.Equal([new Vector3(1, 2, 3)], second.Spots);
        first.Lit.Invoke();
        Assert.Equal((3, 0), (first.Switched, second.Switched));
    }

    private sealed class Street : Component
    {
        [Authored] public Lamp[] Lamps = [];
        [Authored] public List<SceneObject> Kinds = [];
        [Authored] public AssetReference[] Later = [];
    }

    [Fact]
    public void Asterisk_in_a_content_path_matches_all_files_or_children()
    {
        using var play = new Play();
        foreach (var (room, name) in ((string, string)[])[("town", "Brass"), ("beach", "Shell")])
            _content.Write($"{room}/Props/Lamps/{name}.template.json", $$"""{"name": "{{name}}", "components": [{"type": "Lamp"}]}""");
        _content.Write("town/Scenes/Street.scene.json", """
            {"objects": [{"name": "Street", "components": [{"type": "Street", "Lamps": ["#Posts/*"], "Kinds": ["Props/Lamps/*"], "Later": ["Props/Lamps/*", "Props/None/*"]}],
                "children": [{"name": "Posts", "children": [{"name": "Bin"}, {"template": "Props/Lamps/*", "position": [0, 3, 0], "set": {":Lamp": {"_power": 4}}}]}]}]}
            """);

        play.Load("Street");

        var street = Objects.Find("Street")!.Get<Street>()!;
        var lamps = street.Lamps.Select(static lamp => $"{lamp.Object.Name} {lamp.Power} {lamp.Transform.Position.Y}");
        Assert.Equal(["Brass 4 3", "Shell 4 3"], lamps);
        Assert.Equal(["Brass", "Shell"], street.Kinds.Select(static kind => kind.Name));
        var later = street.Later.Select(static reference => reference.Load<SceneObject>().WaitForCompletion()!);
        Assert.Equal(street.Kinds, later);
    }

    [Theory]
    [InlineData("Props/Lapms", "Props/Lapms\" (is \"Lamps\" meant?)")]
    [InlineData("props/Lamps", "props/Lamps\" (is \"Props\" meant?)")]
    [InlineData("Props/Maps", null)]                        // not logged: no folder has a similar name, so this one may be empty on purpose until files are added
    [InlineData("Props/Lamps/Tall", null)]
    [InlineData("Ships", null)]
    public void Wildcard_for_an_empty_folder_is_logged_if_the_name_is_misspelt(string folder, string? reported)
    {
        using var play = new Play().ExpectErrors();
        _content.Write("town/Props/Lamps/Brass.template.json", """{"name": "Brass"}""");
        _content.Write("town/Props/Tail.template.json", """{"name": "Tail"}""");
        _content.Write("town/Scenes/Street.scene.json", $$"""
            {"objects": [{"name": "Street", "components": [{"type": "Street", "Kinds": ["{{folder}}/*"]}], "children": [{"template": "{{folder}}/*"}]}]}
            """);
        play.Load("Street");
        Assert.Equal(reported is null ? [] : [$"Street: children: there are no files in \"{reported}", $"Street: Street: Kinds: there are no files in \"{reported}"],
            play.LogErrors.Select(static error => error["town/Scenes/Street.scene.json: ".Length..]));
    }

    [Fact]
    public void Invalid_fields_are_logged_with_their_location_and_the_rest_is_loaded()
    {
        using var play = new Play().ExpectErrors();
        _content.Write("room/Scenes/Street.scene.json", """
            {"objects": [{"name": "Odd", "wings": 2, "components": [
                {"type": "Lamp", "_power": "much", "Colour": "FF0000", "Shade": "#Nobody", "Color": "00FF00"}, {"type": "Rocket"}]}]}
            """);

        play.Load("Street");

        Assert.Equal(Color.Green, Objects.Find("Odd")!.Get<Lamp>()!.Color);
        foreach (var part in (string[])["Odd: wings", "Odd: Lamp: _power", "Odd: Lamp: Colour", "Odd: Lamp: Shade", "Rocket"])
            Assert.Contains(play.LogErrors, error => error.Contains("Street.scene.json") && error.Contains(part));
        Assert.Equal(5, play.LogErrors.Count);
    }

    [Theory]
    // The written path lacks the object "Deck". This happens if the path leads into a model, because its hierarchy is
    // not visible in the file.
    [InlineData("Ship/Bulb", "Ship/Deck/Bulb"), InlineData("./Bulb", "./Ship/Deck/Bulb")]
    [InlineData("Ship/Deck/Blub", "Ship/Deck/Bulb"), InlineData("Shpi/Deck/Bulb", "Ship")]
    public void Invalid_object_path_is_logged_with_a_suggestion(string written, string meant)
    {
        using var play = new Play().ExpectErrors();
        _content.Write("room/Scenes/Harbour.scene.json", $$"""
            {"objects": [{"name": "Pier", "components": [{"type": "Lamp", "Shade": "#{{written}}"}], "children": [
                {"name": "Ship", "children": [{"name": "Deck", "children": [{"name": "Bulb"}]}]}]}]}
            """);
        play.Load("Harbour");
        Assert.EndsWith($"there is no \"{written}\" in the file (is \"{meant}\" meant?)", Assert.Single(play.LogErrors));
    }

    [Fact]
    public void Component_with_the_name_of_an_engine_type_needs_its_full_name()
    {
        using var play = new Play();
        _content.Write("room/Scenes/Street.scene.json", """{"objects": [{"name": "Snail", "components": [{"type": "TrailRenderer"}]}]}""");
        play.Load("Street");
        Assert.Equal(["room/Scenes/Street.scene.json: Snail: components: \"TrailRenderer\" means the engine's type; for the app's type write \"Engine.Tests.BlueprintTests.TrailRenderer\""], play.LogLines);
        Assert.NotNull(Objects.Find("Snail")!.Get<Engine.TrailRenderer>());
    }

    private static class Zoo
    {
        public sealed class Keeper : Component;
    }

    private static class Castle
    {
        public sealed class Keeper : Component;
    }

    [Fact]
    public void Ambiguous_component_name_is_logged_with_the_full_names_in_alphabetical_order()
    {
        using var play = new Play().ExpectErrors();
        _content.Write("room/Scenes/Street.scene.json", """{"objects": [{"name": "Gate", "components": [{"type": "Keeper"}]}]}""");
        play.Load("Street");
        Assert.EndsWith("\"Keeper\" may be Engine.Tests.BlueprintTests.Castle.Keeper or Engine.Tests.BlueprintTests.Zoo.Keeper: write the full name", Assert.Single(play.LogErrors));
    }

    [Fact]
    public void Layout_rectangles_of_a_nested_template_can_be_overridden()
    {
        using var play = new Play().ExpectErrors();
        _content.Write("room/UI/Button.template.json", """{"name": "Button", "rect": {"SizeDelta": [10, 20]}, "children": [{"name": "Sign", "rect": {}}, {"name": "Nail"}]}""");
        _content.Write("room/UI/Panel.template.json", """
            {"name": "Panel", "rect": {}, "children": [{"template": "UI/Button", "rect": {"SizeDelta": [30, 40]},
                "set": {"Sign": {"rect": {"SizeDelta": [5, 6]}, "activ": false}, "Nail": {"rect": {}}, "Hook": {}}}]}
            """);
        var button = Objects.Copy(Resources.Load<SceneObject>("UI/Panel")!).Transform.Find("Button")!;
        var sign = (LayoutRect)button.Find("Sign")!;
        Assert.Equal((new Vector2(30, 40), new Vector2(5, 6)), (((LayoutRect)button).SizeDelta, sign.SizeDelta));
        Assert.Collection(play.LogErrors, e => Assert.EndsWith("Panel/Button/Sign: activ: an object has no such field (is \"active\" meant?)", e),
            e => Assert.EndsWith("Panel/Button/Nail: rect: its template has no layout rectangle", e), e => Assert.EndsWith("Panel/Button: set: the template has no object \"Hook\"", e));
    }

    [Fact]
    public void Record_fields_that_a_file_omits_keep_their_inherited_or_default_values()
    {
        using var play = new Play();
        _content.Write("room/Red.template.json", """
            {"name": "Red", "components": [{"type": "Carriage", "Seat": {"Row": 3, "Name": "Window", "Ticket": {"Place": "Hill"}}, "Ticket": {"Price": 7}}]}
            """);
        _content.Write("room/Blue.template.json", """{"name": "Blue", "template": "Red", "set": {":Carriage": {"Seat": {"Row": 4, "Ticket": {"Price": 9}}}}}""");
        Assert.Equal("3 Window Hill 5, Harbour 7", Describe("Red"));
        Assert.Equal("4 Window Hill 9, Harbour 7", Describe("Blue"));
        Assert.Equal("3 Window Hill 5, Harbour 7", Describe("Red"));

        static string Describe(string path)
        {
            var carriage = Objects.Copy(Resources.Load<SceneObject>(path)!).Get<Carriage>();
            var (seat, ticket) = carriage is not null ? (carriage.Seat, carriage.Ticket) : default;
            return $"{seat.Row} {seat.Name} {seat.Ticket.Place} {seat.Ticket.Price}, {ticket.Place} {ticket.Price}";
        }
    }

    [Fact]
    public void Struct_fields_that_a_file_omits_keep_their_default_values()
    {
        using var play = new Play();
        _content.Write("room/Red.template.json", """{"name": "Red", "components": [{"type": "Carriage", "Lamps": {"Normal": "39324A"}}]}""");
        var lamps = Resources.Load<SceneObject>("Red")!.Get<Carriage>()!.Lamps;
        Assert.Equal(ColorBlock.Default, lamps with { Normal = Color.White });
    }

    [Theory]
    [InlineData("../../secret")]
    [InlineData("/etc/hostname")]
    [InlineData("room/../../secret")]
    public void Paths_cannot_leave_the_content_folders(string path)
    {
        File.WriteAllText(Path.Combine(_content.Path, "secret.txt"), "no");
        _content.Write("room/Some.txt", "yes");
        Assert.Equal("yes", Resources.Load<TextAsset>("Some")?.Text);
        Assert.Null(Resources.Load<TextAsset>(path));
    }
}
