using System.Text;
using Kestry.Inventory;
using Kestry.Serialization;
using MessagePack;
using Change = System.Action<Kestry.Inventory.ItemCollection, Kestry.Inventory.ItemCollection>;

namespace Kestry.Tests;

public sealed class ItemCollectionTests
{
    [Known]
    private sealed class Toy : Item<ItemData>;

    private static Toy CreateToy(string id, int quantity = 1, string? instance = null) =>
        new() { ID = id, Quantity = quantity, InstanceID = instance };

    private static string Describe(ItemCollection collection) =>
        string.Join(" ", collection.Select(static item => $"{item.ID}{item.InstanceID}:{item.Quantity}"));

    public static TheoryData<string, Change, string, string, string> CollectionChanges() => new()
    {
        { "adding an existing item increases its quantity by one", static (bag, _) => { bag.Add(CreateToy("a", 5)); bag.Add(CreateToy("a", 5)); }, "a:6", "", "+a ~a" },
        { "an item with another instance ID is added separately", static (bag, _) => { bag.Add(CreateToy("a")); bag.Add(CreateToy("a", 1, "1")); }, "a:1 a1:1", "", "+a +a" },
        { "ID and instance ID are compared separately", static (bag, _) => { bag.Add(CreateToy("Car1", 1, "2")); bag.Add(CreateToy("Car", 1, "12")); }, "Car12:1 Car12:1", "", "+Car1 +Car" },
        { "adding distinguishes between upper and lower case", static (bag, _) => { bag.Add(CreateToy("a")); bag.Add(CreateToy("A")); }, "a:1 A:1", "", "+a +A" },
        { "the item stays when its last unit is removed", static (bag, _) => { bag.Add(CreateToy("a")); Assert.True(bag.Remove(CreateToy("a"))); Assert.False(bag.Remove(CreateToy("a"))); }, "a:0", "", "+a ~a" },
        { "purging removes the item", static (bag, _) => { bag.Add(CreateToy("a", 3)); Assert.True(bag.Remove(CreateToy("a"), true)); Assert.False(bag.Remove(CreateToy("a"), true)); }, "", "", "+a -a" },
        { "clearing an ID ignores case", static (bag, _) => { bag.Add(CreateToy("a")); bag.Add(CreateToy("b")); bag.Add(CreateToy("A")); bag.Clear("a"); }, "b:1", "", "+a +b +A -A -a" },
        {
            "a handler of ItemRemoved can remove other items",
            static (bag, _) =>
            {
                foreach (var number in (string[])["1", "2", "3"]) bag.Add(CreateToy("a", 1, number));
                bag.ItemRemoved += static (bag, _) => bag.GetAll("a").ForEach(other => bag.Remove(other, purge: true));
                bag.Clear("a");
            },
            "", "", "+a +a +a -a -a -a"
        },
        { "some units are transferred", static (bag, other) => { bag.Add(CreateToy("a", 5)); bag.TransferTo(other, bag.Get("a")!, 2); }, "a:3", "a:2", "+a ~a ~a" },
        { "all units are transferred", static (bag, other) => { bag.Add(CreateToy("a", 5)); other.Add(CreateToy("a")); other.TransferFrom(bag, bag.Get("a")!, 9); }, "", "a:6", "+a -a" },
        { "only items in the collection are transferred", static (bag, other) => { bag.Add(CreateToy("a", 5)); bag.TransferTo(other, CreateToy("a"), 2); }, "a:5", "", "+a" },
        {
            "transferring to a read-only collection removes nothing",
            static (bag, other) =>
            {
                bag.Add(CreateToy("a", 5));
                other.IsReadOnly = true;
                Assert.Throws<NotSupportedException>(() => bag.TransferTo(other, bag.Get("a")!, 2));
            },
            "a:5", "", "+a"
        }
    };

    [Theory, MemberData(nameof(CollectionChanges))]
    public void Each_change_of_a_collection_updates_quantities_and_raises_events(
        string rule, Change change, string expected, string expectedOther, string events)
    {
        var (bag, other, raised) = (new ItemCollection("Bag"), new ItemCollection("Other"), new List<string>());
        bag.ItemAdded += (_, item) => raised.Add("+" + item.ID);
        bag.ItemUpdated += (_, item) => raised.Add("~" + item.ID);
        bag.ItemRemoved += (_, item) => raised.Add("-" + item.ID);
        change(bag, other);
        var actual = (rule, Describe(bag), Describe(other), string.Join(" ", raised));
        Assert.Equal((rule, expected, expectedOther, events), actual);
    }

