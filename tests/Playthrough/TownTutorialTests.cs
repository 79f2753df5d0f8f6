namespace Playthrough.Tests;

/// <summary>Plays the tutorial of the town as a new player.</summary>
public sealed class TownTutorialTests : IDisposable
{
    private readonly string _userFolder = Directory.CreateTempSubdirectory("player-").FullName;

    public void Dispose() => Directory.Delete(_userFolder, true);

    [Fact]
    public void Tutorial_restarts_after_a_crash_and_leads_to_the_first_gift()
    {
        using (var game = new GameProcess(_userFolder))
        {
            game.AwaitView("VIDEO_PLAYER");
            game.EnterTown();
            game.Await("voice: VO_FTUX_LEARNTAP");
            game.SaveScreenshot("first-mat");
        }                                                    // kills the game, as a power cut would

        using (var game = new GameProcess(_userFolder))
        {
            game.EnterTown();
            CompleteTutorial(game);
            game.WalkTowards("TownCenterSpawnPoint");
            game.SaveScreenshot("first-freedom");
            game.TravelByMap("Beach");
            game.CheckForErrors();
        }

        using (var game = new GameProcess(_userFolder))
        {
            game.EnterTownWith("Tansy");                     // after the tutorial, the player selects a character
            game.OpenMap();
            game.CheckForErrors();
        }
    }

    /// <summary>
    /// The left hand holds the laptop while the right one plays, and its thumb and palm lie on the picture.
    /// </summary>
    [Fact]
    public void Tutorial_can_be_played_on_a_touch_screen_while_a_palm_rests_on_it()
    {
        using var game = new GameProcess(_userFolder, hasTouchScreen: true);
        game.AwaitView("VIDEO_PLAYER");
        game.EnterTown();
        game.RestPalm(0.04, 0.85);
        CompleteTutorial(game);
        game.CheckForErrors();
    }

    /// <summary>Plays from the arrival in the town to the first gift.</summary>
    private static void CompleteTutorial(GameProcess game)
    {
        game.Await("voice: VO_FTUX_FLYBY");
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
    }
}
