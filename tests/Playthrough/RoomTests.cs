using System.Globalization;

namespace Playthrough.Tests;

/// <summary>Furnishes and paints the room.</summary>
public sealed class RoomTests : IDisposable
{
    private const string Sofa = "Furniture_Sofa_01(Clone)", Table = "Furniture_CoffeeTable_01(Clone)", Lantern = "Decor_Lantern_01(Clone)";

    private readonly string _userFolder = GameProcess.CreatePlayerFolder();

    public void Dispose() => Directory.Delete(_userFolder, true);

    /// <summary>Returns the ID of an item, its position, and the index of its rotation.</summary>
    private static string[] GetItem(string item, GameProcess game) =>
        game.GetRoomItems().Split(", ").Single(text => text.Contains(item)).Split(' ');

    /// <summary>Returns the position of an item in metres to the right of the room's centre.</summary>
    private static double GetItemX(string item, GameProcess game) =>
        double.Parse(GetItem(item, game)[1], CultureInfo.InvariantCulture);

    [Fact]
    public void Player_furnishes_the_room_and_finds_it_unchanged_later()
    {
        string itemsBefore;
        using (var game = new GameProcess(_userFolder))
        {
            game.EnterTownWith("Tansy");
            game.TakeExitTo("CrystalLumenhall");
            game.SaveScreenshot("room-empty");

            game.Tap("Furniture");
            game.DragInRoom("FurnitureTray/Furniture_Sofa_01", onto: "Carpet");
            // Rotates the sofa. On a busy machine, a click may last too long.
            game.TapUntil(Sofa, () => GetItem("Sofa", game)[^1] != "0");
            game.DragInRoom("FurnitureTray/Furniture_CoffeeTable_01", onto: "Carpet", offsetX: 0.2);
            game.Tap("Decorations");
            game.DragInRoom("DecorationTray/Decor_Lantern_01", onto: Table, offsetX: 0.035);
            var (tableX, lanternX) = (GetItemX("CoffeeTable", game), GetItemX("Lantern", game));
            game.DragInRoom(Table, onto: "Carpet", offsetX: 0.28, gripOffsetY: 0.04);  // also moves the lantern on the table
            Assert.NotEqual(tableX, GetItemX("CoffeeTable", game));
            Assert.Equal(lanternX - tableX, GetItemX("Lantern", game) - GetItemX("CoffeeTable", game), 0.25);
            game.Tap("Friends");
            game.DragInRoom("CharacterTray/Character_Tansy", onto: Sofa);
            game.SaveScreenshot("room-furnished");

            game.Tap("Paints");
            game.DragInRoom("TextureTray/T_Pattern_Stars_01", onto: "MiddleWall(Clone)");
            game.DragInRoom("TextureTray/T_Pattern_Hearts_01", onto: Sofa);
            game.SaveScreenshot("room-painted");
            // The sofa is held by its armrest. Tansy, who sits on it, is removed too.
            game.DragInRoom(Sofa, onto: "Chest", gripOffsetY: 0.1);
            game.Tap("Furniture");
            game.Tap("FurnitureTray/Furniture_Stool_01");    // last, because the game chooses its position, which could be in front of the sofa
            game.AwaitStill("Furniture_Stool_01(Clone)");
            itemsBefore = game.GetRoomItems();
            Assert.DoesNotContain("Sofa", itemsBefore);
            Assert.DoesNotContain("Tansy", itemsBefore);
            game.Tap("CloseButton");
            game.AwaitStill("EditButton");
            game.SaveScreenshot("room-lived-in");
            game.CheckForErrors();
        }                                                    // kills the game

        using (var game = new GameProcess(_userFolder))
        {
            game.EnterTownWith("Brisa");
            game.TravelByMap("CrystalLumenhall");
            Assert.Equal(itemsBefore, game.GetRoomItems());
            game.Tap("Furniture");
            game.AwaitStill("FurnitureTray/Furniture_Sofa_01");
            game.CheckForErrors();
        }
    }
}
