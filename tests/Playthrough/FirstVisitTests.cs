namespace Playthrough.Tests;

/// <summary>Somebody who has never played is shown around the town.</summary>
public sealed class FirstVisitTests : IDisposable
{
    private readonly string player = Directory.CreateTempSubdirectory("player-").FullName;

    public void Dispose() => Directory.Delete(player, true);

    [Fact]
    public void From_the_film_to_the_first_gift_and_on_into_the_town()
    {
        using (var play = new PlayedProgram(player))
        {
            play.AwaitScreen("VIDEO_PLAYER");
            play.GoOut();
            play.Await("voice: VO_FTUX_LEARNTAP");
            play.Keep("first-mat");
        }                                                    // the lights go out

        using (var play = new PlayedProgram(player))
        {
            play.GoOut();
            play.Await("voice: VO_FTUX_FLYBY");              // nothing is left of the first time
            play.Await("voice: VO_FTUX_LEARNTAP");
            play.Tap("Hint/Halo");
            play.Await("voice: VO_FTUX_LEARNSHIMMER");
            play.Keep("first-shimmer");
            play.Walk("FirstShimmer/Shimmer(Clone)", until: "shimmers: 6");
            play.Keep("first-guide");
            play.Walk("Hoofprints/Owner", until: () => play.Last("mission") == "TansySkillActivityManager");       // the last shimmer may have led there
            play.AwaitWay("Ahead(Clone)");
            play.Keep("first-trail");
            play.Walk("Ahead(Clone)", until: () => play.HasWay("Hoofprints/Piece") || play.Last("mission") == "none");
            play.Walk("Hoofprints/Piece", until: "mission: none");
            play.Await("voice: VO_FTUX_FIRSTGIFT");          // somebody may have to finish a greeting first
            play.Keep("first-gift");
            play.Await("voice: VO_FTUX_RESTORE");
            play.StepTowards("TownCenterSpawnPoint");
            play.Keep("first-freedom");
            play.Travel("Beach");
            play.CheckForErrors();
        }

        using (var play = new PlayedProgram(player))
        {
            play.GoOutWith("Tansy");                     // who has been shown around chooses herself
            play.OpenMap();
            play.CheckForErrors();
        }
    }
}
