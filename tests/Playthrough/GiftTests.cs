namespace Playthrough.Tests;

/// <summary>Somebody new gathers shimmer until there is a gift.</summary>
public sealed class GiftTests : IDisposable
{
    private readonly string player = PlayedProgram.NewPlayer();

    public void Dispose() => Directory.Delete(player, true);

    [Fact]
    public void Twenty_shimmers_bring_a_thing_for_the_room()
    {
        using var play = new PlayedProgram(player);
        play.GoOutWith("Brisa");
        for (int ways = 0, before = 0, now; (now = play.Collect("Shimmer(Clone)", "shimmers")) >= before; before = now)
        {
            Assert.True(ways++ < 400, $"after {ways} ways there were {now} shimmers");
            if (now == before) play.Travel(play.Last("stage") == "SaltmereBay" ? "Beach" : "SaltmereBay");      // nothing is left here
        }
        play.Await("gift: shown");                           // the twentieth begins anew
        play.Keep("gift");
        play.OpenMap();                                      // the place is as it was
        Assert.NotEmpty(Directory.GetFiles(player, "Decoration.bin", SearchOption.AllDirectories));
        play.CheckForErrors();
    }
}
