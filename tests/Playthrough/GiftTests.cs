namespace Playthrough.Tests;

/// <summary>Somebody new gathers shimmer until there is a gift.</summary>
public sealed class GiftTests : IDisposable
{
    private readonly string player = Directory.CreateTempSubdirectory("player-").FullName;

    public void Dispose() => Directory.Delete(player, true);

    [Fact]
    public void Twenty_shimmers_bring_a_thing_for_the_room()
    {
        using var play = new PlayedProgram(player);
        play.AwaitScreen("VIDEO_PLAYER");
        play.Press("Escape");
        play.AwaitScreen("LANDING_PAGE");
        play.Tap("Play");
        play.AwaitPlace("SaltmereBay");
        play.Tap("FriendTray/Brisa");
        play.Await("friend: Brisa");
        play.Await("step: stands");
        Gather(static count => count >= 14);
        play.Keep("gathered");

        play.Tap("MapButton");
        play.Tap("WorldMap/Beach");
        play.AwaitPlace("Beach");
        Gather(static count => count < 14);                  // the twentieth begins anew
        for (int i = 0; i < 3; i++)
        {
            play.Tap("Payoff(Clone)/Box");
            play.Keep("gift" + i);
        }
        play.Tap("MapButton");                               // the place is as it was
        play.AwaitScreen("WORLD_MAP");
        Assert.NotEmpty(Directory.GetFiles(player, "Decoration.bin", SearchOption.AllDirectories));
        play.CheckForErrors();

        void Gather(Func<int, bool> isEnough)
        {
            for (int ways = 0; !isEnough(Count()); ways++)
            {
                Assert.True(ways < 400, $"after {ways} ways there were {Count()} shimmers");
                play.Walk("Shimmer(Clone)", near: 0.4);
                PlayedProgram.Pause(Count() >= 18 ? 2 : 0.2);                   // or the hand that leads to the next one would open the gift
            }
        }

        int Count() => int.Parse(play.Last("shimmers"), System.Globalization.CultureInfo.InvariantCulture);
    }
}
