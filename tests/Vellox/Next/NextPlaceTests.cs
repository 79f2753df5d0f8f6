using Kestry.Audio;
using Kestry.Characters;
using Kestry.Core;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Activities.TreasureHunt;
using Kestry.Vellox.Locations;

namespace Kestry.Vellox.Tests;

/// <summary>Whoever follows "src/Vellox/README.md" has another place.</summary>
public sealed class NextPlaceTests
{
    private sealed class Yard : OutdoorStage
    {
        public override ELocationID Location => ELocationID.None;
        public int LayerCount => CreateStageLayers()!.Count;
    }

    [Fact]
    public void A_place_may_be_the_same_on_each_visit()
    {
        using var play = new Play();
        Assert.Equal(0, Objects.New("Yard").Add<Yard>().LayerCount);
    }

    [Fact]
    public void Its_road_and_the_map_lead_there_and_it_has_the_music_the_quest_and_the_way_back_that_lie_in_its_folder()
    {
        using var content = new TestContent().IncludeGameContent();
        content.Follow("A new place", ("Attic", "Cellar"));
        using var play = new Play();
        play.StartIn("SaltmereBay");
        play.Tap("Tansy");
        play.StepUntil(static () => CoreServices.Get<ICharactersService>()!.ActiveCharacter is not null);
        play.Lead(static () => Objects.Find("LaterRoads")?.Transform.FindBelow("Way")?.Position, until: static () => Game.IsCovered);
        play.Arrive("Cellar");
        play.StepUntil(static () => AudioManager.Instance.PlayingMusicClipName == "Beach", seconds: 3);
        play.StepUntil(static () => CoreServices.Get<IActivitiesService>()!.GetActivities(nameof(TreasureHuntActivityManager)).Count == 1, seconds: 15);
        play.Lead(static () => Objects.Find("WaysOut")?.Transform.FindBelow("SaltmereBay")?.Position, until: static () => Game.IsCovered);
        play.Arrive("SaltmereBay");
        play.Travel("Cellar");
    }
}
