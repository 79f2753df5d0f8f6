using Kestry.Audio;
using Kestry.Flow;

namespace Kestry.Vellox.Tests;

public sealed class FirstStartTests
{
    [Theory, InlineData(false), InlineData(true)]
    public void Somebody_new_sees_a_film_once_and_may_skip_it(bool skips)
    {
        using var play = new Play();
        play.Begin();
        play.AwaitScreen("VideoPlayer");
        play.StepUntil(() => Objects.Find("VideoPlayer")!.Get<VideoPlayer>() is { Frame: > 10 });
        if (skips) play.Hand.Strike(Key.Escape);
        double begin = Clock.Time;
        play.AwaitScreen("LandingPage");
        Assert.Equal(skips, Clock.Time - begin < 5);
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
    }

    [Fact]
    public void Where_nothing_can_be_saved_the_game_is_played_all_the_same()
    {
        using var play = new Play().ExpectErrors();
        Directory.CreateDirectory(App.UserFolder);
        foreach (var name in (string[])["files", "Cache"]) File.WriteAllText(Path.Combine(App.UserFolder, name), "in the way");
        play.StartIn("Beach");
        play.Travel("SaltmereBay");
        App.Follow(isVisible: false, isFocused: false);
        App.Follow(isVisible: true, isFocused: true);
        play.StepFor(31, 0.1f);
        App.Quit();
        play.Step();
        Assert.Single(play.Lines, static line => line.Contains(App.UserFolder));
        Assert.Contains("Could not create new directory", Assert.Single(play.Errors));
    }
}
