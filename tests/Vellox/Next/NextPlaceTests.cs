using Kestry.Audio;
using Kestry.Characters;
using Kestry.Core;
using Kestry.Tagging;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Activities.TreasureHunt;
using Kestry.Vellox.Locations;

namespace Kestry.Vellox.Tests;

/// <summary>The new place in "content/README.md", which others copy.</summary>
public sealed class NextPlaceTests
{
    private sealed class CellarStage : OutdoorStage
    {
        public override string Name => "Cellar";             // its location would bring it
        public override ELocationID Location => ELocationID.None;
        protected override IReadOnlyList<string> LayoutKeys => ["Scenes/CellarRain"];
    }

    private sealed class Yard : OutdoorStage
    {
        public override ELocationID Location => ELocationID.None;
        protected override IReadOnlyList<string> LayoutKeys => [];
        public int LayerCount => CreateStageLayers()!.Count;
    }

    [Fact]
    public void A_place_may_be_the_same_on_each_visit()
    {
        using var play = new Play();
        Assert.Equal(0, Objects.New("Yard").Add<Yard>().LayerCount);
    }

    private sealed class CellarTags(string value) : Tag(value)
    {
        public static readonly CellarTags CellarTownAccessSpawnPoint = new("CellarTownAccessSpawnPoint"), CellarAccessSpawnPoint = new("CellarAccessSpawnPoint");
    }

    [Fact]
    public void It_has_the_music_the_quest_and_the_way_back_that_lie_in_its_folder()
    {
        using var content = new ContentFolder().WithGame();
        content.Follow("A new place", ("Attic", "Cellar"));
        using var play = new Play();
        play.Start();
        Stages.Journey.Begin("GO_TO_CELLAR", CellarTags.CellarTownAccessSpawnPoint);
        play.Arrive("Cellar");
        play.Tap("Tansy");
        play.StepUntil(static () => CoreServices.Get<ICharactersService>()!.ActiveCharacter is not null);
        play.StepUntil(static () => AudioManager.Instance.PlayingMusicClipName == "Beach", seconds: 3);
        play.StepUntil(static () => CoreServices.Get<IActivitiesService>()!.GetActivities(nameof(TreasureHuntActivityManager)).Count == 1, seconds: 15);
        play.Lead(static () => Objects.Find("WaysOut")?.Transform.FindBelow("SaltmereBay")?.Position, until: static () => Game.IsCovered);
        play.Arrive("SaltmereBay");
    }
}
