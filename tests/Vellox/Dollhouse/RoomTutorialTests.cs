using Kestry.Core;
using Kestry.Inventory;
using Kestry.Vellox.Dollhouse;
using Kestry.Vellox.Dollhouse.Painting;
using Kestry.Vellox.Ftux;
using Kestry.Vellox.Props;
using Kestry.Vellox.UI.Carousel;
using Kestry.Voiceovers;
using static Kestry.Vellox.Ftux.IFtuxDollhouseService;

namespace Kestry.Vellox.Tests;

/// <summary>The tutorial that shows first-time players how to furnish their room, one step at a time.</summary>
[Trait("Process", "4")]
public sealed class RoomTutorialTests : IDisposable
{
    private readonly Play _play = new();

    public void Dispose() => _play.Dispose();

    private void EnterRoom()
    {
        _play.Start();
        CoreServices.Get<IFtuxService>()!.SetDollhouseFtuxCompleted(false);
        _play.Tap("Play");
        _play.Arrive("SaltmereBay");
        _play.Travel("CrystalLumenhall");
    }

    private static FtuxStep Step => CoreServices.Get<IFtuxDollhouseService>()!.ActiveFtuxStep;
    private static bool IsShown(string panel) => Objects.Find(panel)!.Get<KUIPanel>()!.IsShown;
    private static int Furniture =>
        CoreServices.Get<IInventoryService>()!.GetCollection("Furniture").Sum(static item => item.Quantity);
    private static KUICarousel Tray(string collection) =>
        (KUICarousel)CoreServices.Get<ICarouselService>()!.GetCarousel(collection)!;
    private static EditModeProp? Find(string id) =>
        Objects.FindActive<EditModeProp>().FirstOrDefault(prop => prop.Id == id);
    private static FurniturePlacementAnimatedProp Tansy => (FurniturePlacementAnimatedProp)Find("Character_Tansy")!;

    private void WaitForStep(FtuxStep step) => _play.StepUntil(() => Step == step, seconds: 8);

    private void TapAndWait(string button)
    {
        _play.Tap(button);
        _play.StepFor(1);
    }

    private void Drag(SceneObject prop, Vector2 to)
    {
        _play.Hand.Drag(Play.PointOf(prop), to, frames: 20);
        _play.StepFor(0.5f);
        Assert.DoesNotContain(prop.AllInChildren<Renderer>(), static part => part.GetBlock().Get<Color>("_Color") == Color.Red);
        _play.Hand.Lift();
        _play.StepFor(1);
    }

    private void DragOut(string collection, Vector3 to)
    {
        var tile = Tray(collection).Items.First(static item => !item.IsUnearned);
        Tray(collection).CarouselRect.SnapToItem((LayoutRect)tile.Transform, ButtonPosition.Middle);
        _play.Step();
        var from = Play.PointOf(tile.Object);
        _play.Hand.Drag(from, from + new Vector2(0, 60));
        _play.StepFor(0.5f);
        _play.Hand.Move(Camera.Main!.WorldToScreen(to).XY());
        _play.StepFor(0.7f);
        Assert.False(IsShown("Chest"));
        _play.Hand.Lift();
        _play.StepFor(1);
    }

    /// <summary>Waits until the pointer appears, and checks its target.</summary>
    private void WaitForPointer(string name, string over)
    {
        var pointer = Objects.Find(name)!.Get<FtuxDollhouseUIHintPointer>()!;
        var image = pointer.Transform.Child(0).Object;
        _play.StepUntil(() => !image.ActiveSelf, seconds: 3);
        _play.StepUntil(() => image.ActiveSelf, seconds: 8);
        _play.Step(2);
        var expected = Play.PointOf(Objects.Find(over)!);
        var actual = Play.PointOf(pointer.Object);
        Assert.True(Vector2.Distance(expected, actual) < 2, $"pointer \"{name}\" is at {actual}, expected {over} at {expected}");
    }

    private void SeatTansy()
    {
        Drag(Tansy.Object, Play.PointOf(Find("Furniture_Armchair_01")!.Object));
        Assert.True(Tansy.IsSeated);
        WaitForStep(FtuxStep.FurnitureTab);
    }

