using Kestry.Audio;
using Kestry.Vellox.Audio;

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

    [Fact]
    public void A_sound_that_is_told_to_be_quieter_while_it_rises_stays_so()
    {
        using var play = new Play();
        var sounds = AudioManager.Instance.LoopingSFXs;
        using var service = new AudioService();
        service.PlayLoopingSFX("Mill", null, new AudioClip("Mill", new short[8000], 1, 8000), null, fadeIn: true);
        play.StepFor(0.5f);
        service.SetLoopingSFXVolume("Mill", 0.2f);
        play.StepFor(2);
        Assert.Equal(0.2f, sounds["Mill"].LoopAudioSource!.Volume);
    }

    [Fact]
    public void An_intro_is_followed_by_its_loop_unless_the_child_has_left()
    {
        using var content = new ContentFolder().WithGame();
        content.Write("sea/Audio/Locations/Quay.asset.json", """{"type": "LocationAudioData", "_gameMusicIntro": "Audio/Music/Trot", "_gameMusicLoop": "Audio/Music/Beach"}""");
        using var play = new Play();
        var music = AudioManager.Instance;
        using var service = new AudioService();
        Enter("Quay");
        float length = music.PlayingMusicClip!.Length;
        play.StepFor(length / 2, 0.1f);
        service.PlayInGameMusic();                          // a quest has ended
        play.StepFor(length / 2 + 0.2f, 0.1f);
        Assert.Equal("Beach", music.PlayingMusicClipName);

        Enter("Quay");
        Enter("Nowhere");
        play.StepFor(length, 0.1f);
        Assert.False(music.IsPlayingMusic);
        Enter("BEACH");                                     // however somebody writes its name
        Assert.True(music.IsPlayingMusic);

        void Enter(string place)
        {
            service.LoadLocationAudioData(place);
            service.OnStageLoaded();
            play.StepFor(1.5f, 0.1f);
        }
    }
}
