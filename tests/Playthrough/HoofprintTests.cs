namespace Playthrough.Tests;

/// <summary>Somebody has broken a vase, and Tansy finds the other half. Where the trail begins is drawn anew on each visit.</summary>
public sealed class HoofprintTests : IDisposable
{
    private const string Mission = "TansySkillActivityManager", Owner = "Hoofprints/Owner", Ahead = "Ahead(Clone)", Vase = "Hoofprints/Piece", WayBack = "WayBack(Clone)";

    private readonly string player = PlayedProgram.NewPlayer();

    public void Dispose() => Directory.Delete(player, true);

    [Fact]
    public void Tansy_reads_the_hoofprints_and_comes_back_to_them()
    {
        using var play = new PlayedProgram(player);
        play.GoOutWith("Brisa");

        play.AwaitWay(Owner);
        play.Visit(Owner, near: 1.5, "SaltmereBay", otherPlace: "Beach");      // Brisa can't help, and the faces open
        play.Keep("trail-hint");
        play.Change("Brisa", "Tansy");
        play.WalkIntoMission(Mission, Owner, "SaltmereBay", otherPlace: "Beach");      // a tap beside the tray may have led them away
        Follow();
        play.Keep("trail-vase");
        play.Await("gift: shown");                           // the ring of shimmer is worth a first one
        play.Travel("Beach");
        play.Travel("SaltmereBay");
        do
        {
            play.AwaitWay(Owner);
            play.WalkIntoMission(Mission, Owner, "SaltmereBay", otherPlace: "Beach");
            play.AwaitWay(Ahead);
            play.Walk("TownCenterSpawnPoint", until: () => IsAstray() || play.Distance("TownCenterSpawnPoint") < 1);
            play.Walk("WaysOut/Beach", until: IsAstray);     // the trail may begin in the middle of the town
            play.Keep("trail-warning");
            play.Walk(WayBack, until: () => !play.HasWay(WayBack));
        }
        while (HasGone());                                   // too late: the trail begins again
        Follow();
        play.CheckForErrors();

        bool HasGone() => play.Last("mission") == "none";
        bool IsAstray() => play.HasWay(WayBack) || HasGone();

        void Follow()
        {
            do
            {
                if (play.Last("friend") != "Tansy")          // the finger has met another friend on the way
                {
                    play.Change(play.Last("friend"), "Tansy");
                    play.WalkIntoMission(Mission, Owner, "SaltmereBay", otherPlace: "Beach");
                }
                play.AwaitWay(Ahead);
                play.Walk(Ahead, until: () => play.HasWay(Vase) || HasGone());
                play.Walk(Vase, until: HasGone);
            }
            while (play.Last("friend") != "Tansy");
        }
    }
}
