namespace Playthrough.Tests;

/// <summary>People ask for things, and the child brings them. Where they stand is drawn anew each time.</summary>
public sealed class QuestTests : IDisposable
{
    private readonly string player = Directory.CreateTempSubdirectory("player-").FullName;

    public void Dispose() => Directory.Delete(player, true);

    private PlayedProgram Begin()
    {
        var play = new PlayedProgram(player);
        play.AwaitScreen("VIDEO_PLAYER");
        play.Press("Escape");
        play.AwaitScreen("LANDING_PAGE");
        play.Tap("Play");
        play.AwaitPlace("SaltmereBay");
        play.Tap("FriendTray/Brisa");
        play.Await("friend: Brisa");
        play.Await("step: stands");
        return play;
    }

    [Fact]
    public void Lost_things_are_found_and_brought_back()
    {
        using var play = Begin();
        play.Walk("Around", until: "mission: TreasureHuntActivityManager");
        play.Keep("hunt-asked");
        Find();
        play.Keep("hunt-found");
        play.Walk("Around", until: "mission: none");
        for (int i = 0; i < 3; i++) play.Tap("Payoff(Clone)/Box");                 // the ring of shimmer is worth a first gift
        play.AwaitStill("MapButton");

        play.Walk("Around", until: "mission: TreasureHuntActivityManager");
        play.AwaitWay("Touch");
        play.Tap("MapButton");
        play.AwaitScreen("WORLD_MAP");
        play.Tap("Back");
        play.Tap("FriendTray/Brisa");
        play.Tap("FriendTray/Coralie");
        play.Await("friend: Coralie");
        Find();
        play.Walk("Around", until: "mission: none");
        play.Keep("hunt-thanked");

        play.Walk("Around", until: "mission: TreasureHuntActivityManager");
        Find();
        Travel("Beach");
        Travel("SaltmereBay");
        play.CheckForErrors();

        void Find()
        {
            play.AwaitWay("Touch");
            play.Walk("Touch", near: 0.3);
        }

        void Travel(string place)
        {
            play.Tap("MapButton");
            play.Tap("WorldMap/" + place);
            play.AwaitPlace(place);
            play.AwaitWay("Around");
        }
    }

    [Fact]
    public void Things_are_gathered_with_and_without_a_clock()
    {
        using var play = Begin();
        play.Tap("MapButton");
        play.Tap("WorldMap/NimbrelHeights");
        play.AwaitPlace("NimbrelHeights");
        for (int done = 0; done < 2; done++)
        {
            Ask();
            if (play.Read("GatherCounter(Clone)/Goal") is null)     // against the clock: first it runs out over nothing
            {
                play.Await("mission: none", patience: 300);
                play.StepTowards("WaysOut/SaltmereBay");     // who is there already is asked again with the next step
                Ask();
            }
            play.Keep("gather" + done);
            play.Await(() =>
            {
                play.Walk("Touch", near: 0.3);
                return !play.HasWay("Touch");
            }, "not enough was gathered", patience: 300);
            play.Walk("Wanted", until: "mission: none");
        }
        play.CheckForErrors();

        void Ask()
        {
            // Whoever has lost something may stand on the way. Who leaves the place has not promised anything.
            while (play.WalkIntoMission("Wanted") != "GatherActivityManager")
                foreach (var place in (string[])["SaltmereBay", "NimbrelHeights"])
                {
                    play.Tap("MapButton");
                    play.Tap("WorldMap/" + place);
                    play.AwaitPlace(place);
                }
            play.AwaitWay("Touch");
        }
    }
}
