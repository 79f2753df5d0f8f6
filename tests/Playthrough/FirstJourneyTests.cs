namespace Playthrough.Tests;

/// <summary>What a child does on the first evening with the game, and on the second.</summary>
public sealed class FirstJourneyTests : IDisposable
{
    private readonly string player = Directory.CreateTempSubdirectory("player-").FullName;

    public void Dispose() => Directory.Delete(player, true);

    [Fact]
    public void From_the_splash_into_the_town_to_the_beach_and_home()
    {
        using (var play = new PlayedProgram(player))
        {
            play.Await("screen: VIDEO_PLAYER", 30);          // somebody new begins with the film
            play.Press("Escape");
            play.Await("screen: LANDING_PAGE");
            play.Keep("landing-page");
            play.Click(0.5, 0.78);
            play.Await("stage: SaltmereBay", 20);
            play.Await("loading screen: hidden");
            play.Keep("town");

            play.Click(0.7, 0.6);
            play.Await("step: walks");
            play.Await("step: stands", 20);
            play.Keep("walked");

            play.Click(0.94, 0.12);
            play.Await("screen: WORLD_MAP");
            play.Keep("map");
            play.Click(0.75, 0.7);
            play.Await("stage: Beach", 20);
            play.Await("loading screen: hidden");
            play.Keep("beach");

            play.Press("Escape");
            play.Await("screen: DIALOG_PROMPT");
            play.Keep("leaving");
            play.Click(0.575, 0.535);
            play.AwaitEnd();
        }

        using (var play = new PlayedProgram(player))
        {
            play.Await("screen: LANDING_PAGE", 30);          // the film is known
            play.Click(0.5, 0.78);
            play.Await("stage: SaltmereBay", 20);
            play.Await("loading screen: hidden");
            play.CheckForErrors();
        }
    }
}
