using Kestry.Audio;
using Kestry.Flow;

namespace Kestry.Vellox.Tests;

public sealed class FirstStartTests
{
    [Fact]
    public void Somebody_new_sees_the_whole_film_once_whatever_the_fingers_do()
    {
        using var play = new Play();
        BeginFilm();
        play.Restart();                                     // it can wait
        BeginFilm();
        for (int i = 0; i < 3; i++)
        {
            play.Hand.Tap(Display.Main.RenderingSize / 2);
            play.StepFor(0.15f);
            play.Hand.PressKey(Key.Escape);
        }
        var film = Objects.Find("VideoPlayer")!.Get<VideoPlayer>()!;
        double left = film.Length - film.Time, begin = Clock.Time;
        play.AwaitScreen("LandingPage");
        Assert.InRange(Clock.Time - begin, left, left + 2);
        Assert.False(AudioManager.Instance.VideoAudioSource!.IsPlaying);

        play.Restart();
        play.Begin();
        bool isThere = false;
        play.StepUntil(() =>
        {
            isThere |= Objects.Find("VideoPlayer") is not null;
            return !FlowManager.IsInstanceNull && FlowManager.Instance.CurrentView?.Name == "LandingPage";
        });
        Assert.False(isThere);

        void BeginFilm()
        {
            play.Begin();
            play.AwaitScreen("VideoPlayer");
            play.StepUntil(static () => Objects.Find("VideoPlayer")!.Get<VideoPlayer>() is { Frame: > 10 });
        }
    }

    [Fact]
    public void Where_nothing_can_be_saved_the_game_is_played_all_the_same()
    {
        using var play = new Play().ExpectErrors();
        Directory.CreateDirectory(App.UserFolder);
        foreach (var name in (string[])["files", "Cache"]) File.WriteAllText(Path.Combine(App.UserFolder, name), "in the way");
        play.StartIn("Beach");
        play.Travel("SaltmereBay");
        App.SetWindowState(isVisible: false, isFocused: false);
        App.SetWindowState(isVisible: true, isFocused: true);
        play.StepFor(31, 0.1f);
        App.Quit();
        play.Step();
        Assert.Single(play.LogLines, static line => line.Contains(App.UserFolder));
        Assert.Contains("Could not create new directory", Assert.Single(play.LogErrors));
    }
}
