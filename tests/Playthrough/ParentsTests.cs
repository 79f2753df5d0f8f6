namespace Playthrough.Tests;

/// <summary>What parents do before they hand the computer to their child.</summary>
public sealed class ParentsTests : IDisposable
{
    private readonly string player = PlayedProgram.NewPlayer();

    public void Dispose() => Directory.Delete(player, true);

    [Fact]
    public void A_wrong_answer_keeps_the_child_out_and_what_a_parent_has_chosen_lasts()
    {
        using (var play = new PlayedProgram(player))
        {
            play.AwaitScreen("LANDING_PAGE");

            play.Tap("Gear");
            play.AwaitScreen("AGE_GATE");
            play.AnswerNumbers(isRight: false);
            play.Await(() => play.Read("Typed") is null, "nobody asked anew");
            play.AnswerNumbers(isRight: false);
            play.AwaitScreen("LANDING_PAGE");

            play.Tap("Gear");
            play.AwaitScreen("AGE_GATE");
            play.Keep("question");
            play.AnswerNumbers(isRight: true);
            play.AwaitScreen("SETTINGS");
            play.Tap("Row00Music/Switch");
            play.Await("silent: music");
            play.Tap("Row02Voices/Switch");
            play.Await("silent: music voices");
            play.Tap("Languages/de");
            play.Await("language: de");
            play.Keep("settings");
            play.Tap("Home");
            play.AwaitScreen("LANDING_PAGE");
            play.Minimise();
            play.StartAgain();
            play.Minimise();
            play.End();
        }

        using (var play = new PlayedProgram(player))
        {
            play.Await("language: de");
            play.Await("silent: music voices");
            play.AwaitScreen("LANDING_PAGE");
            play.CheckForErrors();
        }
    }
}
