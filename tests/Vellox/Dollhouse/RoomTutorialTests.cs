using Kestry.Core;
using Kestry.Inventory;
using Kestry.Vellox.Dollhouse;
using Kestry.Vellox.Ftux;
using Kestry.Vellox.Props;
using Kestry.Vellox.UI.Carousel;
using Kestry.Voiceovers;
using static Kestry.Vellox.Ftux.IFtuxDollhouseService;

namespace Kestry.Vellox.Tests;

/// <summary>Somebody new comes to the room, and is shown how to furnish it: one thing at a time.</summary>
public sealed class RoomTutorialTests : IDisposable
{
    private readonly Play _play = new();

    public void Dispose() => _play.Dispose();

    private void Come()
    {
        _play.Start();
        CoreServices.Get<IFtuxService>()!.SetDollhouseFtuxCompleted(false);
        _play.Tap("Play");
        _play.Arrive("SaltmereBay");
        _play.Travel("CrystalLumenhall");
    }

    private static FtuxStep Step => CoreServices.Get<IFtuxDollhouseService>()!.ActiveFtuxStep;
    private static bool IsIn(string panel) => Objects.Find(panel)!.Get<KUIPanel>()!.IsShown;
    private static int Furniture => CoreServices.Get<IInventoryService>()!.GetCollection("Furniture").Sum(static item => item.Quantity);
    private static KUICarousel Tray(string collection) => (KUICarousel)CoreServices.Get<ICarouselService>()!.GetCarousel(collection)!;
    private static EditModeProp? Find(string id) => Objects.FindActive<EditModeProp>().FirstOrDefault(thing => thing.Id == id);
    private static FurniturePlacementAnimatedProp Tansy => (FurniturePlacementAnimatedProp)Find("Character_Tansy")!;

    private void Await(FtuxStep step) => _play.StepUntil(() => Step == step, seconds: 8);

    private void Try(string button)
    {
        _play.Tap(button);
        _play.StepFor(1);
    }

    private void Carry(SceneObject thing, Vector2 to)
    {
        _play.Hand.Drag(Play.PointOf(thing), to, frames: 20);
        _play.StepFor(0.5f);
        Assert.DoesNotContain(thing.AllInChildren<Renderer>(), static part => part.GetBlock().Get<Color>("_Color") == Color.Red);
        _play.Hand.Lift();
        _play.StepFor(1);
    }

    private void Pull(string collection, Vector3 to)
    {
        var tile = Tray(collection).Items.First(static item => !item.IsUnearned);
        Tray(collection).CarouselRect.SnapToItem((LayoutRect)tile.Transform, ButtonPosition.Middle);
        _play.Step();
        var from = Play.PointOf(tile.Object);
        _play.Hand.Drag(from, from + new Vector2(0, 60));
        _play.StepFor(0.5f);
        _play.Hand.Move(Camera.Main!.WorldToScreen(to).XY());
        _play.StepFor(0.7f);
        Assert.False(IsIn("Chest"));
        _play.Hand.Lift();
        _play.StepFor(1);
    }

    /// <summary>The pointer comes, and shows what is meant.</summary>
    private void AwaitPointer(string name, string over)
    {
        var pointer = Objects.Find(name)!.Get<FtuxDollhouseUIHintPointer>()!;
        var picture = pointer.Transform.Child(0).Object;
        _play.StepUntil(() => !picture.ActiveSelf, seconds: 3);
        _play.StepUntil(() => picture.ActiveSelf, seconds: 8);
        _play.Step(2);
        Assert.True(Vector2.Distance(Play.PointOf(Objects.Find(over)!), Play.PointOf(pointer.Object)) < 2, $"the {name} is at {Play.PointOf(pointer.Object)} and not over {over} at {Play.PointOf(Objects.Find(over)!)}");
    }

    private void SeatTansy()
    {
        Carry(Tansy.Object, Play.PointOf(Find("Furniture_Armchair_01")!.Object));
        Assert.True(Tansy.IsSeated);
        Await(FtuxStep.FurnitureTab);
    }