    [Fact]
    public void Tutorial_leads_from_an_empty_room_to_the_first_painted_wall()
    {
        EnterRoom();
        int had = Furniture;
        _play.StepFor(2);
        Assert.False(Objects.Find("Hand")!.Transform.Child(0).Object.ActiveSelf, "the pointer appeared too early");
        WaitForPointer("Hand", over: "Character_Tansy(Clone)");
        TapAndWait("EditButton");
        Assert.Equal((FtuxStep.Welcome, false), (Step, IsShown("EditBar")));
        var position = Tansy.Transform.Position;
        Drag(Tansy.Object, Play.PointOf(Tansy.Object) + new Vector2(0, -60));
        Assert.True(Vector3.Distance(position, Tansy.Transform.Position) < 0.1f, "Tansy could be placed elsewhere than on the seat");
        WaitForPointer("Hand", over: "Character_Tansy(Clone)");
        SeatTansy();

        WaitForPointer("Hand", over: "EditButton");
        TapAndWait("EditButton");
        Assert.Equal((FtuxStep.FurnitureDrag, true), (Step, IsShown("EditBar")));
        WaitForPointer("Hand", over: "Tray");
        foreach (var button in (string[])["Paints", "Friends"]) TapAndWait(button);
        Assert.Null(Objects.Find("CloseButton"));            // the button would have no effect yet
        _play.Hand.PressKey(Key.Escape);
        _play.StepFor(1);
        Assert.Equal((true, true), (IsShown("EditBar"), Tray("Furniture").IsShown));
        DragOut("Furniture", new(0, 0, 3));
        Assert.Equal((had - 1, FtuxStep.PostFurnitureDrag), (Furniture, Step));
        WaitForStep(FtuxStep.TextureTab);
        WaitForPointer("Hand", over: "Paints");
        foreach (var button in (string[])["Friends", "Paints"]) TapAndWait(button);
        Assert.Equal((FtuxStep.TextureDrag, true), (Step, Tray("Texture").IsShown));
        WaitForPointer("Brush", over: "Tray");
        DragOut("Texture", new(0, 8, 6));                       // nothing can be painted above the room
        Assert.Equal(FtuxStep.TextureDrag, Step);
        WaitForPointer("Brush", over: "Tray");
        DragOut("Texture", new(2.5f, 0, 3));

        Assert.Equal(FtuxStep.Complete, Step);               // the tutorial is completed before the praise has ended
        Assert.Equal((true, true), (Tray("Character").IsShown, CoreServices.Get<IFtuxService>()!.IsDollhouseFtuxCompleted));
        TapAndWait("CloseButton");
        Assert.False(IsShown("EditBar"));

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

    /// <summary>Many children want to place all their furniture before they paint anything.</summary>
    [Fact]
    public void Player_can_go_on_furnishing_when_the_tutorial_asks_for_paint()
    {
        EnterRoom();
        int had = Furniture, requests = 0;
        VoiceoverManager.VoiceoverStarted += line =>
        {
            if (line is { IsPlaying: true, Resource.ResourceName: "VO_ROOM_COLOURS" }) requests++;
        };
        SeatTansy();
        TapAndWait("EditButton");
        DragOut("Furniture", new(0, 0, 3));
        var sofa = Find("Furniture_Sofa_01")!;
        Drag(sofa.Object, Play.PointOf(sofa.Object) + new Vector2(-150, 0));
        Assert.InRange(sofa.Transform.Position.X, -3, -1);
        DragOut("Furniture", new(0.5f, 0, 3));
        Assert.Equal(had - 2, Furniture);

        WaitForStep(FtuxStep.TextureTab);
        TapAndWait("Paints");
        TapAndWait("Furniture");
        DragOut("Furniture", new(0, 0, 5));
        Assert.Equal((had - 3, FtuxStep.TextureTab), (Furniture, Step));
        // The narrator does not repeat the request after each piece of furniture.
        Assert.Equal(1, requests);
        WaitForPointer("Hand", over: "Paints");
        TapAndWait("Paints");
        DragOut("Texture", new(2.5f, 0, 3));
        Assert.Equal(FtuxStep.Complete, Step);

        // Now the chest takes back what was placed during the tutorial.
        _play.Hand.Drag(Play.PointOf(sofa.Object), new(110, 110), frames: 20);
        _play.StepFor(0.5f);
        Assert.True(IsShown("Chest"));
        _play.Hand.Lift();
        _play.StepFor(2);
        Assert.Equal((had - 2, null), (Furniture, Find("Furniture_Sofa_01")));
    }

    [Fact]
    public void Reminders_to_paint_become_rarer_while_the_player_goes_on_furnishing()
    {
        EnterRoom();
        SeatTansy();
        TapAndWait("EditButton");
        DragOut("Furniture", new(0, 0, 3));
        WaitForStep(FtuxStep.TextureTab);
        int requests = 0;
        VoiceoverManager.VoiceoverStarted += line =>
        {
            if (line is { IsPlaying: true, Resource.ResourceName: "VO_ROOM_COLOURS" }) requests++;
        };
        var sofa = Find("Furniture_Sofa_01")!.Object;
        double end = Clock.Time + 90;
        for (int side = -1; Clock.Time < end; side = -side)
        {
            Drag(sofa, Play.PointOf(sofa) + new Vector2(150 * side, 0));
            _play.StepFor(3);
        }
        Assert.InRange(requests, 3, 4);
    }

    private static bool IsSeatRequest(ManagedVoiceover line) => line is { IsPlaying: true, Resource.ResourceName: "VO_ROOM_SEAT_TANSY" };

    [Fact]
    public void Unsuccessful_drag_does_not_restart_the_tutorial_voiceover()
    {
        EnterRoom();
        int requests = 0;
        VoiceoverManager.VoiceoverStarted += line => requests += IsSeatRequest(line) ? 1 : 0;
        _play.StepUntil(() => requests == 1, seconds: 20);
        _play.Hand.Drag(Play.PointOf(Tansy.Object), Play.PointOf(Tansy.Object) + new Vector2(0, -60));
        _play.Hand.Lift();
        _play.StepFor(1.5f);
        Assert.Equal(1, requests);
    }

    [Fact]
    public void Tansy_sits_down_if_she_is_released_beside_the_chair()
    {
        EnterRoom();
        WaitForStep(FtuxStep.Welcome);
        var besideChair = Find("Furniture_Armchair_01")!.Transform.Position - new Vector3(1.3f, 0, 0);
        Drag(Tansy.Object, Play.PointOf(Tansy.Object) + OnScreen(besideChair) - OnScreen(Tansy.Transform.Position));
        Assert.True(Tansy.IsSeated);

        static Vector2 OnScreen(Vector3 point) => Camera.Main!.WorldToScreen(point).XY();
    }

    [Fact]
    public void Tutorial_can_be_completed_with_taps_only()
    {
        EnterRoom();
        WaitForStep(FtuxStep.Welcome);
        for (int tap = 0; tap < 3; tap++)
        {
            Assert.False(Tansy.IsSeated);
            _play.Hand.Press(Play.PointOf(Tansy.Object));
            _play.StepFor(tap * 0.4f);                      // small children also tap slowly
            _play.Hand.Lift();
            _play.StepFor(0.3f);
            bool isGliding = Vector3.Distance(Tansy.Model!.Position, Tansy.Transform.Position) > 0.3f;
            Assert.Equal(tap == 2, isGliding);
            _play.StepFor(2);
        }
        Assert.Equal((true, "Sit"), (Tansy.IsSeated, Tansy.Animator!.CurrentClips(0)[0].Clip.Name));
        WaitForStep(FtuxStep.FurnitureTab);
        TapAndWait("EditButton");
        TapTile("Furniture");
        WaitForStep(FtuxStep.TextureTab);
        TapAndWait("Paints");
        TapTile("Texture");
        Assert.Equal(FtuxStep.Complete, Step);
        Assert.Contains(Objects.FindActive<PaintableTarget>(), static wall => wall.IsPainted);

        void TapTile(string collection)
        {
            var tile = Tray(collection).Items.First(static item => !item.IsUnearned);
            Tray(collection).CarouselRect.SnapToItem((LayoutRect)tile.Transform, ButtonPosition.Middle);
            _play.Step();
            _play.Hand.Tap(Play.PointOf(tile.Object));
            _play.StepFor(2);
        }
    }

    [Fact]
    public void Touching_the_wrong_object_shakes_it_and_repeats_the_request()
    {
        EnterRoom();
        int requests = 0;
        VoiceoverManager.VoiceoverStarted += line => requests += IsSeatRequest(line) ? 1 : 0;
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
        // The voiceover with the request plays immediately, after 10 seconds, and after another 20 seconds.
        Assert.Equal(3, requests);

        var position = chair.Transform.Position;
        _play.Hand.Drag(Play.PointOf(chair.Object), new(300, 300));
        Assert.Equal(position, chair.Transform.Position);
        _play.Hand.Lift();
        Assert.Equal(position, chair.Transform.Position);
    }

    [Fact]
    public void Tutorial_skips_the_seating_step_if_the_character_already_sits()
    {
        _play.Start();
        CoreServices.Get<IFtuxService>()!.SetDollhouseFtuxCompleted(false);
        _play.Tap("Play");
        _play.Arrive("SaltmereBay");
        _play.OpenMap();
        _play.TapOnMap("CrystalLumenhall");
        _play.StepUntil(static () => Find("Character_Tansy") is not null && Find("Furniture_Armchair_01") is not null);
        Assert.Equal(FtuxStep.Inactive, Step);
        var chair = Find("Furniture_Armchair_01")!.CharacterPropFurniture!;
        chair.CharacterDroppedOnFurniture(Tansy.Transform.Position, Tansy, automaticDrop: false);
        WaitForStep(FtuxStep.Welcome);
        _play.StepUntil(static () => Step == FtuxStep.FurnitureTab, seconds: 20);
        Assert.True(Tansy.IsSeated);
    }

    [Fact]
    public void Interrupted_tutorial_continues_with_all_props_in_place()
    {
        EnterRoom();
        int had = Furniture;
        SeatTansy();
        _play.Tap("WayHome");
        _play.Arrive("SaltmereBay");

        _play.Travel("CrystalLumenhall");
        _play.StepFor(1);
        Assert.Equal((FtuxStep.FurnitureTab, true), (Step, Tansy.IsSeated));
        TapAndWait("EditButton");
        DragOut("Furniture", new(0, 0, 3));
        Assert.Equal(had - 1, Furniture);

        _play.Crash();
        EnterRoom();
        _play.StepFor(1);
        Assert.False(new FtuxSaveDataReader().Read().IsDollhouseFtuxCompleted);
        Assert.Equal((FtuxStep.FurnitureTab, true, had - 1), (Step, Tansy.IsSeated, Furniture));
        Assert.Single(Objects.FindActive<EditModeProp>(), static prop => prop.Id == "Character_Tansy");
        Assert.Single(Objects.FindActive<EditModeProp>(), static prop => prop.Id == "Furniture_Armchair_01");
        Assert.NotNull(Find("Furniture_Sofa_01"));
        TapAndWait("EditButton");
        WaitForStep(FtuxStep.TextureTab);
    }

    [Fact]
    public void Room_can_be_edited_if_the_tutorial_files_are_missing()
    {
        using var content = new TestContent().IncludeGameContent();
        Directory.Delete(Path.Combine(content.Path, "ftuxroom"));
        _play.ExpectErrors();
        EnterRoom();
        TapAndWait("EditButton");
        Assert.True(IsShown("EditBar"));
        TapAndWait("Friends");
        Assert.True(Tray("Character").IsShown);
        bool isCompleted = CoreServices.Get<IFtuxService>()!.IsDollhouseFtuxCompleted;
        Assert.False(isCompleted || new FtuxSaveDataReader().Read().IsDollhouseFtuxCompleted);
    }
}
