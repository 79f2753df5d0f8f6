namespace Kestry.Vellox.Tests;

public sealed class QuitConfirmationTests
{
    [Theory, InlineData("Stay", false), InlineData("Leave", true)]
    public void Back_button_asks_for_confirmation_before_it_quits_the_game(string answer, bool isQuitting)
    {
        using var play = new Play();
        play.Start();
        play.Hand.PressKey(Key.Escape);
        play.AwaitView("QuitPrompt");
        play.StepFor(1);
        play.Tap(answer);
        play.AwaitView("LandingPage");
        play.StepFor(1);
        Assert.Equal(isQuitting, App.IsQuitting);
    }

    [Fact]
    public void Quitting_a_stage_leads_to_the_landing_page_and_keeps_the_character()
    {
        using var play = new Play();
        play.StartIn("SaltmereBay");
        play.Tap("Garrow");
        play.StepUntil(static () => Stages.Stage.GetActiveCharacter() is not null);
        play.StepFor(1);
        play.Hand.PressKey(Key.Escape);
        play.AwaitView("QuitPrompt");
        Assert.Equal("Home", IconName());
        play.StepFor(1);
        play.Tap("Leave");
        play.AwaitView("LandingPage");
        play.StepUntil(static () => !Game.IsCovered);
        play.StepFor(1);
        Assert.False(App.IsQuitting);

        play.Hand.PressKey(Key.Escape);
        play.AwaitView("QuitPrompt");
        Assert.Equal("Door", IconName());
        play.StepFor(1);
        play.Tap("Stay");
        play.AwaitView("LandingPage");
        play.StepFor(1);
        play.Tap("Play");
        play.Arrive("SaltmereBay");
        play.StepUntil(static () => Stages.Stage.GetActiveCharacter()?.ID == "Garrow");

        static string IconName() => Objects.Find("Leave")!.Transform.FindBelow("Icon")!.Object.Get<Image>()!.Sprite!.Name;
    }
}