    [Fact]
    public void File_contains_the_ID_then_the_class_and_the_data_of_each_item()
    {
        using var play = new Play();
        var bag = new ItemCollection("Bag") { CreateToy("Hat", 3) };
        ItemCollection.Save(bag);
        var className = "Kestry.Tests.ItemCollectionTests+Toy, Kestry.Tests";
        byte[] expected =
        [
            0xA3, .. "Bag"u8, 0xD9, (byte)className.Length, .. Encoding.ASCII.GetBytes(className),
            0x84, 0xA2, .. "ID"u8, 0xA3, .. "Hat"u8, 0xAA, .. "InstanceID"u8, 0xC0, 0xA5, .. "IsNew"u8, 0xC2, 0xA8, .. "Quantity"u8, 3
        ];
        Scribe.Finish();
        Assert.Equal(expected, File.ReadAllBytes(Path.Combine(App.PersistentFolder, "Inventory", "Bag.bin")));
        Assert.Equal("Hat:3", Describe(ItemCollection.Load("Bag")!));

        bag.Clear();
        ItemCollection.Save(bag);
        Scribe.Finish();
        Assert.Equal([0xA3, .. "Bag"u8], File.ReadAllBytes(ItemCollection.GetFilePath("Bag")));
        Assert.Empty(ItemCollection.Load("Bag")!);
        ItemCollection.Delete("Bag");
        Assert.Null(ItemCollection.Load("Bag"));
    }

    private enum Jam { Plum, Cherry }
    private sealed class Jar<T> : Item<ItemData>;

    [Fact]
    public void Items_of_generic_classes_are_restored()
    {
        using var play = new Play();
        ItemCollection.Save(new("Shelf") { new Jar<int> { ID = "Beans", Quantity = 7 }, new Jar<Jam> { ID = "Plums" }, CreateToy("Hat") });
        play.Restart();
        var types = ItemCollection.Load("Shelf")!.Select(static item => item.GetType());
        Assert.Equal([typeof(Jar<int>), typeof(Jar<Jam>), typeof(Toy)], types);
    }

    private sealed class Numbered(int number) : Item<ItemData> { public int Number => number; }
    private sealed class Coloured : Item<ItemData> { public string? Colour { get; set; } }
    private sealed class UnregisteredData : ItemData;

    /// <summary>Has no registered formatter.</summary>
    [MessagePackObject(keyAsPropertyName: true, SuppressSourceGeneration = true)]
    public sealed class CakeData : ItemData
    {
        public object? Filling { get; set; }
        public int Candles { get; set; }
    }

    public sealed class Cake : Item<CakeData>
    {
        public object? Filling { get => Data.Filling; set => Data.Filling = value; }
    }

    /// <summary>Writes additional data, so that only its own <see cref="Read"/> method can find the end.</summary>
    private sealed class Diary : Item<ItemData>
    {
        private string _page = "Dear diary";

        public override void Write(ISerializer serializer, Stream stream)
        {
            base.Write(serializer, stream);
            serializer.WriteObject(stream, _page);
        }

        public override void Read(ISerializer serializer, Stream stream)
        {
            base.Read(serializer, stream);
            _page = serializer.ReadObject<string>(stream)!;
        }
    }

    [Fact]
    public void Items_that_would_lose_data_are_logged_and_do_not_affect_others()
    {
        using var play = new Play().ExpectErrors();
        ItemCollection.Save(new("Bag")
        {
            CreateToy("Hat"), new Numbered(1) { ID = "One" }, new Coloured { ID = "Ball", Colour = "red" }, new Item<UnregisteredData> { ID = "Who" }, new Cake { ID = "Pie", Filling = 'x' }, new Diary { ID = "Book" }, CreateToy("Shoe")
        });
        Assert.Equal(5, play.LogErrors.Count);
        play.Restart();
        Assert.Equal("Hat:1 Ball:0 Pie:0 Book:0 Shoe:1", Describe(ItemCollection.Load("Bag")!));
    }

