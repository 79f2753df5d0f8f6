namespace Playthrough.Tests;

/// <summary>Changes the settings as a parent does before a child plays.</summary>
public sealed class SettingsTests : IDisposable
{
    private readonly string _userFolder = GameProcess.CreatePlayerFolder();

    public void Dispose() => Directory.Delete(_userFolder, true);

    [Fact]
    public void Settings_need_the_age_gate_and_persist_after_a_restart()
    {
        using (var game = new GameProcess(_userFolder))
        {
            game.AwaitView("LANDING_PAGE");

            game.Tap("Gear");
            game.AwaitView("AGE_GATE");
            game.AnswerNumbers(isRight: false);
            game.Await(() => game.ReadText("Typed") is null, "The age gate did not ask again");
            game.AnswerNumbers(isRight: false);
            game.AwaitView("LANDING_PAGE");

            game.Tap("Gear");
            game.AwaitView("AGE_GATE");
            game.SaveScreenshot("question");
            game.AnswerNumbers(isRight: true);
            game.AwaitView("SETTINGS");
            game.Tap("Row00Music/Switch");
            game.Await("silent: music");
            game.Tap("Row02Voices/Switch");
            game.Await("silent: music voices");
            game.Tap("Languages/de");
            game.Await("language: de");
            game.SaveScreenshot("settings");
            game.Tap("Home");
            game.AwaitView("LANDING_PAGE");
            game.Minimise();
            game.StartSecondInstance();
            game.Minimise();
            game.Terminate();
        }

        using (var game = new GameProcess(_userFolder))
        {
            game.Await("language: de");
            game.Await("silent: music voices");
            game.AwaitView("LANDING_PAGE");
            game.SwitchMonitorOffAndOn();
            game.CheckForErrors();
        }
    }
}
