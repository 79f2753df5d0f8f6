namespace Playthrough.Tests;

/// <summary>Uses the developers' panel while the game is running.</summary>
public sealed class DevToolsTests : IDisposable
{
    private readonly string _userFolder = GameProcess.CreatePlayerFolder();

    public void Dispose() => Directory.Delete(_userFolder, true);

    [Fact]
    public void Developers_panel_needs_three_clicks_and_a_code()
    {
        bool wasCodeRequested = false;
        using (var game = new GameProcess(_userFolder, "--developer", "12345"))
        {
            game.AwaitView("LANDING_PAGE");
            OpenTab(game, "Spawn Points");
            Assert.True(wasCodeRequested, "The panel opened without asking for the code");
            game.SaveScreenshot("panel");
            game.Tap("BeachCenterSpawnPoint");
            game.AwaitLocation("Beach");
            game.Tap("FriendTray/Tansy");
            game.Await("friend: Tansy");

            OpenTab(game, "Spawn Points");
            game.Tap("BeachTownAccessSpawnPoint");
            game.Await("loading screen: shown");
            game.Await("loading screen: hidden");
            game.Await(() => game.Distance("BeachTownAccessSpawnPoint") < 2, "The character was not moved to the spawn point");

            OpenTab(game, "Console");
            game.Tap("LockPanel");
            game.Await(() =>
            {
                if (game.LastValue("screen") == "SLMBEACH_STAGE") return true;
                game.PressKey("Escape");
                game.Wait(2);
                return false;
            }, "The map stayed open under the panel");
            game.WalkTowards("BeachCenterSpawnPoint");
            game.SaveScreenshot("locked");

            OpenTab(game, "Statistics");
            game.Tap("Draw Calls Count");
            game.Tap("StatisticsFromLaunch/Knob");
            game.Tap("ShowChosen");
            game.Tap("TakePicture");
            game.Await(() => File.Exists(game.LastValue("Info: Screenshot saved")), "No screenshot was saved");
            game.Terminate();
        }

        using (var game = new GameProcess(_userFolder))
        {
            game.AwaitStill("StatisticsRow(Clone)");
            game.SaveScreenshot("statistics");
            game.AwaitView("LANDING_PAGE");
            game.ClickCorner();
            game.Wait(2);
            Assert.NotEqual("Please Enter Access Code", game.ReadText("AgeGate/Title"));
            Assert.False(game.IsVisible("TabChoice"));
            game.CheckForErrors();
        }

        // Three quick clicks in the corner open the panel. They may also hit a button of the game, which opens another
        // view. If the remaining clicks are then too late, all three are repeated.
        void OpenTab(GameProcess game, string tab)
        {
            game.Await(() =>
            {
                if (game.IsVisible("Shield")) return true;
                game.ClickCorner();
                game.Wait(2);
                if (game.ReadText("AgeGate/Title") != "Please Enter Access Code") return false;
                wasCodeRequested = true;
                for (int digit = 1; digit <= 5; digit++) game.Tap("Numbers/Key" + digit);
                game.Wait(1);
                return false;
            }, "The panel did not open");
            game.TapUntil("TabChoice", () => game.IsVisible("Options/" + tab));
            game.Tap("Options/" + tab);
        }
    }
}