    [Fact]
    public void From_an_empty_room_to_the_first_painted_wall()
    {
        Come();
        int had = Furniture;
        _play.StepFor(2);
        Assert.False(Objects.Find("Hand")!.Transform.Child(0).Object.ActiveSelf, "first the child looks around");
        AwaitPointer("Hand", over: "Character_Tansy(Clone)");
        Try("EditButton");
        Assert.Equal((FtuxStep.Welcome, false), (Step, IsIn("EditBar")));
        var stood = Tansy.Transform.Position;
        Carry(Tansy.Object, Play.PointOf(Tansy.Object) + new Vector2(0, -60));
        Assert.True(Vector3.Distance(stood, Tansy.Transform.Position) < 0.1f, "she only wants to sit");
        AwaitPointer("Hand", over: "Character_Tansy(Clone)");
        SeatTansy();

        AwaitPointer("Hand", over: "EditButton");
        Try("EditButton");
        Assert.Equal((FtuxStep.FurnitureDrag, true), (Step, IsIn("EditBar")));
        AwaitPointer("Hand", over: "Tray");
        foreach (var button in (string[])["Paints", "Friends"]) Try(button);
        Assert.Null(Objects.Find("CloseButton"));            // it could do nothing yet
        _play.Hand.PressKey(Key.Escape);
        _play.StepFor(1);
        Assert.Equal((true, true), (IsIn("EditBar"), Tray("Furniture").IsShown));
        Pull("Furniture", new(0, 0, 3));
        Assert.Equal((had - 1, FtuxStep.PostFurnitureDrag), (Furniture, Step));
        Pull("Furniture", new(0, 0, 2));
        Assert.Equal(had - 1, Furniture);

        Await(FtuxStep.TextureTab);
        AwaitPointer("Hand", over: "Paints");
        foreach (var button in (string[])["Friends", "Paints"]) Try(button);
        Assert.Equal((FtuxStep.TextureDrag, true), (Step, Tray("Texture").IsShown));
        AwaitPointer("Brush", over: "Tray");
        Pull("Texture", new(0, 8, 6));                       // over the room there is nothing to paint
        Assert.Equal(FtuxStep.TextureDrag, Step);
        AwaitPointer("Brush", over: "Tray");
        Pull("Texture", new(2.5f, 0, 3));

        Assert.Equal(FtuxStep.Complete, Step);               // whoever goes in the middle of the praise has learnt it
        Assert.Equal((true, true), (Tray("Character").IsShown, CoreServices.Get<IFtuxService>()!.IsDollhouseFtuxCompleted));
        Try("CloseButton");
        Assert.False(IsIn("EditBar"));

        _play.Crash();
        _play.Start();
        Assert.True(new FtuxService().IsDollhouseFtuxCompleted);
        _play.Tap("Play");
        _play.Arrive("SaltmereBay");
        _play.Travel("CrystalLumenhall");
        _play.StepFor(1);
        Assert.True(Tansy.IsSeated);
        Assert.NotNull(Find("Furniture_Armchair_01"));
        Assert.Equal(had - 1, Furniture);
    }

    private static bool AsksForSeat(ManagedVoiceover line) => line is { IsPlaying: true, Resource.ResourceName: "VO_ROOM_SEAT_TANSY" };

    [Fact]
    public void Who_tries_again_while_it_is_being_said_hears_it_to_its_end()
    {
        Come();
        int said = 0;
        VoiceoverManager.VoiceoverStarted += line => said += AsksForSeat(line) ? 1 : 0;
        _play.StepUntil(() => said == 1, seconds: 20);
        _play.Hand.Drag(Play.PointOf(Tansy.Object), Play.PointOf(Tansy.Object) + new Vector2(0, -60));
        _play.Hand.Lift();
        _play.StepFor(1.5f);
        Assert.Equal(1, said);
    }

