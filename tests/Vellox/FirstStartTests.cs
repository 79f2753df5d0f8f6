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
}