    [Fact]
    public void Unreadable_items_stay_in_the_file_for_a_later_version_of_the_app()
    {
        using var play = new Play();
        ItemCollection.Save(new("Bag")
        {
            CreateToy("Hat"),
            new Jar<int> { ID = "Beans", Quantity = 7 },
            new Cake { ID = "Pie", Filling = "plums" },
            CreateToy("Shoe")
        });
        // Now the file contains an unknown class, and a text where the class Cake has a number.
        SwapNames(("Jar", "Jug"), ("Filling", "Candles"));
        var bag = ItemCollection.Load("Bag")!;
        Assert.Equal("Hat:1 Shoe:1", Describe(bag));
        bag.Add(CreateToy("Cap"));
        ItemCollection.Save(bag);
        SwapNames(("Jar", "Jug"), ("Filling", "Candles"));
        bag = ItemCollection.Load("Bag")!;
        Assert.Equal("Hat:1 Shoe:1 Cap:1 Beans:7 Pie:0", Describe(bag));
        Assert.Equal("plums", ((Cake)bag.Get("Pie")!).Filling);

        // Simulates save data of another version of the app. The classes cannot change during a test, so their names
        // are swapped in the saved file.
        void SwapNames(params (string One, string Other)[] names)
        {
            play.Restart();
            var path = ItemCollection.GetFilePath("Bag");
            var text = Encoding.Latin1.GetString(File.ReadAllBytes(path));
            foreach (var (one, other) in names)
            {
                var parts = text.Split(other).Select(part => part.Replace(one, other));
                text = string.Join(one, parts);
            }
            foreach (var file in (string[])[path, path + ".backup"]) File.WriteAllBytes(file, Encoding.Latin1.GetBytes(text));
        }
    }

    [Fact]
    public void Damaged_file_is_renamed_and_its_backup_loaded()
    {
        using var play = new Play();
        ItemCollection.Save(new("Bag") { CreateToy("Hat", 3), CreateToy("Cap") });
        Scribe.Finish();
        var path = ItemCollection.GetFilePath("Bag");
        File.WriteAllBytes(path, File.ReadAllBytes(path)[..^9]);
        Assert.Equal("Hat:3 Cap:1", Describe(ItemCollection.Load("Bag")!));
        Assert.Equal("Hat:3 Cap:1", Describe(ItemCollection.Load("Bag")!));
        File.Copy(path + ".backup", path);
        using (var file = File.OpenWrite(path)) file.Write([0xA3, (byte)'R']);              // "Rag"
        Assert.Equal("Bag", ItemCollection.Load("Bag")!.ID);
        File.Copy(path + ".backup", path, overwrite: true);
        using (var file = File.OpenWrite(path))
        {
            file.Position = 8;
            file.WriteByte((byte)'?');                       // damages the class name of the hat
        }
        Assert.Equal("Hat:3 Cap:1", Describe(ItemCollection.Load("Bag")!));
        File.WriteAllBytes(path, [1, 2, 3]);
        File.WriteAllBytes(path + ".backup", []);
        Assert.Null(ItemCollection.Load("Bag"));
        Assert.Equal([1, 2, 3], File.ReadAllBytes(path + ".broken"));
    }

    [Theory, InlineData("Player Items"), InlineData("Möbel")]
    public void Collection_ID_can_contain_spaces_and_umlauts(string id)
    {
        using var play = new Play();
        ItemCollection.Save(new(id) { CreateToy("Hat") });
        Scribe.Finish();
        Assert.Single(ItemCollection.Load(id)!);
    }

    [Theory, InlineData("../Preferences"), InlineData("a/b"), InlineData(".."), InlineData("a.b"), InlineData("")]
    public void Collection_with_an_invalid_file_name_is_not_saved(string id)
    {
        using var play = new Play();
        ItemCollection.Save(new(id) { CreateToy("Hat") });
        Assert.Equal("", ItemCollection.GetFilePath(id));
        Assert.False(Directory.Exists(Path.Combine(App.PersistentFolder, "Inventory")));
    }

    [Fact]
    public void Failed_save_is_repeated_when_the_app_quits()
    {
        using var play = new Play();
        var folder = Path.Combine(App.PersistentFolder, "Inventory");
        File.WriteAllText(folder, "in the way");
        ItemCollection.Save(new("Bag") { CreateToy("Hat") });
        File.Delete(folder);
        play.Restart();
        Assert.Equal("Hat:1", Describe(ItemCollection.Load("Bag")!));
    }
}
