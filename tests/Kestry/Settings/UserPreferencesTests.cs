using Kestry.Audio;
using Kestry.Saving;
using Kestry.Settings.Configurations;
using Kestry.Voiceovers;

namespace Kestry.Tests.Parents;

public sealed class UserPreferencesTests
{
    [Fact]
    public void What_is_switched_off_is_silent_at_once_and_after_the_next_start()
    {
        using var play = new Play();
        UserPreferences.Load();
        VoiceoverManager.PrewarmInstance();
        UserPreferences.MusicEnabled = UserPreferences.SoundEffectsEnabled = UserPreferences.VoiceoversEnabled = false;
        AssertSilent();

        play.Restart();
        VoiceoverManager.PrewarmInstance();
        UserPreferences.Load();
        AssertSilent();

        void AssertSilent()
        {
            var audio = AudioManager.Instance;
            Assert.Equal((true, true, false, false), (audio.IsMusicMuted, audio.IsSFXMuted, audio.IsVOEnabled, VoiceoverManager.Instance.IsEnabled));
            AudioOutput.HasDevice = true;
            var heard = new float[2000];
            audio.PlayMusic(new AudioClip("Trot", [.. Enumerable.Repeat<short>(9000, 9000)], 1, 9000), crossFade: false);
            play.Step(2);
            AudioOutput.Pull(heard);
            Assert.True(audio.IsPlayingMusic && Array.TrueForAll(heard, static sample => sample == 0));
        }
    }

    [Theory, InlineData("MusicEnabled"), InlineData("isMusicOn")]
    public void What_an_earlier_version_kept_under_its_name_is_taken_over_once(string nameNow)
    {
        using var play = new Play();
        UserPreferences.MusicEnabledKey = nameNow;
        Preferences.Set("isMusicOn", 0);
        UserPreferences.Load();
        Assert.Equal((false, nameNow == "isMusicOn", true), (UserPreferences.MusicEnabled, Preferences.Has("isMusicOn"), AudioManager.Instance.IsMusicMuted));
        UserPreferences.MusicEnabled = true;
        UserPreferences.Load();
        Assert.True(UserPreferences.MusicEnabled);
    }

    [Theory, InlineData("", 1, "Key is null or empty."), InlineData("A", null, "Value for key \"A\" is null."), InlineData("A", 1.5, "Unable to save object of type \"Double\".")]
    public void What_cannot_be_kept_is_named(string key, object? value, string error)
    {
        using var play = new Play().ExpectErrors();
        UserPreferences.Save(key, value);
        Assert.Contains(error, Assert.Single(play.LogErrors));
        Assert.False(SaveManager.Instance.ContainsKey("A"));
    }
}
