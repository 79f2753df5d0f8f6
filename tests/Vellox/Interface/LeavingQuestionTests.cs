namespace Kestry.Vellox.Tests;

public sealed class LeavingQuestionTests
{
    [Theory, InlineData("Stay", false), InlineData("Leave", true)]
    public void The_back_button_asks_before_it_ends_the_game(string answer, bool ends)
    {
        using var play = new Play();
        play.Start();
        play.Hand.Strike(Key.Escape);
        play.AwaitScreen("QuitPrompt");
        play.StepFor(1);
        play.Tap(answer);
        play.AwaitScreen("LandingPage");
        play.StepFor(1);
        Assert.Equal(ends, App.IsQuitting);
    }
}
