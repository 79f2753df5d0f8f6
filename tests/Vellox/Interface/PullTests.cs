using Kestry.Characters;
using Kestry.Core;
using Kestry.Flow;
using Kestry.Vellox.Characters.UI;
using Kestry.Vellox.Minigames;
using Kestry.Vellox.Minigames.FlightShow;
using Kestry.Vellox.UI.Carousel;

namespace Kestry.Vellox.Tests;

/// <summary>Her own room teaches a child to pull things out of trays.</summary>
public sealed class PullTests : IDisposable
{
    private readonly Play play = new();

    public void Dispose() => play.Dispose();

    [Fact]
    public void Who_pulls_a_friend_a_figure_a_place_or_a_tray_has_chosen_it_once()
    {
        play.Start();
        Pull(Objects.Find("Play")!);
        play.Arrive("SaltmereBay");
        Pull(Objects.Find("Garrow")!);
        play.StepUntil(static () => Friend == "Garrow", seconds: 3);
        Pull(Objects.Find("Garrow")!);
        Assert.True(CharacterSelector.Current!.IsExpanded);
        play.StepFor(1);
        Pull(Objects.Find("Tansy")!);
        play.StepUntil(static () => Friend == "Tansy", seconds: 3);

        Stages.Stage.SetCharacterPosition(Stages.Stage.GetActiveCharacter()!, Objects.FindActive<MinigameHotspot>().Single().Transform.Position);
        play.AwaitScreen("FlightShow");
        play.StepUntil(static () => Objects.FindActive<MoveSlot>().Any());
        play.StepFor(1);                                    // the tray comes
        for (int figure = 1; figure <= 3; figure++)
        {
            Pull(Objects.Find("Upper" + figure)!);
            Assert.Equal(figure, Objects.FindActive<MoveSlot>().Count(static slot => slot.IsFilled));
        }
        play.StepFor(1);                                    // the green one comes
        Pull(Objects.Find("Button")!);
        play.StepUntil(static () => Objects.FindActive<TimerMeter>().Any());

        play.GoStraightTo("Garden");
        Pull(Objects.Find("MapButton")!);
        play.AwaitScreen("WorldMap");
        Pull(Game.OnMap("CrystalLumenhall"));
        play.Arrive("CrystalLumenhall");
        play.StepFor(1);
        Pull(Objects.Find("Decorations")!);
        Assert.True(CoreServices.Get<ICarouselService>()!.GetCarousel("Decoration") is KUICarousel { IsShown: true });
        Pull(Objects.Find("CloseButton")!);
        play.StepFor(1);
        Pull(Objects.Find("EditButton")!);
        play.StepFor(1);
        Assert.True(CoreServices.Get<ICarouselService>()!.GetCarousel("Decoration") is KUICarousel { IsShown: true });
        Pull(Objects.Find("WayHome")!);
        play.Arrive("SaltmereBay");
    }

    [Fact]
    public void What_ends_the_game_or_is_for_grown_ups_is_only_tapped_and_to_stay_a_pull_or_the_whole_hand_is_enough()
    {
        play.Start();
        Pull(Objects.Find("Gear")!);
        play.StepFor(1);
        Assert.Equal("LandingPage", FlowManager.Instance.CurrentView!.Name);
        play.Tap("Gear");
        play.AwaitScreen("AgeGate");
        play.StepFor(1);
        Pull(Objects.Find("Close")!);
        play.AwaitScreen("LandingPage");
        play.StepFor(1);
        LayHandOn(Play.PointOf(Objects.Find("Gear")!));
        play.StepFor(1);
        Assert.Equal("LandingPage", FlowManager.Instance.CurrentView!.Name);
        play.Tap("Gear");
        play.AwaitScreen("AgeGate");
        LayHandOn(new(632, 30));                             // beside the question
        play.AwaitScreen("LandingPage");
        play.StepFor(1);
        play.Hand.PressKey(Key.Escape);
        play.AwaitScreen("QuitPrompt");
        play.StepFor(1);
        Pull(Objects.Find("Leave")!);
        LayHandOn(Play.PointOf(Objects.Find("Leave")!));
        play.StepFor(1);
        Assert.False(App.IsQuitting);
        Assert.Equal("QuitPrompt", FlowManager.Instance.CurrentView!.Name);
        Pull(Objects.Find("Stay")!);
        play.AwaitScreen("LandingPage");
    }

    private void Pull(SceneObject from)
    {
        play.Hand.Drag(Play.PointOf(from), Display.Main.RenderingSize / 2, frames: 12);
        play.Hand.Lift();
    }

    private void LayHandOn(Vector2 at)
    {
        for (int finger = 0; finger < 3; finger++)
        {
            Input.Devices.Touches[finger] = at + new Vector2(20 * finger, 0);
            play.Step();
        }
        play.Hand.Lift();
    }

    private static string? Friend => CoreServices.Get<ICharactersService>()!.ActiveCharacter?.ID;
}
