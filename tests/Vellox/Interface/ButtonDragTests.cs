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
    private readonly Play _play = new();

    public void Dispose() => _play.Dispose();

    [Fact]
    public void Dragging_a_button_presses_it_once()
    {
        _play.Start();
        Drag(Objects.Find("Play")!);
        _play.Arrive("SaltmereBay");
        Drag(Objects.Find("Garrow")!);
        _play.StepUntil(static () => CharacterID == "Garrow", seconds: 3);
        Drag(Objects.Find("Garrow")!);
        Assert.True(CharacterSelector.Current!.IsExpanded);
        _play.StepFor(1);
        Drag(Objects.Find("Tansy")!);
        _play.StepUntil(static () => CharacterID == "Tansy", seconds: 3);

        _play.EnterFlightShow();
        _play.StepUntil(static () => Objects.FindActive<MoveSlot>().Any());
        _play.StepFor(1);                                   // until the tray is open
        for (int figure = 1; figure <= 3; figure++)
        {
            Drag(Objects.Find("Upper" + figure)!);
            Assert.Equal(figure, Objects.FindActive<MoveSlot>().Count(static slot => slot.IsFilled));
        }
        _play.StepFor(1);                                   // until the checkmark is shown
        Drag(Objects.Find("Button")!);
        _play.StepUntil(static () => Objects.FindActive<TimerMeter>().Any());

        _play.EnterDirectly("Garden");
        Drag(Objects.Find("MapButton")!);
        _play.AwaitView("WorldMap");
        Drag(Game.OnMap("CrystalLumenhall"));
        _play.Arrive("CrystalLumenhall");
        _play.StepFor(1);
        Drag(Objects.Find("Decorations")!);
        Assert.True(CoreServices.Get<ICarouselService>()!.GetCarousel("Decoration") is KUICarousel { IsShown: true });
        Drag(Objects.Find("CloseButton")!);
        _play.StepFor(1);
        Drag(Objects.Find("EditButton")!);
        _play.StepFor(1);
        Assert.True(CoreServices.Get<ICarouselService>()!.GetCarousel("Decoration") is KUICarousel { IsShown: true });
        Drag(Objects.Find("WayHome")!);                     // a drag may be meant for a friend behind this button
        _play.StepFor(2);
        Assert.Equal("CrystalLumenhall", Game.ActiveStage!.Name);
        _play.Tap("WayHome");
        _play.Arrive("SaltmereBay");
    }

    [Fact]
    public void Quit_and_settings_buttons_ignore_drags_but_cancel_buttons_accept_them()
    {
        _play.Start();
        Drag(Objects.Find("Gear")!);
        _play.StepFor(1);
        Assert.Equal("LandingPage", FlowManager.Instance.CurrentView!.Name);
        _play.Tap("Gear");
        _play.AwaitView("AgeGate");
        _play.StepFor(1);
        Drag(Objects.Find("Close")!);
        _play.AwaitView("LandingPage");
        _play.StepFor(1);
        TouchWithHand(Play.PointOf(Objects.Find("Gear")!));
        _play.StepFor(1);
        Assert.Equal("LandingPage", FlowManager.Instance.CurrentView!.Name);
        _play.Tap("Gear");
        _play.AwaitView("AgeGate");
        _play.StepFor(TapSeries.ReactionTime);
        TouchWithHand(new(632, 30));                        // beside the age gate
        _play.AwaitView("LandingPage");
        _play.StepFor(1);
        _play.Hand.PressKey(Key.Escape);
        _play.AwaitView("QuitPrompt");
        _play.StepFor(1);
        Drag(Objects.Find("Leave")!);
        TouchWithHand(Play.PointOf(Objects.Find("Leave")!));
        _play.StepFor(1);
        Assert.False(App.IsQuitting);
        Assert.Equal("QuitPrompt", FlowManager.Instance.CurrentView!.Name);
        Drag(Objects.Find("Stay")!);
        _play.AwaitView("LandingPage");
    }

    private void Drag(SceneObject button)
    {
        _play.StepFor(TapSeries.ReactionTime);
        _play.Hand.Drag(Play.PointOf(button), Display.Main.RenderingSize / 2, frames: 12);
        _play.Hand.Lift();
    }

    private void TouchWithHand(Vector2 at)
    {
        for (int finger = 0; finger < 3; finger++)
        {
            Input.Devices.Touches[finger] = at + new Vector2(20 * finger, 0);
            _play.Step();
        }
        _play.Hand.Lift();
    }

    private static string? CharacterID => CoreServices.Get<ICharactersService>()!.ActiveCharacter?.ID;
}