    [Fact]
    public void Whoever_touches_something_else_is_refused_visibly_and_told_again()
    {
        Come();
        int said = 0;
        VoiceoverManager.VoiceoverStarted += line => said += AsksForSeat(line) ? 1 : 0;
        var chair = Find("Furniture_Armchair_01")!;
        var button = Objects.Find("EditButton")!.Transform;
        for (int second = 0; second < 36; second++)
        {
            _play.Hand.Tap(Play.PointOf(second % 2 == 0 ? chair.Object : button.Object));
            _play.StepFor(0.1f);
            var touched = second % 2 == 0 ? chair.Model! : button;
            Assert.NotEqual(touched.Rotation, touched.VisualRotation);
            _play.StepFor(0.9f);
        }
        Assert.Equal(3, said);                               // at once, after 10 seconds and after 20 more

        var stood = chair.Transform.Position;
        _play.Hand.Drag(Play.PointOf(chair.Object), new(300, 300));
        Assert.Equal(stood, chair.Transform.Position);
        _play.Hand.Lift();
        Assert.Equal(stood, chair.Transform.Position);
    }

    [Fact]
    public void Who_seats_Tansy_before_the_lesson_begins_is_not_asked_to()
    {
        _play.Start();
        CoreServices.Get<IFtuxService>()!.SetDollhouseFtuxCompleted(false);
        _play.Tap("Play");
        _play.Arrive("SaltmereBay");
        _play.OpenMap();
        _play.TapOnMap("CrystalLumenhall");
        _play.StepUntil(static () => Find("Character_Tansy") is not null && Find("Furniture_Armchair_01") is not null);
        Assert.Equal(FtuxStep.Inactive, Step);
        Find("Furniture_Armchair_01")!.CharacterPropFurniture!.CharacterDroppedOnFurniture(Tansy.Transform.Position, Tansy, automaticDrop: false);
        Await(FtuxStep.Welcome);
        _play.StepUntil(static () => Step == FtuxStep.FurnitureTab, seconds: 20);
        Assert.True(Tansy.IsSeated);
    }

    [Fact]
    public void Whoever_leaves_in_the_middle_finds_all_that_was_put_there_and_goes_on()
    {
        Come();
        int had = Furniture;
        SeatTansy();
        _play.Tap("WayHome");
        _play.Arrive("SaltmereBay");

        _play.Travel("CrystalLumenhall");
        _play.StepFor(1);
        Assert.Equal((FtuxStep.FurnitureTab, true), (Step, Tansy.IsSeated));
        Try("EditButton");
        Pull("Furniture", new(0, 0, 3));
        Assert.Equal(had - 1, Furniture);

        _play.Crash();
        Come();
        _play.StepFor(1);
        Assert.False(new FtuxSaveDataReader().Read().IsDollhouseFtuxCompleted);
        Assert.Equal((FtuxStep.FurnitureTab, true, had - 1), (Step, Tansy.IsSeated, Furniture));
        Assert.Single(Objects.FindActive<EditModeProp>(), static thing => thing.Id == "Character_Tansy");
        Assert.Single(Objects.FindActive<EditModeProp>(), static thing => thing.Id == "Furniture_Armchair_01");
        Assert.NotNull(Find("Furniture_Sofa_01"));
        Try("EditButton");
        Await(FtuxStep.TextureTab);
    }

    [Fact]
    public void Without_anything_to_teach_with_the_room_is_open()
    {
        using var content = new TestContent().IncludeGameContent();
        Directory.Delete(Path.Combine(content.Path, "ftuxroom"));
        _play.ExpectErrors();
        Come();
        Try("EditButton");
        Assert.True(IsIn("EditBar"));
        Try("Friends");
        Assert.True(Tray("Character").IsShown);
        Assert.False(CoreServices.Get<IFtuxService>()!.IsDollhouseFtuxCompleted || new FtuxSaveDataReader().Read().IsDollhouseFtuxCompleted);
    }
}
