namespace Playthrough.Tests;

/// <summary>A child who goes everywhere on foot.</summary>
public sealed class RoadsTests : IDisposable
{
    private readonly string player = PlayedProgram.NewPlayer();

    public void Dispose() => Directory.Delete(player, true);

    [Fact]
    public void Each_road_leads_there_and_back_and_the_pumpkin_lies_where_it_was_put()
    {
        using var play = new PlayedProgram(player);
        play.GoOutWith("Brisa");

        foreach (var place in (string[])["NimbrelHeights", "Beach", "Garden"])
        {
            play.Travel(place);
            play.Keep(place);
            play.WalkTo("SaltmereBay");
            play.WalkTo(place);                               // the road begins where the other one ended
        }

        double before = play.Distance("PumpkinHoney2");
        play.Carry("PumpkinHoney2", towards: "GardenCenterSpawnPoint");
        play.WalkTo("SaltmereBay");
        play.WalkTo("Garden");
        Assert.True(Math.Abs(play.Distance("PumpkinHoney2") - before) > 0.7, "the pumpkin is back at its first place");
        play.CheckForErrors();
    }
}
