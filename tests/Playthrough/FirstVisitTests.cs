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
            play.Press("Escape");
            play.AwaitScreen("LANDING_PAGE");
            play.Tap("Play");
            play.AwaitPlace("SaltmereBay");
            play.Await("voice: VO_FTUX_LEARNTAP");
            play.Keep("first-mat");
        }                                                    // the lights go out

        using (var play = new PlayedProgram(player))
        {
            play.AwaitScreen("LANDING_PAGE");
            play.Tap("Play");
            play.AwaitPlace("SaltmereBay");
            play.Await("voice: VO_FTUX_LEARNTAP");
            play.Tap("Hint/Halo");
            play.Await("voice: VO_FTUX_LEARNSHIMMER");
            play.Keep("first-shimmer");
            while (play.Last("shimmers") != "6") play.Walk("FirstShimmer/Shimmer(Clone)", near: 0.4);
            play.Walk("Owner", until: "mission: TansySkillActivityManager");
            play.CheckForErrors();
        }
    }
}
