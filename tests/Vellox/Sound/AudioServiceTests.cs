using Kestry.Audio;

namespace Kestry.Vellox.Tests;

public sealed class AudioServiceTests
{
    [Fact]
    public void Each_place_has_its_own_music_which_is_muffled_under_the_map()
    {
        using var play = new Play();
        play.Start();
        play.StepUntil(() => Music() == "Trot", seconds: 2);
        play.Tap("Play");
        play.Arrive("SaltmereBay");
        play.StepUntil(() => Music() == "SaltmereBay", seconds: 2);
        Assert.Equal(["AmbienceSFX_SaltmereBay"], Loops());
        play.OpenMap();
        Assert.True(IsMuffled());
        play.TapOnMap("Beach");
        play.Arrive("Beach");
        play.StepUntil(() => Music() == "Beach", seconds: 2);
        Assert.Equal(["AmbienceSFX_Beach"], Loops());
        Assert.False(IsMuffled());

        static bool IsMuffled() => AudioManager.Instance.Object.AllInChildren<LowPass>().Any(filter => filter.Enabled);
        static string Music() => AudioManager.Instance.PlayingMusicClipName;
        static IEnumerable<string> Loops() => AudioManager.Instance.LoopingSFXs.Keys;
    }
}
