namespace Playthrough.Tests;

/// <summary>Somebody who looks for a fault opens the panel over the game.</summary>
public sealed class DevToolsTests : IDisposable
{
    private readonly string player = PlayedProgram.NewPlayer();

    public void Dispose() => Directory.Delete(player, true);

    [Fact]
    public void Three_clicks_and_a_code_lead_anywhere()
    {
        bool hasCode = false;
        using (var play = new PlayedProgram(player, "developer=12345"))
        {
            play.AwaitScreen("LANDING_PAGE");
            Open(play, "Spawn Points");
            Assert.True(hasCode, "nobody asked for the code");
            play.Keep("panel");
            play.Tap("BeachCenterSpawnPoint");
            play.AwaitPlace("Beach");
            play.Tap("FriendTray/Tansy");
            play.Await("friend: Tansy");

            Open(play, "Spawn Points");
            play.Tap("BeachTownAccessSpawnPoint");
            play.Await("loading screen: shown");
            play.Await("loading screen: hidden");
            play.Await(() => play.Distance("BeachTownAccessSpawnPoint") < 2, "the friend is somewhere else");

            Open(play, "Console");
            play.Tap("LockPanel");
            play.Await(() =>
            {
                if (play.Last("screen") == "SLMBEACH_STAGE") return true;
                play.Press("Escape");
                play.Wait(2);
                return false;
            }, "the map stays open under the panel");
            play.StepTowards("BeachCenterSpawnPoint");
            play.Keep("locked");

            Open(play, "Statistics");
            play.Tap("Draw Calls Count");
            play.Tap("StatisticsFromLaunch/Knob");
            play.Tap("ShowChosen");
            play.Tap("TakePicture");
            play.Await(() => File.Exists(play.Last("Info: Screenshot saved")), "there is no picture");
            play.End();
        }

        using (var play = new PlayedProgram(player))
        {
            play.AwaitStill("StatisticsRow(Clone)");
            play.Keep("statistics");
            play.AwaitScreen("LANDING_PAGE");
            play.ClickCorner();
            play.Wait(2);
            Assert.NotEqual("Please Enter Access Code", play.Read("AgeGate/Title"));
            Assert.False(play.Sees("TabChoice"));
            play.CheckForErrors();
        }

        // The corner holds buttons of the game, too. What they open may take so long that the next clicks come too late.
        void Open(PlayedProgram play, string tab)
        {
            play.Await(() =>
            {
                if (play.Sees("Shield")) return true;
                play.ClickCorner();
                play.Wait(2);
                if (play.Read("AgeGate/Title") != "Please Enter Access Code") return false;
                hasCode = true;
                for (int digit = 1; digit <= 5; digit++) play.Tap("Numbers/Key" + digit);
                play.Wait(1);
                return false;
            }, "the panel does not open");
            play.TapUntil("TabChoice", () => play.Sees("Options/" + tab));
            play.Tap("Options/" + tab);
        }
    }
}
