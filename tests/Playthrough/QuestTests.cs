namespace Playthrough.Tests;

/// <summary>People have lost things, and the child finds them. Where they stand is drawn anew each time.</summary>
public sealed class QuestTests : IDisposable
{
    private readonly string player = PlayedProgram.NewPlayer();

    public void Dispose() => Directory.Delete(player, true);

    [Fact]
    public void Lost_things_are_found_and_brought_back()
    {
        using var play = new PlayedProgram(player);
        play.GoOutWith("Brisa");
        Ask();
        play.Keep("hunt-asked");
        play.Fetch("Lost");
        play.Keep("hunt-found");
        play.Walk("Around", until: "mission: none");

        Ask();
        play.OpenMap();
        play.Tap("Back");
        play.Change("Brisa", "Coralie");
        play.Fetch("Lost");
        play.Walk("Around", until: "mission: none");
        play.Keep("hunt-thanked");

        Ask();
        play.Fetch("Lost");
        play.Travel("Beach");                                // and whoever waits for it waits in vain
        play.Travel("SaltmereBay");
        play.AwaitWay("Around");
        play.CheckForErrors();

        void Ask()
        {
            play.WalkIntoMission("TreasureHuntActivityManager", "Around", "SaltmereBay", otherPlace: "Beach");
            play.AwaitWay("Lost");
        }
    }
}
