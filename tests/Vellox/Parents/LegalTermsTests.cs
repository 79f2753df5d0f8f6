namespace Kestry.Vellox.Tests.Parents;

public sealed class LegalTermsTests
{
    [Fact]
    public void French_help_text_contains_the_epilepsy_warning_shipped_with_the_game()
    {
        var help = File.ReadAllText(Path.Combine(Files.Root, "settings/Configs/HelpAndFaq.json"));
        Assert.All(File.ReadLines(Path.Combine(Files.Root, "../src/Trotlings/Avertissement.txt")), line => Assert.Contains(line, help));
    }

    [Theory, InlineData(true), InlineData(false)]
    public void New_legal_terms_are_shown_once_before_the_game_starts(bool hasSeenIntro)
    {
        using var content = new TestContent().IncludeGameContent();
        content.Write("test/Configs/LegalPopup_GooglePlay.json", """{"Enabled": true, "MessageKey": "CONFIRM_BUTTON_MSG"}""");
        using var play = new Play();
        // Otherwise the last frame of the intro is still visible behind the terms.
        if (hasSeenIntro) Preferences.Set("Intro_WasShown", 1);
        for (int launch = 0; launch < 2; launch++)
        {
            play.Begin();
            if (launch == 0)
            {
                play.AwaitView("LegalPrompt");
                play.StepFor(1);
                play.Tap("Yes");
            }
            play.AwaitView("LandingPage");
            play.Restart();
        }
    }
}
