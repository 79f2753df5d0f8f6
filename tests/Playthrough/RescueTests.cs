namespace Playthrough.Tests;

/// <summary>A gull leads Garrow to somebody who is stuck. Where it waits is drawn anew each time.</summary>
public sealed class RescueTests : IDisposable
{
    private const string Gull = "Guide(Clone)", Hay = "Hay(Clone)";

    private readonly string player = PlayedProgram.NewPlayer();

    public void Dispose() => Directory.Delete(player, true);

    [Fact]
    public void Garrow_runs_after_the_gull_on_the_beach()
    {
        using var play = new PlayedProgram(player);
        play.GoOutWith("Garrow");
        play.Travel("Beach");

        Follow();
        play.Keep("rescue-follow");
        play.Change("Garrow", "Brisa");
        play.Await(() => play.Last("mission") == "none", "nobody noticed that Garrow has gone");
        play.Change("Brisa", "Garrow");

        Follow();                                            // the same way is offered at once
        play.Await(() => play.Sees("Exclamation") || play.HasWay(Hay), "the gull does not wait");      // it calls, if the hay was not near already
        play.Keep("rescue-waits");
        play.Await(() =>
        {
            if (play.HasWay(Hay)) return true;
            if (play.Last("mission") == "none")              // the finger has met Brisa, who still stands about
            {
                play.Change("Brisa", "Garrow");
                Follow();
            }
            else play.Walk(Gull, near: 1.5);
            return false;
        }, "the gull did not lead to the hay");
        play.Walk(Hay, until: "mission: none");
        play.Keep("rescue-free");
        play.CheckForErrors();

        void Follow()
        {
            play.AwaitWay("Welcome");
            play.WalkIntoMission("CritterRescueActivityManager", "Welcome", "Beach", otherPlace: "SaltmereBay");
            play.AwaitStill("Exclamation");
            play.Walk(Gull, near: 1.5);
        }
    }
}
