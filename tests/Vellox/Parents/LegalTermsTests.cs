namespace Kestry.Vellox.Tests.Parents;

public sealed class LegalTermsTests
{
    [Theory, InlineData(true), InlineData(false)]
    public void What_is_new_in_the_terms_is_read_on_the_way_into_the_game(bool knowsFilm)
    {
        using var content = new TestContent().IncludeGameContent();
        content.Write("test/Configs/LegalPopup_GooglePlay.json", """{"Enabled": true, "MessageKey": "CONFIRM_BUTTON_MSG"}""");
        using var play = new Play();
        if (knowsFilm) Preferences.Set("Intro_WasShown", 1);           // else its last picture still lies there
        for (int start = 0; start < 2; start++)
        {
            play.Begin();
            if (start == 0)
            {
                play.AwaitScreen("LegalPrompt");
                play.StepFor(1);
                play.Tap("Yes");
            }
            play.AwaitScreen("LandingPage");
            play.Restart();
        }
    }
}
