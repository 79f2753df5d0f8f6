namespace Playthrough.Tests;

/// <summary>Somebody knows the town, and comes into the palace for the first time.</summary>
public sealed class RoomLessonTests : IDisposable
{
    private const string Tansy = "Character_Tansy(Clone)", Chair = "Furniture_Armchair_01(Clone)";

    private readonly string player = PlayedProgram.NewPlayer(knowsRoom: false);

    public void Dispose() => Directory.Delete(player, true);

    [Fact]
    public void Tansy_sits_down_and_a_wall_is_painted_before_everybody_moves_in()
    {
        string furnished;
        using (var play = new PlayedProgram(player))
        {
            play.GoOutWith("Tansy");
            play.Travel("CrystalLumenhall");
            play.Await("voice: VO_ROOM_WELCOME");
            play.Await("voice: VO_ROOM_SEAT_TANSY");
            play.Keep("lesson-tansy");
            play.Pull(Tansy, onto: Chair, until: "voice: VO_ROOM_COMFY");
            play.Await("voice: VO_ROOM_EDIT");
            play.Keep("lesson-button");
            play.Tap("EditButton");
            play.Await("voice: VO_ROOM_PULL");
            play.Pull("FurnitureTray/Furniture_Sofa_01", onto: "Carpet", until: "voice: VO_ROOM_LOVELY");
            play.Tap("WayHome");                             // in the middle
            play.AwaitPlace("SaltmereBay");

            play.Travel("CrystalLumenhall");
            play.Await("voice: VO_ROOM_EDIT");               // she still sits there, and the sofa stands
            play.Tap("EditButton");
            play.Await("voice: VO_ROOM_COLOURS");
            play.Tap("Paints");
            play.Await("voice: VO_ROOM_PAINT");
            play.Keep("lesson-paint");
            play.Pull("TextureTray/T_Pattern_Stars_01", onto: "MiddleWall(Clone)", until: "voice: VO_ROOM_BEAUTIFUL");
            play.Await("voice: VO_ROOM_MOVE_IN");
            play.Furnish("CharacterTray/Character_Brisa", onto: "Furniture_Sofa_01(Clone)");
            play.Keep("lesson-end");
            furnished = play.Things();
            play.CheckForErrors();
        }                                                    // killed

        using (var play = new PlayedProgram(player))
        {
            play.GoOutWith("Garrow");
            play.Travel("CrystalLumenhall");
            play.AwaitStill("CloseButton");                  // nobody has to be shown anything
            Assert.Equal(furnished, play.Things());
            play.CheckForErrors();
        }
    }
}
