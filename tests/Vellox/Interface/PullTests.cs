using Kestry.Characters;
using Kestry.Core;
using Kestry.Vellox.Characters.UI;
using Kestry.Vellox.Minigames;
using Kestry.Vellox.Minigames.FlightShow;
using Kestry.Vellox.UI.Carousel;

namespace Kestry.Vellox.Tests;

/// <summary>Her own room teaches a child to pull things out of trays.</summary>
public sealed class PullTests
{
    [Fact]
    public void Who_pulls_a_friend_a_figure_a_place_or_a_tray_has_chosen_it_once()
    {
        using var play = new Play();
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
        play.OpenMap();
        Pull(Game.OnMap("CrystalLumenhall"));
        play.Arrive("CrystalLumenhall");
        play.StepFor(1);
        Pull(Objects.Find("Decorations")!);
        Assert.True(CoreServices.Get<ICarouselService>()!.GetCarousel("Decoration") is KUICarousel { IsShown: true });

        void Pull(SceneObject from)
        {
            play.Hand.Drag(Play.PointOf(from), Display.Main.RenderingSize / 2, frames: 12);
            play.Hand.Lift();
        }
    }

    private static string? Friend => CoreServices.Get<ICharactersService>()!.ActiveCharacter?.ID;
}
