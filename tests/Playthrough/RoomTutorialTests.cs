namespace Playthrough.Tests;

/// <summary>Plays the tutorial of the room, as a player who has completed that of the town.</summary>
public sealed class RoomTutorialTests : IDisposable
{
    private const string Tansy = "Character_Tansy(Clone)", Chair = "Furniture_Armchair_01(Clone)";

    private readonly string _userFolder = GameProcess.CreatePlayerFolder(hasCompletedRoomTutorial: false);

    public void Dispose() => Directory.Delete(_userFolder, true);

    [Fact]
    public void Room_tutorial_continues_after_a_break_and_runs_only_once()
    {
        string itemsBefore;
        using (var game = new GameProcess(_userFolder))
        {
            game.EnterTownWith("Tansy");
            game.TravelByMap("CrystalLumenhall");
            game.Await("voice: VO_ROOM_WELCOME");
            game.Await("voice: VO_ROOM_SEAT_TANSY");
            game.SaveScreenshot("lesson-tansy");
            game.DragUntil(Tansy, onto: Chair, until: "voice: VO_ROOM_COMFY");
            game.Await("voice: VO_ROOM_EDIT");
            game.SaveScreenshot("lesson-button");
            game.Tap("EditButton");
            game.Await("voice: VO_ROOM_PULL");
            game.DragUntil("FurnitureTray/Furniture_Sofa_01", onto: "Carpet", until: "voice: VO_ROOM_LOVELY");
            game.Tap("WayHome");                             // leaves during the tutorial
            game.AwaitLocation("SaltmereBay");

            game.TravelByMap("CrystalLumenhall");
            // The tutorial continues with this step only if Tansy and the sofa are still where the player has put them.
            game.Await("voice: VO_ROOM_EDIT");
            game.Tap("EditButton");
            game.Await("voice: VO_ROOM_COLOURS");
            game.Tap("Paints");
            game.Await("voice: VO_ROOM_PAINT");
            game.SaveScreenshot("lesson-paint");
            game.DragUntil("TextureTray/T_Pattern_Stars_01", onto: "MiddleWall(Clone)", until: "voice: VO_ROOM_BEAUTIFUL");
            game.Await("voice: VO_ROOM_MOVE_IN");
            game.DragInRoom("CharacterTray/Character_Brisa", onto: "Furniture_Sofa_01(Clone)");
            game.SaveScreenshot("lesson-end");
            itemsBefore = game.GetRoomItems();
            game.CheckForErrors();
        }                                                    // kills the game

        using (var game = new GameProcess(_userFolder))
        {
            game.EnterTownWith("Garrow");
            game.TravelByMap("CrystalLumenhall");
            game.AwaitStill("CloseButton");                  // the tutorial is not shown again
            Assert.Equal(itemsBefore, game.GetRoomItems());
            game.CheckForErrors();
        }
    }
}
