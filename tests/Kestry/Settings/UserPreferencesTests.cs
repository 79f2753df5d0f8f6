using Kestry.Audio;
using Kestry.Saving;
using Kestry.Settings.Configurations;
using Kestry.Voiceovers;

namespace Kestry.Tests.Parents;

public sealed class UserPreferencesTests
{
    [Fact]
    public void Disabled_sounds_are_muted_immediately_and_after_a_restart()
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
            Assert.Equal(
                (true, true, false, false),
                (audio.IsMusicMuted, audio.IsSFXMuted, audio.IsVOEnabled, VoiceoverManager.Instance.IsEnabled));
            AudioOutput.HasDevice = true;
            var samples = new float[2000];
            audio.PlayMusic(new AudioClip("Trot", [.. Enumerable.Repeat<short>(9000, 9000)], 1, 9000), crossFade: false);
            play.Step(2);
            AudioOutput.Pull(samples);
            Assert.True(audio.IsPlayingMusic && Array.TrueForAll(samples, static sample => sample == 0));
        }
    }

    [Theory, InlineData("MusicEnabled"), InlineData("isMusicOn")]
    public void Preference_of_an_earlier_version_is_migrated_once(string currentKey)
    {
        using var play = new Play();
        UserPreferences.MusicEnabledKey = currentKey;
        Preferences.Set("isMusicOn", 0);
        UserPreferences.Load();
        Assert.Equal(
            (false, currentKey == "isMusicOn", true),
            (UserPreferences.MusicEnabled, Preferences.Has("isMusicOn"), AudioManager.Instance.IsMusicMuted));
        UserPreferences.MusicEnabled = true;
        UserPreferences.Load();
        Assert.True(UserPreferences.MusicEnabled);
    }

    [Theory, InlineData("", 1, "Key is null or empty."), InlineData("A", null, "Value for key \"A\" is null."), InlineData("A", 1.5, "Unable to save object of type \"Double\".")]
    public void Invalid_preference_is_logged_and_not_saved(string key, object? value, string error)
    {
        using var play = new Play().ExpectErrors();
        UserPreferences.Save(key, value);
        Assert.Contains(error, Assert.Single(play.LogErrors));
        Assert.False(SaveManager.Instance.ContainsKey("A"));
    }

    [Fact]
    public void Preference_of_an_unsupported_type_has_its_default_value()
    {
        using var play = new Play().ExpectErrors();
        Assert.Equal(3, UserPreferences.Load<int?>("A", 3));
        Assert.Contains("Unable to load object of type \"Nullable`1\".", Assert.Single(play.LogErrors));
    }
}
