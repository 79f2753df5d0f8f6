using Kestry.Audio;
using Kestry.Flow;

namespace Kestry.Vellox.Tests;

public sealed class FirstLaunchTests
{
    [Fact]
    public void Intro_video_is_shown_once_and_cannot_be_skipped()
    {
        using var play = new Play();
        StartIntro();
        play.Restart();                                     // an intro that was interrupted is shown again
        StartIntro();
        for (int i = 0; i < 3; i++)
        {
            play.Hand.Tap(Display.Main.RenderingSize / 2);
            play.StepFor(0.15f);
            play.Hand.PressKey(Key.Escape);
        }
        var video = Objects.Find("VideoPlayer")!.Get<VideoPlayer>()!;
        double remainingSeconds = video.Length - video.Time, startTime = Clock.Time;
        play.AwaitView("LandingPage");
        Assert.InRange(Clock.Time - startTime, remainingSeconds, remainingSeconds + 2);
        Assert.False(AudioManager.Instance.VideoAudioSource!.IsPlaying);

        play.Restart();
        play.Begin();
        bool isVideoShown = false;
        play.StepUntil(() =>
        {
            isVideoShown |= Objects.Find("VideoPlayer") is not null;
            return !FlowManager.IsInstanceNull && FlowManager.Instance.CurrentView?.Name == "LandingPage";
        });
        Assert.False(isVideoShown);

        void StartIntro()
        {
            play.Begin();
            play.AwaitView("VideoPlayer");
            play.StepUntil(static () => Objects.Find("VideoPlayer")!.Get<VideoPlayer>() is { Frame: > 10 });
        }
    }

    [Fact]
    public void Game_runs_if_nothing_can_be_saved()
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
