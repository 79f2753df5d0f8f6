namespace Engine.Tests;

public sealed class ValuesTests : IDisposable
{
    [Flags] private enum Taste { None = 0, Sweet = 1, Sour = 2, Salty = 4 }

    private abstract class Shape { [Authored] public float Size = 1; }
    [Known] private sealed class Ball : Shape { [Authored] public bool Bounces; }
    [Known] private sealed class Cube : Shape;

    private sealed class Topping
    {
        [Authored] private string _name = "plain";
        [Authored] public List<int> Grams = [];
        [Authored] public Transform? From = null;
        public string Name => _name;
    }

    private sealed class Cupcake : Component
    {
        [Authored] public int Whole;
        [Authored] public byte Small;
        [Authored] public double Exact;
        [Authored] public float? Perhaps = 3;
        [Authored] public Taste Taste;
        [Authored] public Vector2Int Cell;
        [Authored] public Vector4 Four;
        [Authored] public Quaternion Turn;
        [Authored] public Rect Area;
        [Authored] public Box Room;
        [Authored] public Color Color;
        [Authored] public Color32 Paint;
        [Authored] public LayerMask Mask;
        [Authored] public Curve Rise = Curve.Linear();
        [Authored] public Gradient? Glaze = null;
        [Authored] public int[] Numbers = [];
        [Authored] public Dictionary<string, Vector2> Places = [];
        [Authored] public Dictionary<Taste, Topping> Toppings = [];
        [Authored] public Shape? Shape = null;
        [Authored] public Shape[] Shapes = [];
        [Authored] public AssetReference? Plate = null;
        [Authored] public TextAsset? Story = null;
        [Authored] public List<TextAsset> Stories = [];
        [Authored] private string _secret = "";
        [Authored] public DateTime Eaten;
        [Authored] public TimeSpan Baking;

        [Authored] public Guid Key { get; set; }
        public string Secret => _secret;
    }

    private readonly TestContent _content = new();

    public ValuesTests()
    {
        _content.Write("a/Texts/Story.txt", "once");
        _content.Write("a/Layers.json", """{"Cakes": 8} // a table""");
    }

    public void Dispose() => _content.Dispose();

    private Cupcake Bake(string fields)
    {
        _content.Write("a/Cakes/Cake.template.json", $$"""{"name": "Cake", "components": [{"type": "Cupcake", {{fields}}}], "children": [{"name": "Top"}]}""");
        return Resources.Load<Cupcake>("Cakes/Cake")!;
    }

    [Fact]
    public void All_types_of_values_are_loaded_and_copied_deeply()
    {
        using var play = new Play();
        var template = Bake("""
            "Whole": -3, "Small": 200, "Exact": 0.1, "Perhaps": null, "Taste": ["Sweet", "Salty"], "Cell": [1, -2], "Four": [1, 2, 3, 4],
            "Turn": [0, 90, 0], "Area": [1, 2, 3, 4], "Room": [0, 1, 0, 2, 2, 2], "Color": "FF000080", "Paint": "102030", "Mask": ["Default", "Cakes"],
            "Rise": [[0, 1], [1, 3, 0]], "Glaze": [["FF0000", 0], ["0000FF00", 1]], "Numbers": [1, 2, 3], "Places": {"here": [1, 2]},
            "Toppings": {"Sour": {"_name": "lemon", "Grams": [5, 6], "From": "#Top"}}, "Shape": {"type": "Ball", "Size": 2, "Bounces": true},
            "Shapes": [{"type": "Cube"}, {"type": "Ball"}], "Plate": "Texts/Story", "Story": "Texts/Story", "_secret": "cherry", "Key": "0123456789abcdef0123456789abcdef",
            "Eaten": "2031-12-24", "Baking": "00:20:00"
            """);
        var copy = Objects.Copy(template);
        foreach (var cake in (Cupcake[])[template, copy])
        {
            Assert.Equal(
                (-3, (byte)200, 0.1, null, Taste.Sweet | Taste.Salty),
                (cake.Whole, cake.Small, cake.Exact, cake.Perhaps, cake.Taste));
            Assert.Equal(
                (new(1, -2), new(1, 2, 3, 4), new(1, 2, 3, 4), new Box(Vector3.UnitY, new(2))),
                (cake.Cell, cake.Four, cake.Area, cake.Room));
            Assert.True(Vector3.Distance(Vector3.UnitX, Vector3.Transform(Vector3.UnitZ, cake.Turn)) < 1e-5f);
            Assert.Equal(
                (new Color(1, 0, 0, 128 / 255f), new Color32(16, 32, 48, 255), 1 | 1 << 8),
                (cake.Color, cake.Paint, cake.Mask.Bits));
            Assert.Equal((2f, new Color(0.5f, 0, 0.5f, 0.5f)), (cake.Rise.At(0.5f), cake.Glaze!.At(0.5f)));
            Assert.Equal([1, 2, 3], cake.Numbers);
            Assert.Equal(new Vector2(1, 2), cake.Places["here"]);
            var lemon = cake.Toppings[Taste.Sour];
            Assert.Equal(("lemon", 11, cake.Transform.Child(0)), (lemon.Name, lemon.Grams.Sum(), lemon.From));
            Assert.True(cake.Shape is Ball { Size: 2, Bounces: true });
            Assert.Equal([typeof(Cube), typeof(Ball)], cake.Shapes.Select(shape => shape.GetType()));
            Assert.Equal("once", cake.Story!.Text);
            Assert.Equal("once", cake.Plate!.Load<TextAsset>().WaitForCompletion()!.Text);
            Assert.Equal(("cherry", Guid.Parse("0123456789abcdef0123456789abcdef")), (cake.Secret, cake.Key));
            Assert.Equal((new DateTime(2031, 12, 24), TimeSpan.FromMinutes(20)), (cake.Eaten, cake.Baking));
        }
        copy.Toppings[Taste.Sour].Grams.Add(7);
        copy.Numbers[0] = 9;
        ((Ball)copy.Shape!).Size = 5;
        copy.Places.Clear();
        int sourCount = template.Toppings[Taste.Sour].Grams.Count;
        Assert.Equal(
            (2, 1, 2f, 1),
            (sourCount, template.Numbers[0], template.Shape!.Size, template.Places.Count));
    }

