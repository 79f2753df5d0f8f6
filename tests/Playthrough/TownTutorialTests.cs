namespace Playthrough.Tests;

/// <summary>Plays the tutorial of the town as a new player.</summary>
public sealed class TownTutorialTests : IDisposable
{
    private readonly string userFolder = Directory.CreateTempSubdirectory("player-").FullName;

    public void Dispose() => Directory.Delete(userFolder, true);

    [Fact]
    public void Tutorial_restarts_after_a_crash_and_leads_to_the_first_gift()
    {
        using (var game = new GameProcess(userFolder))
        {
            game.AwaitView("VIDEO_PLAYER");
            game.EnterTown();
            game.Await("voice: VO_FTUX_LEARNTAP");
            game.SaveScreenshot("first-mat");
        }                                                    // kills the game, as a power cut would

        using (var game = new GameProcess(userFolder))
        {
            game.EnterTown();
            game.Await("voice: VO_FTUX_FLYBY");              // the tutorial starts from the beginning
            game.Await("voice: VO_FTUX_LEARNTAP");
            game.Tap("Hint/Halo");
            game.Await("voice: VO_FTUX_LEARNSHIMMER");
            game.SaveScreenshot("first-shimmer");
            game.WalkTo("FirstShimmer/Shimmer(Clone)", until: "shimmers: 6");
            game.SaveScreenshot("first-guide");
            // The character may already have reached the NPC while it collected the last shimmer.
            game.WalkTo("Hoofprints/Owner", until: () => game.LastValue("mission") == "TansySkillActivityManager");
            game.AwaitPathTo("Ahead(Clone)");
            game.SaveScreenshot("first-trail");
            game.WalkTo("Ahead(Clone)", until: () => game.HasPathTo("Hoofprints/Piece") || game.LastValue("mission") == "none");
            game.WalkTo("Hoofprints/Piece", until: "mission: none");
            game.Await("voice: VO_FTUX_FIRSTGIFT");          // may be delayed until an NPC has finished its greeting
            game.SaveScreenshot("first-gift");
            game.Await("voice: VO_FTUX_RESTORE");
            game.WalkTowards("TownCenterSpawnPoint");
            game.SaveScreenshot("first-freedom");
            game.TravelByMap("Beach");
            game.CheckForErrors();
        }

        using (var game = new GameProcess(userFolder))
        {
            game.EnterTownWith("Tansy");                     // after the tutorial, the player selects a character
            game.OpenMap();
            game.CheckForErrors();
        }
    }
}
