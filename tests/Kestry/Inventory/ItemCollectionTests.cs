using System.Text;
using Kestry.Inventory;
using Kestry.Serialization;
using MessagePack;

namespace Kestry.Tests;

public sealed class ItemCollectionTests
{
    [Known]
    private sealed class Toy : Item<ItemData>;

    private static Toy New(string id, int quantity = 1, string? instance = null) => new() { ID = id, Quantity = quantity, InstanceID = instance };

    private static string Tell(ItemCollection collection) => string.Join(" ", collection.Select(static item => $"{item.ID}{item.InstanceID}:{item.Quantity}"));

    public static TheoryData<string, Action<ItemCollection, ItemCollection>, string, string, string> Changes() => new()
    {
        { "what is there already gets one more unit", static (bag, _) => { bag.Add(New("a", 5)); bag.Add(New("a", 5)); }, "a:6", "", "+a ~a" },
        { "an item with a number of its own is another one", static (bag, _) => { bag.Add(New("a")); bag.Add(New("a", 1, "1")); }, "a:1 a1:1", "", "+a +a" },
        { "an id ends where its number begins", static (bag, _) => { bag.Add(New("Car1", 1, "2")); bag.Add(New("Car", 1, "12")); }, "Car12:1 Car12:1", "", "+Car1 +Car" },
        { "letters count when something is added", static (bag, _) => { bag.Add(New("a")); bag.Add(New("A")); }, "a:1 A:1", "", "+a +A" },
        { "the last unit leaves its place", static (bag, _) => { bag.Add(New("a")); Assert.True(bag.Remove(New("a"))); Assert.False(bag.Remove(New("a"))); }, "a:0", "", "+a ~a" },
        { "a purge takes all", static (bag, _) => { bag.Add(New("a", 3)); Assert.True(bag.Remove(New("a"), true)); Assert.False(bag.Remove(New("a"), true)); }, "", "", "+a -a" },
        { "all of an id, whatever its letters", static (bag, _) => { bag.Add(New("a")); bag.Add(New("b")); bag.Add(New("A")); bag.Clear("a"); }, "b:1", "", "+a +b +A -A -a" },
        {
            "who hears of one that goes may take the others",
            static (bag, _) =>
            {
                foreach (var number in (string[])["1", "2", "3"]) bag.Add(New("a", 1, number));
                bag.ItemRemoved += static (bag, _) => bag.GetAll("a").ForEach(other => bag.Remove(other, purge: true));
                bag.Clear("a");
            },
            "", "", "+a +a +a -a -a -a"
        },
        { "some units move", static (bag, other) => { bag.Add(New("a", 5)); bag.TransferTo(other, bag.Get("a")!, 2); }, "a:3", "a:2", "+a ~a ~a" },
        { "all units move", static (bag, other) => { bag.Add(New("a", 5)); other.Add(New("a")); other.TransferFrom(bag, bag.Get("a")!, 9); }, "", "a:6", "+a -a" },
        { "only what lies here can move", static (bag, other) => { bag.Add(New("a", 5)); bag.TransferTo(other, New("a"), 2); }, "a:5", "", "+a" },
        {
            "nothing leaves for where it cannot be put",
            static (bag, other) =>
            {
                bag.Add(New("a", 5));
                other.IsReadOnly = true;
                Assert.Throws<NotSupportedException>(() => bag.TransferTo(other, bag.Get("a")!, 2));
            },
            "a:5", "", "+a"
        }
    };

    [Theory, MemberData(nameof(Changes))]
    public void Items_are_counted(string what, Action<ItemCollection, ItemCollection> change, string left, string moved, string events)
    {
        var (bag, other, heard) = (new ItemCollection("Bag"), new ItemCollection("Other"), new List<string>());
        bag.ItemAdded += (_, item) => heard.Add("+" + item.ID);
        bag.ItemUpdated += (_, item) => heard.Add("~" + item.ID);
        bag.ItemRemoved += (_, item) => heard.Add("-" + item.ID);
        change(bag, other);
        Assert.Equal((what, left, moved, events), (what, Tell(bag), Tell(other), string.Join(" ", heard)));
    }

