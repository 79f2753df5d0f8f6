using Kestry.Characters;
using Kestry.Core;
using Kestry.Flow;
using Kestry.Vellox.Characters.UI;
using Kestry.Vellox.Minigames;
using Kestry.Vellox.Minigames.FlightShow;
using Kestry.Vellox.UI.Carousel;

namespace Kestry.Vellox.Tests;

/// <summary>In the room, children learn to drag items out of trays. So they try to drag buttons, too.</summary>
public sealed class ButtonDragTests : IDisposable
{
    private readonly Play play = new();

    public void Dispose() => play.Dispose();

    [Fact]
    public void Dragging_a_button_presses_it_once()
    {
        play.Start();
        Drag(Objects.Find("Play")!);
        play.Arrive("SaltmereBay");
        Drag(Objects.Find("Garrow")!);
        play.StepUntil(static () => CharacterID == "Garrow", seconds: 3);
        Drag(Objects.Find("Garrow")!);
        Assert.True(CharacterSelector.Current!.IsExpanded);
        play.StepFor(1);
        Drag(Objects.Find("Tansy")!);
        play.StepUntil(static () => CharacterID == "Tansy", seconds: 3);

        play.EnterFlightShow();
        play.StepUntil(static () => Objects.FindActive<MoveSlot>().Any());
        play.StepFor(1);                                    // until the tray is open
        for (int figure = 1; figure <= 3; figure++)
        {
            Drag(Objects.Find("Upper" + figure)!);
            Assert.Equal(figure, Objects.FindActive<MoveSlot>().Count(static slot => slot.IsFilled));
        }
        play.StepFor(1);                                    // until the checkmark is shown
        Drag(Objects.Find("Button")!);
        play.StepUntil(static () => Objects.FindActive<TimerMeter>().Any());

        play.EnterDirectly("Garden");
        Drag(Objects.Find("MapButton")!);
        play.AwaitView("WorldMap");
        Drag(Game.OnMap("CrystalLumenhall"));
        play.Arrive("CrystalLumenhall");
        play.StepFor(1);
        Drag(Objects.Find("Decorations")!);
        Assert.True(CoreServices.Get<ICarouselService>()!.GetCarousel("Decoration") is KUICarousel { IsShown: true });
        Drag(Objects.Find("CloseButton")!);
        play.StepFor(1);
        Drag(Objects.Find("EditButton")!);
        play.StepFor(1);
        Assert.True(CoreServices.Get<ICarouselService>()!.GetCarousel("Decoration") is KUICarousel { IsShown: true });
        Drag(Objects.Find("WayHome")!);                     // a drag may be meant for a friend behind this button
        play.StepFor(2);
        Assert.Equal("CrystalLumenhall", Game.ActiveStage!.Name);
        play.Tap("WayHome");
        play.Arrive("SaltmereBay");
    }

    [Fact]
    public void Quit_and_settings_buttons_ignore_drags_but_cancel_buttons_accept_them()
    {
        play.Start();
        Drag(Objects.Find("Gear")!);
        play.StepFor(1);
        Assert.Equal("LandingPage", FlowManager.Instance.CurrentView!.Name);
        play.Tap("Gear");
        play.AwaitView("AgeGate");
        play.StepFor(1);
        Drag(Objects.Find("Close")!);
        play.AwaitView("LandingPage");
        play.StepFor(1);
        TouchWithHand(Play.PointOf(Objects.Find("Gear")!));
        play.StepFor(1);
        Assert.Equal("LandingPage", FlowManager.Instance.CurrentView!.Name);
        play.Tap("Gear");
        play.AwaitView("AgeGate");
        play.StepFor(TapSeries.ReactionTime);
        TouchWithHand(new(632, 30));                        // beside the age gate
        play.AwaitView("LandingPage");
        play.StepFor(1);
        play.Hand.PressKey(Key.Escape);
        play.AwaitView("QuitPrompt");
        play.StepFor(1);
        Drag(Objects.Find("Leave")!);
        TouchWithHand(Play.PointOf(Objects.Find("Leave")!));
        play.StepFor(1);
        Assert.False(App.IsQuitting);
        Assert.Equal("QuitPrompt", FlowManager.Instance.CurrentView!.Name);
        Drag(Objects.Find("Stay")!);
        play.AwaitView("LandingPage");
    }

    private void Drag(SceneObject button)
    {
        play.StepFor(TapSeries.ReactionTime);
        play.Hand.Drag(Play.PointOf(button), Display.Main.RenderingSize / 2, frames: 12);
        play.Hand.Lift();
    }

    private void TouchWithHand(Vector2 at)
    {
        for (int finger = 0; finger < 3; finger++)
        {
            Input.Devices.Touches[finger] = at + new Vector2(20 * finger, 0);
            play.Step();
        }
        play.Hand.Lift();
    }

    private static string? CharacterID => CoreServices.Get<ICharactersService>()!.ActiveCharacter?.ID;
}