    [Theory]
    [InlineData("\"Whole\": 1.5", "Whole: expected a whole number")]
    [InlineData("\"Small\": 300", "Small: ")]
    [InlineData("\"Taste\": \"Bitter\"", "Taste: expected one of None, Sweet, Sour, Salty")]
    [InlineData("\"Taste\": \"Sweet\", \"Taste\": \"Sour\"", "Taste: is given twice")]
    [InlineData("\"Cell\": [1]", "Cell: expected a list of 2 numbers")]
    [InlineData("\"Turn\": 90", "Turn: expected a list")]
    [InlineData("\"Color\": 5", "Color: expected")]
    [InlineData("\"Color\": \"redish\"", "Color: \"redish\" is not a colour")]
    [InlineData("\"Mask\": [\"Pies\"]", "Mask: there is no layer \"Pies\"")]
    [InlineData("\"Mask\": 7", "Mask: expected")]
    [InlineData("\"Rise\": [[1]]", "Rise: expected time")]
    [InlineData("\"Rise\": [1]", "Rise: expected")]
    [InlineData("\"Glaze\": [[1, 2]]", "Glaze: expected")]
    [InlineData("\"Numbers\": 3", "Numbers: expected a list")]
    [InlineData("\"Places\": {\"a\": [1, 2], \"a\": [3, 4]}", "Places: \"a\" is given twice")]
    [InlineData("\"Toppings\": {\"Bitter\": {}}", "Toppings: ")]
    [InlineData("\"Toppings\": {\"Sour\": {\"Grams\": [\"x\"]}}", "Toppings: Grams: expected a number")]
    [InlineData("\"Toppings\": {\"Sour\": {\"Colour\": 1}}", "Toppings: Colour: Topping has no such field")]
    [InlineData("\"Toppings\": {\"Sour\": {\"Name\": \"x\"}}", "Toppings: Name: Topping has this field, but it is not [Authored]")]
    [InlineData("\"Shape\": {\"Size\": 1}", "Shape: expected a \"type\" that is a Shape")]
    [InlineData("\"Shape\": {\"type\": \"Topping\"}", "Shape: \"Topping\" is not the name of a Shape")]
    [InlineData("\"Shape\": {\"type\": 3}", "Shape: ")]
    [InlineData("\"Plate\": \"Texts/Nowhere\"", "Plate: there is no asset \"Texts/Nowhere\"")]
    [InlineData("\"Story\": \"../secret\"", "Story: there is no TextAsset")]
    [InlineData("\"Story\": {\"Text\": \"x\"}", "Story: expected")]
    [InlineData("\"Key\": \"me\"", "Key: ")]
    [InlineData("\"Eaten\": \"soon\"", "Eaten: \"soon\" is not a DateTime such as \"2031-12-24 17:30\"")]
    [InlineData("\"Whole\": null", "Whole: cannot be null")]
    public void Invalid_value_is_logged_with_its_location(string field, string message)
    {
        using var play = new Play().ExpectErrors();
        var cake = Bake(field + ", \"Exact\": 2");
        Assert.Equal(2, cake.Exact);
        var error = Assert.Single(play.LogErrors);
        Assert.StartsWith("a/Cakes/Cake.template.json: Cake: Cupcake", error);
        Assert.Contains(message, error.Replace("Cupcake.", "Cupcake: "));
    }

    [Fact]
    public void Missing_list_items_are_logged_and_the_others_loaded()
    {
        using var play = new Play().ExpectErrors();
        Assert.Equal(["once", "once"], Bake("""  "Stories": ["Texts/Nowhere", "Texts/Story", "Texts/Gone", "Texts/Story"]  """).Stories.Select(static story => story.Text));
        Assert.Collection(play.LogErrors, static e => Assert.Contains("Stories: there is no TextAsset \"Texts/Nowhere\"", e), static e => Assert.Contains("Texts/Gone", e));
    }

    [Fact]
    public void Layer_that_is_defined_twice_is_logged_with_both_files()
    {
        using var play = new Play().ExpectErrors();
        _content.Write("b/Layers.json", """{"Pies": 8, "Tarts": 9, "Buns": 40}""");
        Assert.Equal((8, 9, -1, "Cakes"), (Layers.Find("Cakes"), Layers.Find("Tarts"), Layers.Find("Pies"), Layers.NameOf(8)));
        Assert.Equal(1 << 9, Layers.Mask("Tarts", "Pies"));
        Assert.Equal("there is no layer \"Pies\"", play.LogLines[^1]);
        Assert.Throws<ArgumentOutOfRangeException>(() => Objects.New("Pie").Layer = Layers.Find("Pies"));
        Assert.Contains(play.LogErrors, error => error.Contains("b/Layers.json") && error.Contains("a/Layers.json") && error.Contains("Pies"));
        Assert.Equal(2, play.LogErrors.Count);
    }
}
