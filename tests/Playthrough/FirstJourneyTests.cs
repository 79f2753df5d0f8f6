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
            play.Await("screen: VIDEO_PLAYER", 120);         // it may have to be built first; somebody new begins with the film
            play.Press("Escape");
            play.Await("screen: LANDING_PAGE");
            play.Keep("landing-page");
            play.Click(0.5, 0.78);
            AwaitPlace(play, "SaltmereBay");
            play.Keep("choosing");
            play.Click(0.06, 0.1);
            play.Await("friend: Tansy");
            play.Await("step: stands");
            play.Keep("town");

            play.Click(0.88, 0.72);
            play.Await("step: walks");
            play.Await("step: stands");
            play.Keep("quay");

            play.Click(0.06, 0.1);                           // opens the faces
            PlayedProgram.Pause(1);
            play.Click(0.06, 0.27);
            play.Await("friend: Garrow");

            play.Click(0.94, 0.12);
            play.Await("screen: WORLD_MAP");
            play.Keep("map");
            play.Click(0.75, 0.7);
            AwaitPlace(play, "Beach");
            play.Keep("beach");

            play.Hold(0.05, 0.53, () => AwaitPlace(play, "SaltmereBay"));
            play.Keep("back-in-town");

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
            AwaitPlace(play, "SaltmereBay");
            play.Click(0.06, 0.58);
            play.Await("friend: Brisa");
            play.CheckForErrors();
        }
    }

    private static void AwaitPlace(PlayedProgram play, string name)
    {
        play.Await("stage: " + name, 20);
        play.Await("loading screen: hidden");
    }
}
