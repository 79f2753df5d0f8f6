namespace Kestry.Vellox.Tests;

public sealed class QuitConfirmationTests
{
    [Theory, InlineData("Stay", false), InlineData("Leave", true)]
    public void The_back_button_asks_before_it_ends_the_game(string answer, bool ends)
    {
        using var play = new Play();
        play.Start();
        play.Hand.PressKey(Key.Escape);
        play.AwaitScreen("QuitPrompt");
        play.StepFor(1);
        play.Tap(answer);
        play.AwaitScreen("LandingPage");
        play.StepFor(1);
        Assert.Equal(ends, App.IsQuitting);
    }

    [Fact]
    public void Out_of_a_place_the_house_leads_to_the_first_picture_and_back_to_the_same_friend()
    {
        using var play = new Play();
        play.StartIn("SaltmereBay");
        play.Tap("Garrow");
        play.StepUntil(static () => Stages.Stage.GetActiveCharacter() is not null);
        play.StepFor(1);
        play.Hand.PressKey(Key.Escape);
        play.AwaitScreen("QuitPrompt");
        Assert.Equal("Home", Sign());
        play.StepFor(1);
        play.Tap("Leave");
        play.AwaitScreen("LandingPage");
        play.StepUntil(static () => !Game.IsCovered);
        play.StepFor(1);
        Assert.False(App.IsQuitting);

        play.Hand.PressKey(Key.Escape);
        play.AwaitScreen("QuitPrompt");
        Assert.Equal("Door", Sign());
        play.StepFor(1);
        play.Tap("Stay");
        play.AwaitScreen("LandingPage");
        play.StepFor(1);
        play.Tap("Play");
        play.Arrive("SaltmereBay");
        play.StepUntil(static () => Stages.Stage.GetActiveCharacter()?.ID == "Garrow");

        static string Sign() => Objects.Find("Leave")!.Transform.FindBelow("Icon")!.Object.Get<Image>()!.Sprite!.Name;
    }
}
