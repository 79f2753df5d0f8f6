namespace Playthrough.Tests;

/// <summary>What a child does on the first evening with the game, and on the second.</summary>
public sealed class FirstJourneyTests : IDisposable
{
    private readonly string player = PlayedProgram.NewPlayer();

    public void Dispose() => Directory.Delete(player, true);

    [Fact]
    public void From_the_splash_into_the_town_to_the_beach_and_home()
    {
        Vector3 barrel;
        using (var play = new PlayedProgram(player))
        {
            play.AwaitScreen("LANDING_PAGE");
            play.Keep("landing-page");
            play.Tap("Play");
            play.AwaitPlace("SaltmereBay");
            play.Keep("choosing");
            play.Tap("FriendTray/Tansy");
            play.Await("friend: Tansy");
            play.Await("step: stands");
            play.Keep("town");

            play.StepTowards("SquareBench");
            play.Keep("bench");

            play.Tap("FriendTray/Tansy");                    // opens the faces
            play.Tap("FriendTray/Garrow");
            play.Await("friend: Garrow");

            play.Tap("MapButton");
            play.AwaitScreen("WORLD_MAP");
            play.Keep("map");
            play.Tap("WorldMap/Beach");
            play.AwaitPlace("Beach");
            play.Keep("beach");

            play.WalkTo("SaltmereBay");
            play.Keep("back-in-town");

            play.OpenMap();                                  // on foot she would come by the gate, and a step could end there
            play.Tap("WorldMap/SaltmereBay");
            play.AwaitScreen("SALTMEREBAY_STAGE");
            play.StepTowards("BarrelCoral1");
            barrel = play.Place("BarrelCoral1");
            play.Carry("BarrelCoral1", towards: "TownCenterSpawnPoint");
            play.LoseScreen();
        }

        using (var play = new PlayedProgram(player))
        {
            play.AwaitScreen("LANDING_PAGE");                // the film is known
            play.Await("voice: VO_WELCOME");                 // who cannot read waits until she is told what to do
            play.Await("voice: VO_LANDING");
            play.Tap("Play");
            play.AwaitPlace("SaltmereBay");
            play.Await("voice: VO_FRIEND_CHOOSE");
            play.Tap("FriendTray/Tansy");
            play.Await("voice: VO_FRIEND_TANSY");
            play.Await("voice: VO_IDEA_TOYS");
            play.StepTowards("SquareBench");
            var put = play.Place("BarrelCoral1");            // where the hand held it at last
            Assert.True(Vector3.Distance(put, barrel) > 0.5f, "the barrel is back at its first place");
            Assert.InRange(put.Y, -0.1f, 0.4f);              // on the ground, also if somebody has knocked it over

            Leave("leaving-town");
            play.AwaitScreen("LANDING_PAGE");
            play.Await("loading screen: hidden");
            Leave("leaving");
            play.AwaitEnd();

            void Leave(string picture)
            {
                play.Press("Escape");
                play.AwaitScreen("QUIT_PROMPT");
                play.Keep(picture);
                play.Tap("Leave");
            }
        }
    }
}
