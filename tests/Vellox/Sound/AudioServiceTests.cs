using Kestry.Audio;
using Kestry.Vellox.Audio;

namespace Kestry.Vellox.Tests;

public sealed class AudioServiceTests
{
    [Fact]
    public void Each_location_has_its_own_music_which_is_muffled_while_the_map_is_open()
    {
        using var play = new Play();
        play.Start();
        play.StepUntil(() => MusicClip() == "Trot", seconds: 2);
        play.Tap("Play");
        play.Arrive("SaltmereBay");
        play.StepUntil(() => MusicClip() == "SaltmereBay", seconds: 2);
        Assert.Equal(["AmbienceSFX_SaltmereBay"], Loops());
        play.OpenMap();
        Assert.Equal((true, false), (IsMuffled(), IsAmbiencePlaying()));
        play.TapOnMap("Back");
        play.AwaitView("SaltmereBay_Stage");
        Assert.Equal((false, true), (IsMuffled(), IsAmbiencePlaying()));
        play.Travel("Beach");
        play.StepUntil(() => MusicClip() == "Beach", seconds: 2);
        Assert.Equal(["AmbienceSFX_Beach"], Loops());
        Assert.False(IsMuffled());

        static bool IsMuffled() => AudioManager.Instance.Object.AllInChildren<LowPass>().Any(filter => filter.Enabled);
        static bool IsAmbiencePlaying() => AudioManager.Instance.LoopingSFXs["AmbienceSFX_SaltmereBay"]
            is { BeginAudioSource.IsPlaying: true } or { LoopAudioSource.IsPlaying: true };
        static string MusicClip() => AudioManager.Instance.PlayingMusicClipName;
        static IEnumerable<string> Loops() => AudioManager.Instance.LoopingSFXs.Keys;
    }

    [Fact]
    public void Music_and_sound_effects_get_quieter_while_the_narrator_speaks()
    {
        using var play = new Play();
        play.Start();
        play.StepUntil(static () =>
            AudioManager.Instance is { IsPlayingMusic: true, NarratorAudioSource.IsPlaying: true });
        play.StepFor(0.4f);
        Assert.All([Sounds.Music, Sounds.Effects], static kind =>
            Assert.InRange(AudioPause.GroupOf(kind).Volume, 0.1f, 0.5f));
    }

    [Fact]
    public void Setting_the_volume_of_a_looping_sound_cancels_its_fade_in()
    {
        using var play = new Play();
        var loops = AudioManager.Instance.LoopingSFXs;
        using var service = new AudioService();
        service.PlayLoopingSFX("Mill", null, new AudioClip("Mill", new short[8000], 1, 8000), null, fadeIn: true);
        play.StepFor(0.5f);
        service.SetLoopingSFXVolume("Mill", 0.2f);
        play.StepFor(2);
        Assert.Equal(0.2f, loops["Mill"].LoopAudioSource!.Volume);
    }

    [Fact]
    public void Music_intro_is_followed_by_the_loop_unless_the_player_has_left()
    {
        using var content = new TestContent().IncludeGameContent();
        content.Write("sea/Audio/Locations/Quay.asset.json", """{"type": "LocationAudioData", "_gameMusicIntro": "Audio/Music/Trot", "_gameMusicLoop": "Audio/Music/Beach"}""");
        using var play = new Play();
        var music = AudioManager.Instance;
        using var service = new AudioService();
        Enter("Quay");
        float introLength = music.PlayingMusicClip!.Length;
        play.StepFor(introLength / 2, 0.1f);
        service.PlayInGameMusic();                          // as at the end of a quest
        play.StepFor(introLength / 2 + 0.2f, 0.1f);
        Assert.Equal("Beach", music.PlayingMusicClipName);

        Enter("Quay");
        Enter("Nowhere");
        play.StepFor(introLength, 0.1f);
        Assert.False(music.IsPlayingMusic);
        Enter("BEACH");                                     // location IDs are not case-sensitive
        Assert.True(music.IsPlayingMusic);

        void Enter(string location)
        {
            service.LoadLocationAudioData(location);
            service.OnStageLoaded();
            play.StepFor(1.5f, 0.1f);
        }
    }
}
