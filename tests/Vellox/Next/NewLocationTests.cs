using Kestry.Animations;
using Kestry.Audio;
using Kestry.Characters;
using Kestry.Core;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Activities.TreasureHunt;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Locations;

namespace Kestry.Vellox.Tests;

/// <summary>Adds a location as described in "src/Vellox/README.md".</summary>
public sealed class NewLocationTests
{
    private sealed class Yard : OutdoorStage
    {
        public override ELocationID Location => ELocationID.None;
        public int LayerCount => CreateStageLayers()!.Count;
    }

    [Fact]
    public void OutdoorStage_without_layouts_has_no_stage_layers()
    {
        using var play = new Play();
        Assert.Equal(0, Objects.New("Yard").Add<Yard>().LayerCount);
    }

    [Fact]
    public void Location_added_as_in_the_guide_has_exits_music_and_a_quest()
    {
        using var content = new TestContent().IncludeGameContent();
        content.Follow("Add a location", ("Attic", "Cellar"));
        using var play = new Play();
        play.StartIn("SaltmereBay", "Tansy");
        play.LeadCharacter(
            static () => Objects.Find("LaterRoads")?.Transform.FindBelow("Way")?.Position,
            until: static () => Game.IsCovered);
        play.Arrive("Cellar");
        play.StepUntil(static () => AudioManager.Instance.PlayingMusicClipName == "Beach", seconds: 3);
        play.StepUntil(HasTreasureHunt, seconds: 15);
        play.LeadCharacter(
            static () => Objects.Find("WaysOut")?.Transform.FindBelow("SaltmereBay")?.Position,
            until: static () => Game.IsCovered);
        play.Arrive("SaltmereBay");
        play.Travel("Cellar");

        static bool HasTreasureHunt() =>
            CoreServices.Get<IActivitiesService>()!.GetActivities(nameof(TreasureHuntActivityManager)).Count == 1;
    }

    [Fact]
    public void Interactive_object_added_as_in_the_guide_moves_when_it_is_tapped()
    {
        using var content = new TestContent().IncludeGameContent();
        content.Follow("Add an interactive object", ("Drum", "Gong"));
        using var play = new Play();
        play.StartIn("Beach", "Tansy");
        var gong = Objects.Copy(Resources.Load<SceneObject>("Props/Gong")!, Game.ActiveStage!.Transform);
        var characterPosition = CharacterUtilities.ActiveCharacter!.SceneObject!.Transform.Position;
        gong.Transform.Position = characterPosition + new Vector3(-1.5f, 0, -0.5f);
        gong.SetActive(true);
        play.StepFor(1);
        play.Tap(gong);
        Assert.Equal("Squash", gong.Get<KestryAnimator>()!.CurrentAnimation);
    }
}
