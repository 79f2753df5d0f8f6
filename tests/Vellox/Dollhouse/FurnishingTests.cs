using Kestry.Core;
using Kestry.Inventory;
using Kestry.Saving;
using Kestry.Vellox.Dollhouse;
using Kestry.Vellox.Props;

namespace Kestry.Vellox.Tests;

/// <summary>The child's own room, while it is furnished.</summary>
public sealed class FurnishingTests : IDisposable
{
    private readonly Play _play = new();

    public FurnishingTests()
    {
        _play.StartIn("CrystalLumenhall");
        CoreServices.Get<IDollhouseService>()!.SetStatus(true);
        Objects.Find("EditBar")!.SetActive(false);           // some things stand behind it
    }

    public void Dispose() => _play.Dispose();

    private static IDollhousePropService Room => CoreServices.Get<IDollhousePropService>()!;

    private EditModeProp Put(string id, Vector3 place)
    {
        var proxy = Room.Bring(id, AssetReference.To("Room/Items/" + id), isUnique: id.StartsWith("Character", StringComparison.Ordinal));
        proxy.Transform.Position = place;
        _play.StepUntil(() => proxy.Prop is not null);
        _play.Step(2);
        return proxy.Prop!;
    }

    private static Vector2 OnScreen(Vector3 point) => Camera.Main!.WorldToScreen(point).XY();
    private static Vector2 Middle(EditModeProp thing) => OnScreen(thing.Get<Collider>()!.Bounds.Center);

    /// <summary>Takes it by its middle, and puts its foot down there.</summary>
    private void Carry(EditModeProp thing, Vector3 to, bool lift = true)
    {
        var grip = Middle(thing);
        _play.Hand.Drag(grip, grip + OnScreen(to) - OnScreen(thing.Transform.Position), frames: 20);
        if (!lift) return;
        _play.Hand.Lift();
        _play.StepFor(0.5f);
    }

    private static void AssertAt(Vector3 place, EditModeProp thing, float tolerance = 0.1f) =>
        Assert.True(Vector3.Distance(place, thing.Transform.Position) < tolerance, $"{thing.Transform.Position} and not {place}");

    [Fact]
    public void Held_it_is_carried_and_tapped_it_turns()
    {
        var sofa = Put("Furniture_Sofa_01", new(0, 0, 4));
        Carry(sofa, new(1, 0, 2));
        AssertAt(new(1, 0, 2), sofa);

        _play.Hand.Tap(Middle(sofa));
        AssertAt(new(1, 0, 2), sofa);
        Assert.Equal(90, sofa.Transform.Euler.Y, 0.1f);
        _play.Hand.Press(Middle(sofa));
        _play.StepFor(0.5f);                                 // a finger that rests takes it
        _play.Hand.Lift();
        Assert.Equal(90, sofa.Transform.Euler.Y, 0.1f);
        AssertAt(new(1, 0, 2), sofa);

        var table = Put("Furniture_CoffeeTable_01", new(2.6f, 0, 2));
        _play.Hand.Tap(Middle(table));
        _play.Hand.Tap(Middle(sofa));                        // turned, it would stand in the table
        Assert.Equal(270, sofa.Transform.Euler.Y, 0.1f);
    }

    [Fact]
    public void Over_others_it_is_red_and_goes_back()
    {
        var (sofa, stool) = (Put("Furniture_Sofa_01", new(0, 0, 4)), Put("Furniture_Stool_01", new(-2, 0, 1.5f)));
        Carry(stool, new(0, 1.1f, 4.2f), lift: false);
        _play.StepFor(0.4f);
        Assert.False(stool.HasValidPlacement);
        Assert.True(stool.Get<Collider>()!.IsTrigger);
        _play.Hand.Lift();
        AssertAt(new(-2, 0, 1.5f), stool);
        Assert.False(stool.Get<Collider>()!.IsTrigger);
        AssertAt(new(0, 0, 4), sofa);
    }

    [Fact]
    public void What_stands_on_a_table_rides_along()
    {
        var (table, lamp) = (Put("Furniture_CoffeeTable_01", new(0, 0, 3)), Put("Decor_DeskLamp_02", new(-2, 0, 1.5f)));
        float top = table.Get<Collider>()!.Bounds.Max.Y;
        Carry(lamp, new(0, top, 3));
        AssertAt(new(0, top, 3), lamp);

        Carry(table, new(2, 0, 2));
        AssertAt(new(2, 0, 2), table);
        AssertAt(new(2, top, 2), lamp);
        Carry(lamp, new(-2, 0, 2));
        AssertAt(new(-2, 0, 2), lamp);
    }

    [Fact]
    public void Friends_sit_down_where_there_is_a_seat()
    {
        var (sofa, tansy) = (Put("Furniture_Sofa_01", new(0, 0, 4)), Put("Character_Tansy", new(-2, 0, 1.5f)));
        Carry(tansy, new(0.6f, 0.5f, 3.8f));
        var seat = sofa.Transform.Find("Seat3")!;
        AssertAt(seat.Position, tansy, 0.01f);

        Carry(sofa, new(1, 0, 2));
        AssertAt(seat.Position, tansy, 0.01f);
        AssertAt(new(1, 0, 2), sofa);

        Carry(tansy, new(-2, 0, 1.5f));
        AssertAt(new(-2, 0, 1.5f), tansy);
        Assert.Empty(sofa.CharacterPropFurniture!.Seated);
    }

    [Fact]
    public void Tomorrow_all_of_it_is_still_there()
    {
        var table = Put("Furniture_CoffeeTable_01", new(0, 0, 3));
        float top = table.Get<Collider>()!.Bounds.Max.Y;
        Carry(Put("Decor_DeskLamp_02", new(-2, 0, 1.5f)), new(0, top, 3));
        Carry(table, new(2, 0, 2));
        Put("Furniture_Sofa_01", new(-2, 0, 4.5f));
        Carry(Put("Character_Tansy", new(-2, 0, 1.5f)), new(-1.4f, 0.5f, 4.4f));
        Carry(Find("Furniture_Plant_01"), new(5, 0, 2));
        Find("Furniture_FloorLamp_02").ReturnToInventory();
        Room.SaveProxies();
        var before = Inventory();

        _play.Crash();                                       // the program ends without a word
        _play.StartIn("CrystalLumenhall");
        Assert.Equal(before, Inventory());
    }

    private static EditModeProp Find(string id) => Array.Find(Objects.FindActive<EditModeProp>(), thing => thing.Id == id)!;

    private static string Inventory() =>
        string.Join("\n", Objects.FindActive<EditModeProp>().Select(static thing => $"{thing.Id} {thing.Transform.Position.X:0.00} {thing.Transform.Position.Y:0.00} {thing.Transform.Position.Z:0.00} {thing.Transform.Euler.Y:0}").Order());
}
