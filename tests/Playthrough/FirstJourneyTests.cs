namespace Playthrough.Tests;

/// <summary>Plays the first two sessions of a player who has already completed the tutorial.</summary>
public sealed class FirstJourneyTests : IDisposable
{
    private readonly string _userFolder = GameProcess.CreatePlayerFolder();

    public void Dispose() => Directory.Delete(_userFolder, true);

    [Fact]
    public void Player_visits_the_beach_and_a_moved_barrel_stays_after_a_restart()
    {
        Vector3 initialPosition;
        using (var game = new GameProcess(_userFolder))
        {
            game.AwaitView("LANDING_PAGE");
            game.SaveScreenshot("landing-page");
            game.Tap("Play");
            game.AwaitLocation("SaltmereBay");
            game.SaveScreenshot("choosing");
            game.Tap("FriendTray/Tansy");
            game.Await("friend: Tansy");
            game.Await("step: stands");
            game.SaveScreenshot("town");

            game.WalkTowards("SquareBench");
            game.SaveScreenshot("bench");

            game.Tap("FriendTray/Tansy");                    // opens the tray with the other characters
            game.Tap("FriendTray/Garrow");
            game.Await("friend: Garrow");

            game.Tap("MapButton");
            game.AwaitView("WORLD_MAP");
            game.SaveScreenshot("map");
            game.Tap("WorldMap/Beach");
            game.AwaitLocation("Beach");
            game.SaveScreenshot("beach");

            game.TakeExitTo("SaltmereBay");
            game.SaveScreenshot("back-in-town");

            // On foot, the character would pass an exit, and could leave the town.
            game.OpenMap();
            game.Tap("WorldMap/SaltmereBay");
            game.AwaitView("SALTMEREBAY_STAGE");
            game.WalkTowards("BarrelCoral1");
            initialPosition = game.GetPosition("BarrelCoral1");
            game.Carry("BarrelCoral1", towards: "TownCenterSpawnPoint");
            game.CloseDisplay();
        }

        using (var game = new GameProcess(_userFolder))
        {
            game.AwaitView("LANDING_PAGE");                // the intro video is not shown again
            game.Await("voice: VO_WELCOME");                 // voiceovers tell children who can't read yet what to do
            game.Await("voice: VO_LANDING");
            game.Tap("Play");
            game.AwaitLocation("SaltmereBay");
            game.Await("voice: VO_FRIEND_CHOOSE");
            game.Tap("FriendTray/Tansy");
            game.Await("voice: VO_FRIEND_TANSY");
            game.Await("voice: VO_IDEA_TOYS");
            game.WalkTowards("SquareBench");
            // The mouse was holding the barrel at this position when the display was closed.
            var position = game.GetPosition("BarrelCoral1");
            Assert.True(Vector3.Distance(position, initialPosition) > 0.5f, "The barrel has returned to its initial position");
            // The barrel lies on the ground, even if a character has knocked it over.
            Assert.InRange(position.Y, -0.1f, 0.4f);

            Leave("leaving-town");
            game.AwaitView("LANDING_PAGE");
            game.Await("loading screen: hidden");
            Leave("leaving");
            game.AwaitExit();

            void Leave(string screenshot)
            {
                game.PressKey("Escape");
                game.AwaitView("QUIT_PROMPT");
                game.SaveScreenshot(screenshot);
                game.Tap("Leave");
            }
        }
    }
}