    [Fact]
    public void A_file_is_the_name_and_then_the_class_and_the_record_of_each_item()
    {
        using var play = new Play();
        var bag = new ItemCollection("Bag") { New("Hat", 3) };
        ItemCollection.Save(bag);
        var tag = "Kestry.Tests.ItemCollectionTests+Toy, Kestry.Tests";
        byte[] expected =
        [
            0xA3, .. "Bag"u8, 0xD9, (byte)tag.Length, .. Encoding.ASCII.GetBytes(tag),
            0x84, 0xA2, .. "ID"u8, 0xA3, .. "Hat"u8, 0xAA, .. "InstanceID"u8, 0xC0, 0xA5, .. "IsNew"u8, 0xC2, 0xA8, .. "Quantity"u8, 3
        ];
        Scribe.Finish();
        Assert.Equal(expected, File.ReadAllBytes(Path.Combine(App.PersistentFolder, "Inventory", "Bag.bin")));
        Assert.Equal("Hat:3", Tell(ItemCollection.Load("Bag")!));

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
    public void One_class_may_stand_for_items_of_many_kinds()
    {
        using var play = new Play();
        ItemCollection.Save(new("Shelf") { new Jar<int> { ID = "Beans", Quantity = 7 }, new Jar<Jam> { ID = "Plums" }, New("Hat") });
        play.Restart();
        Assert.Equal([typeof(Jar<int>), typeof(Jar<Jam>), typeof(Toy)], ItemCollection.Load("Shelf")!.Select(static item => item.GetType()));
    }

    private sealed class Numbered(int number) : Item<ItemData> { public int Number => number; }
    private sealed class Coloured : Item<ItemData> { public string? Colour { get; set; } }
    private sealed class Stranger : ItemData;

    /// <summary>Nobody has registered how it lies in its file.</summary>
    [MessagePackObject(keyAsPropertyName: true, SuppressSourceGeneration = true)]
    public sealed class CakeData : ItemData
    {
        public object? Filling { get; set; }
        public int Candles { get; set; }
    }

    public sealed class Cake : Item<CakeData> { public object? Filling { get => Data.Filling; set => Data.Filling = value; } }

    /// <summary>Of such a one nobody but itself knows where it ends.</summary>
    private sealed class Diary : Item<ItemData>
    {
        private string page = "Dear diary";

        public override void Write(ISerializer serializer, Stream stream)
        {
            base.Write(serializer, stream);
            serializer.WriteObject(stream, page);
        }

        public override void Read(ISerializer serializer, Stream stream)
        {
            base.Read(serializer, stream);
            page = serializer.ReadObject<string>(stream)!;
        }
    }

    [Fact]
    public void What_would_not_come_back_is_told_and_takes_no_other_item_with_it()
    {
        using var play = new Play().ExpectErrors();
        ItemCollection.Save(new("Bag")
        {
            New("Hat"), new Numbered(1) { ID = "One" }, new Coloured { ID = "Ball", Colour = "red" }, new Item<Stranger> { ID = "Who" }, new Cake { ID = "Pie", Filling = 'x' }, new Diary { ID = "Book" }, New("Shoe")
        });
        Assert.Equal(5, play.LogErrors.Count);
        play.Restart();
        Assert.Equal("Hat:1 Ball:0 Pie:0 Book:0 Shoe:1", Tell(ItemCollection.Load("Bag")!));
    }

    [Fact]
    public void What_an_update_does_not_understand_stays_in_the_file_until_another_one_does()
    {
        using var play = new Play();
        ItemCollection.Save(new("Bag") { New("Hat"), new Jar<int> { ID = "Beans", Quantity = 7 }, new Cake { ID = "Pie", Filling = "plums" }, New("Shoe") });
        Update(("Jar", "Jug"), ("Filling", "Candles"));      // a text is no number
        var bag = ItemCollection.Load("Bag")!;
        Assert.Equal("Hat:1 Shoe:1", Tell(bag));
        bag.Add(New("Cap"));
        ItemCollection.Save(bag);
        Update(("Jar", "Jug"), ("Filling", "Candles"));
        bag = ItemCollection.Load("Bag")!;
        Assert.Equal("Hat:1 Shoe:1 Cap:1 Beans:7 Pie:0", Tell(bag));
        Assert.Equal("plums", ((Cake)bag.Get("Pie")!).Filling);

        // The classes can't change here, so each takes the other's name in the file.
        void Update(params (string One, string Other)[] names)
        {
            play.Restart();
            var path = ItemCollection.GetFilePath("Bag");
            var text = Encoding.Latin1.GetString(File.ReadAllBytes(path));
            foreach (var (one, other) in names) text = string.Join(one, text.Split(other).Select(part => part.Replace(one, other)));
            foreach (var file in (string[])[path, path + ".backup"]) File.WriteAllBytes(file, Encoding.Latin1.GetBytes(text));
        }
    }

    [Fact]
    public void A_damaged_file_is_kept_aside_and_its_copy_taken()
    {
        using var play = new Play();
        ItemCollection.Save(new("Bag") { New("Hat", 3), New("Cap") });
        Scribe.Finish();
        var path = ItemCollection.GetFilePath("Bag");
        File.WriteAllBytes(path, File.ReadAllBytes(path)[..^9]);
        Assert.Equal("Hat:3 Cap:1", Tell(ItemCollection.Load("Bag")!));
        Assert.Equal("Hat:3 Cap:1", Tell(ItemCollection.Load("Bag")!));
        File.Copy(path + ".backup", path);
        using (var file = File.OpenWrite(path)) file.Write([0xA3, (byte)'R']);              // "Rag"
        Assert.Equal("Bag", ItemCollection.Load("Bag")!.ID);
        File.Copy(path + ".backup", path, overwrite: true);
        using (var file = File.OpenWrite(path))
        {
            file.Position = 8;
            file.WriteByte((byte)'?');                       // in the name of the hat's class
        }
        Assert.Equal("Hat:3 Cap:1", Tell(ItemCollection.Load("Bag")!));
        File.WriteAllBytes(path, [1, 2, 3]);
        File.WriteAllBytes(path + ".backup", []);
        Assert.Null(ItemCollection.Load("Bag"));
        Assert.Equal([1, 2, 3], File.ReadAllBytes(path + ".broken"));
    }

    [Theory, InlineData("Player Items"), InlineData("Möbel")]
    public void A_collection_is_called_as_people_speak(string id)
    {
        using var play = new Play();
        ItemCollection.Save(new(id) { New("Hat") });
        Scribe.Finish();
        Assert.Single(ItemCollection.Load(id)!);
    }

    [Theory, InlineData("../Preferences"), InlineData("a/b"), InlineData(".."), InlineData("a.b"), InlineData("")]
    public void A_collection_with_a_strange_name_has_no_file(string id)
    {
        using var play = new Play();
        ItemCollection.Save(new(id) { New("Hat") });
        Assert.Equal("", ItemCollection.GetFilePath(id));
        Assert.False(Directory.Exists(Path.Combine(App.PersistentFolder, "Inventory")));
    }

    [Fact]
    public void What_the_disk_refuses_is_written_when_the_program_closes()
    {
        using var play = new Play();
        var folder = Path.Combine(App.PersistentFolder, "Inventory");
        File.WriteAllText(folder, "in the way");
        ItemCollection.Save(new("Bag") { New("Hat") });
        File.Delete(folder);
        play.Restart();
        Assert.Equal("Hat:1", Tell(ItemCollection.Load("Bag")!));
    }
}
