using System.Globalization;

namespace Playthrough.Tests;

/// <summary>A rainy afternoon in the palace.</summary>
public sealed class RoomTests : IDisposable
{
    private const string Sofa = "Furniture_Sofa_01(Clone)", Table = "Furniture_CoffeeTable_01(Clone)", Lantern = "Decor_Lantern_01(Clone)";

    private readonly string player = PlayedProgram.NewPlayer();

    public void Dispose() => Directory.Delete(player, true);

    /// <summary>Metres to the right of the room's middle.</summary>
    private static double PlaceOf(string thing, PlayedProgram play) =>
        double.Parse(play.Things().Split(", ").Single(told => told.Contains(thing)).Split(' ')[1], CultureInfo.InvariantCulture);

    [Fact]
    public void A_room_is_furnished_and_stays_so()
    {
        string furnished;
        using (var play = new PlayedProgram(player))
        {
            play.GoOutWith("Tansy");
            play.WalkTo("CrystalLumenhall");
            play.Keep("room-empty");

            play.Tap("Furniture");
            play.Furnish("FurnitureTray/Furniture_Sofa_01", onto: "Carpet");
            play.Tap(Sofa);                                  // turns
            play.Furnish("FurnitureTray/Furniture_CoffeeTable_01", onto: "Carpet", aside: 0.2);
            play.Tap("FurnitureTray/Furniture_Stool_01");
            play.Tap("Decorations");
            play.Furnish("DecorationTray/Decor_Lantern_01", onto: Table, aside: 0.035);
            var (table, lantern) = (PlaceOf("CoffeeTable", play), PlaceOf("Lantern", play));
            play.Furnish(Table, onto: "Carpet", aside: 0.28, grip: 0.04);  // and what stands on it
            Assert.NotEqual(table, PlaceOf("CoffeeTable", play));
            Assert.Equal(lantern - table, PlaceOf("Lantern", play) - PlaceOf("CoffeeTable", play), 0.25);
            play.Tap("Friends");
            play.Furnish("CharacterTray/Character_Tansy", onto: Sofa);
            play.Keep("room-furnished");

            play.Tap("Paints");
            play.Furnish("TextureTray/T_Pattern_Stars_01", onto: "MiddleWall(Clone)");
            play.Furnish("TextureTray/T_Pattern_Hearts_01", onto: Sofa);
            play.Keep("room-painted");
            play.Furnish(Sofa, onto: "Chest", grip: 0.1);       // by its arm, with Tansy
            furnished = play.Things();
            Assert.DoesNotContain("Sofa", furnished);
            Assert.DoesNotContain("Tansy", furnished);
            play.Tap("CloseButton");
            play.AwaitStill("EditButton");
            play.Keep("room-lived-in");
            play.CheckForErrors();
        }                                                    // killed

        using (var play = new PlayedProgram(player))
        {
            play.GoOutWith("Brisa");
            play.Travel("CrystalLumenhall");
            Assert.Equal(furnished, play.Things());
            play.Tap("Furniture");
            play.AwaitStill("FurnitureTray/Furniture_Sofa_01");
            play.CheckForErrors();
        }
    }
}
