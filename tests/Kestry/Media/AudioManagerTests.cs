using Kestry.Advertisements;
using Kestry.Audio;
using Kestry.Audio.Initialization;
using Kestry.KestryNetwork;
using Kestry.Pausing;
using Kestry.UI.Components;

namespace Kestry.Tests.Media;

public sealed class AudioManagerTests : IDisposable
{
    private readonly AudioManagerFixture _fixture = new();
    private AudioManager Audio => _fixture.Audio;

    public void Dispose() => _fixture.Dispose();

    /// <summary>
    /// Runs a sequence of steps: each word is the name of an action, and each number is a time to wait in seconds.
    /// </summary>
    private void Do(string steps, Dictionary<string, Action> actions)
    {
        foreach (var word in steps.Split(' '))
            if (float.TryParse(word, out float seconds)) _fixture.Wait(seconds);
            else actions[word]();
    }

    private static AdHandler VideoAd()
    {
        var ad = Objects.New("Ad").Add<AdHandler>();
        ad.ManageAd([new() { Type = "Video" }], null, false);
        return ad;
    }

    [Theory]
    [InlineData("A 2 B 2", "B")]
    [InlineData("A 2 B 0.5 C 2", "C")]
    [InlineData("A 2 B 0.5 A 2", "A")]
    [InlineData("A 2 A 0.1", "A")]
    [InlineData("A! 0.1 A 0.1", "A")]
    // "duck" lowers the music for three seconds. Afterwards, the music plays at full volume, even if it was fading in,
    // muted or replaced in the meantime.
    [InlineData("A 0.3 duck 5", "A")]
    [InlineData("A 2 mute duck 1 unmute 5", "A")]
    [InlineData("A 2 duck 0.2 duck 5", "A")]
    [InlineData("A 2 duck 0.2 B 5", "B")]
    [InlineData("A 2 B 2 C 0.7 duck 5", "C")]
    [InlineData("A 2 stop 2", "")]
    [InlineData("A 2 B 0.5 stop 2", "")]
    [InlineData("A 2 stop 0.5 A 2", "A")]
    [InlineData("A 2 stop 0.5 B 2", "B")]
    [InlineData("A 2 stop 0.5 B! 2", "B")]
    [InlineData("A 2 B 0.5 C! 2", "C")]
    [InlineData("A 2 pause 0.1", "")]
    [InlineData("A 2 B 0.3 pause 0.1", "")]
    [InlineData("A 2 B 0.3 pause 2 resume 2", "B")]
    [InlineData("A 2 pause 1 resume 0.1", "A")]
    [InlineData("A 2 pause stop 1 resume 1", "")]
    [InlineData("A 2 pause fadeIn 1", "")]
    [InlineData("A 2 pause A 1 resume 0.1", "A")]
    [InlineData("A 2 pause unfocus 1 focus 1", "")]
    [InlineData("A 2 pause unfocus resume 1 focus 0.1", "A")]
    // A view can turn focus handling off and on again while the window has no focus.
    [InlineData("A 2 unfocus ignoreFocus focus 1", "")]
    [InlineData("A 2 unfocus ignoreFocus focus handleFocus 0.1", "A")]
    [InlineData("A 2 unfocus ignoreFocus handleFocus 1", "")]
    [InlineData("A 2 pause B 1", "")]
    [InlineData("A 2 pause B 1 resume 1", "B")]
    [InlineData("A 2 pause B stop resume 1", "")]
    [InlineData("A 2 mute 0.1", "")]
    [InlineData("A 2 B 0.3 mute 2", "")]
    [InlineData("A 2 B 0.3 mute 2 unmute 0.1", "B")]
    [InlineData("mute A 1 unmute 0.1", "A")]
    [InlineData("A 2 mute B 1 unmute 0.1", "B")]
    // "freeze" sets the time scale to 0, as an app does to pause the game behind a menu. The menu can still play other
    // music.
    [InlineData("A 2 freeze B 2", "B")]
    [InlineData("A 2 freeze stop 2", "")]
    // "name" plays clip A by its name. "intro" plays clip I for three seconds, and then clip C.
    [InlineData("name 2 stop 0.5 name 2", "A")]
    [InlineData("name 2 B 0.5 name 2", "A")]
    [InlineData("intro 1 B 4", "B")]
    [InlineData("intro 2.5 stop 2", "")]
    [InlineData("intro 2 pause 3 resume 0.5", "I")]
    [InlineData("intro 2 intro 2", "C")]
    [InlineData("intro 1 pause fadeIn 0.1 resume 1", "I")]
    [InlineData("intro 1 pause fadeIn 0.1 resume 4", "C")]
    public void Expected_music_is_audible_after_each_sequence_of_calls(string steps, string expected)
    {
        AudioClip a = _fixture.Clip("A"), b = _fixture.Clip("B"), c = _fixture.Clip("C"), i = _fixture.Clip("I", 3);
        foreach (var clip in (AudioClip[])[a, c, i]) Resources.Build("Audio/Music/" + clip.Name, () => clip);
        Do(steps, new()
        {
            ["name"] = () => Audio.PlayBackgroundMusic("A"),
            ["intro"] = () => Audio.PlayTwoBackgroundMusic("I", "C"),
            ["A"] = () => Audio.PlayMusic(a),
            ["B"] = () => Audio.PlayMusic(b),
            ["C"] = () => Audio.PlayMusic(c),
            ["A!"] = () => Audio.PlayMusic(a, crossFade: false),
            ["B!"] = () => Audio.PlayMusic(b, crossFade: false),
            ["C!"] = () => Audio.PlayMusic(c, crossFade: false),
            ["stop"] = Audio.StopMusic,
            ["pause"] = Audio.PauseMusic,
            ["resume"] = Audio.PlayMusic,
            ["fadeIn"] = () => Audio.FadeMusicVolume(0.5f, 1),
            ["unfocus"] = static () => App.SetWindowState(isVisible: true, isFocused: false),
            ["focus"] = static () => App.SetWindowState(isVisible: true, isFocused: true),
            ["ignoreFocus"] = () => Audio.ShouldHandleFocusChange = false,
            ["handleFocus"] = () => Audio.ShouldHandleFocusChange = true,
            ["mute"] = () => Audio.MuteMusic(),
            ["unmute"] = () => Audio.MuteMusic(false),
            ["freeze"] = static () => Clock.TimeScale = 0,
            ["duck"] = () => Audio.DuckMusic(duckedVolume: 0.2f, duckingInterval: 3, volumeChangePerSecond: 2)
        });
        Assert.Equal(expected, _fixture.AudibleClips);
    }

    [Fact]
    public void Cross_fade_raises_the_new_music_while_lowering_the_old()
    {
        AudioClip a = _fixture.Clip("A"), b = _fixture.Clip("B");
        Audio.PlayMusic(a, crossFade: false);
        _fixture.Wait(1);
        Audio.PlayMusic(b, 0.5f);
        _fixture.Wait(0.5f);
        Assert.Equal(0.5f * 1 + 0.25f * 2, _fixture.Level, 0.05f);
        _fixture.Wait(1);
        Assert.Equal(0.5f * 2, _fixture.Level, 0.01f);
        Assert.Equal(
            (null, b, "B"),
            (Audio.MusicAudioSource1!.Clip, Audio.MusicAudioSource2!.Clip, Audio.PlayingMusicClipName));

        Audio.MuteMusic();
        Audio.MuteMusic(false);
        _fixture.Wait(0.1f);
        // Unmuting restores the volume that was requested for this clip.
        Assert.Equal(0.5f * 2, _fixture.Level, 0.01f);

        Audio.SetMusicVolume(0.1f);
        Audio.PlayMusic(a);
        _fixture.Wait(0.1f);
        // Music that fades out does not get louder again.
        Assert.InRange(_fixture.Level, 0, 0.1f * 2 + 0.15f);
    }

    // The last action stops or lowers the audible clip A. The other clips are silent here.
    [Theory]
    [InlineData("A 0.3 stop")]
    [InlineData("A 2 quieter 0.1 B")]
    [InlineData("A 2 stop 0.3 stop")]
    [InlineData("A 2 stop 0.3 mute unmute")]
    [InlineData("A 2 stop 0.3 quieter")]
    [InlineData("A 0.3 mute unmute stop")]
    [InlineData("B 2 A 0.5 stop")]
    [InlineData("B 2 C 2 A 0.5 B")]
    [InlineData("B 2 A 0.5 C")]
    [InlineData("A 0.3 duck")]
    [InlineData("A 2 duck 0.2 duck")]
    [InlineData("A 2 duck 0.1 B")]
    [InlineData("A 2 duck 0.1 stop")]
    [InlineData("ui 0.3 stopUI")]
    [InlineData("ui 2 stopUI 0.3 stopUI")]
    [InlineData("loop 0.3 stopLoop")]
    [InlineData("loop 2 stopLoop 0.3 mute unmute")]
    public void Sound_level_never_rises_or_drops_abruptly_during_a_fade_out(string steps)
    {
        var a = _fixture.Clip("A");
        AudioClip b = new("B", new short[800000], 1, 8000), c = new("C", new short[800000], 1, 8000);
        Do(steps, new()
        {
            ["A"] = () => Audio.PlayMusic(a),
            ["B"] = () => Audio.PlayMusic(b),
            ["C"] = () => Audio.PlayMusic(c),
            ["stop"] = Audio.StopMusic,
            ["quieter"] = () => Audio.SetMusicVolume(0.5f),
            ["duck"] = () => Audio.DuckMusic(duckedVolume: 0, duckingInterval: 3, volumeChangePerSecond: 2),
            ["ui"] = () => Audio.PlayUIMusic(a),
            ["stopUI"] = Audio.StopUIMusic,
            ["loop"] = () => Audio.PlayLoopingSFX("Mill", a, 1),
            ["stopLoop"] = () => Audio.StopLoopingSFX("Mill", fadeOut: true),
            ["mute"] = () => { Audio.MuteMusic(); Audio.MuteSFX(); },
            ["unmute"] = () => { Audio.MuteMusic(false); Audio.MuteSFX(false); }
        });
        for (float before = _fixture.Level; before > 0.05f; before = _fixture.Level)
        {
            _fixture.RenderFrame();
            _fixture.Wait(1 / 60f);
            Assert.InRange(_fixture.Level, before - 0.1f, before);
        }
    }

    [Fact]
    public void Unmuting_restores_the_volume_that_was_last_requested_for_the_music()
    {
        AudioClip piece = _fixture.Clip("piece"), screen = _fixture.Clip("screen");
        Audio.PlayMusic(piece, crossFade: false);
        Audio.PlayMusic(piece, 0.5f);
        _fixture.Wait(0.1f);
        Assert.Equal(1, _fixture.Level, 0.01f);              // music that is already playing continues unchanged
        Audio.MuteMusic();
        Audio.MuteMusic(false);
        _fixture.Wait(0.1f);
        Assert.Equal(0.5f, _fixture.Level, 0.01f);

        Audio.PlayUIMusic(screen, fadeIn: false);
        _fixture.Wait(0.1f);
        Assert.Equal(0.5f * 1 + 0.5f * 2, _fixture.Level, 0.01f);
    }

    [Fact]
    public void UI_music_volume_also_applies_to_the_next_clip()
    {
        AudioClip a = _fixture.Clip("A"), b = _fixture.Clip("B");
        Audio.PlayUIMusic(a, fadeIn: false);
        Audio.SetUIMusicVolume(0.3f);
        Audio.StopUIMusic();
        _fixture.Wait(2);
        Audio.PlayUIMusic(b, fadeIn: false);
        _fixture.Wait(0.1f);
        Assert.Equal(0.3f * 2, _fixture.Level, 0.01f);
    }

    /// <param name="pause">Seconds between the start and the end of a voiceover; 0 if voices are switched off.</param>
    [Theory, InlineData(0), InlineData(0.4f), InlineData(2)]
    public void Music_volume_changes_smoothly_around_a_voiceover(float pause)
    {
        Audio.PlayMusic(_fixture.Clip("music"), crossFade: false);
        _fixture.Wait(0.1f);
        float before = _fixture.Level, lowest = before;
        Audio.FadeMusicVolume(0.2f);
        Follow(pause);
        Audio.FadeMusicVolume(1);
        Follow(1.1f);
        Assert.Equal(1, before, 0.01f);
        Assert.Equal(Math.Max(0.2f, 1 - 0.8f * pause), lowest, 0.02f);

        void Follow(float seconds)
        {
            for (float time = 0; time < seconds; time += 1 / 60f)
            {
                _fixture.Wait(1 / 60f);
                Assert.Equal(before, _fixture.Level, 0.03f);
                before = _fixture.Level;
                lowest = Math.Min(lowest, before);
            }
        }
    }

    [Fact]
    public void Lowering_the_volume_does_not_restart_music_that_has_ended()
    {
        Audio.PlayMusic(_fixture.Clip("music", seconds: 0.5f), crossFade: false);
        _fixture.Wait(1);
        Audio.FadeMusicVolume(0.2f);
        _fixture.Wait(0.1f);
        Assert.Equal((false, ""), (Audio.IsPlayingMusic, _fixture.AudibleClips));
    }

    [Fact]
    public void Sounds_that_fade_in_are_silent_until_the_next_frame()
    {
        Audio.PlayMusic(_fixture.Clip("music"));
        Audio.PlayLoopingSFX("Sea", _fixture.Clip("sea"), 1);
        _fixture.RenderFrame();
        Assert.InRange(_fixture.Level, 0, 0.1f);
    }

    [Fact]
    public void Sound_without_a_tag_can_fade_in_and_out()
    {
        var source = Objects.New("Bell").Add<AudioSource>();
        source.Clip = _fixture.Clip("bell");
        Audio.StartTask(Audio.SFXFadeIn(new() { Source = source, EndVolume = 1 }));
        _fixture.Wait(1.1f);
        Assert.Equal("bell", _fixture.AudibleClips);
        Audio.StartTask(Audio.SFXFadeOut(new() { Source = source, InitialVolume = 1, StopOnEnd = true }));
        _fixture.Wait(1.1f);
        Assert.Null(source.Clip);
    }

    [Fact]
    public void Music_continues_or_starts_at_the_requested_position()
    {
        AudioClip a = _fixture.Clip("A"), b = _fixture.Clip("B");
        Audio.PlayMusic(a, crossFade: false);
        _fixture.Wait(2);
        Audio.FadeMusicVolume(1, 0.5f);
        Audio.PlayMusic(a);
        _fixture.Wait(1);
        Assert.Equal(3, Audio.MusicAudioSource1!.Time, 0.05f);
        Assert.Equal(0.5f, _fixture.Level, 0.01f);

        Audio.PlayMusicInSync(b, crossFade: true);
        _fixture.Wait(1);
        Assert.Equal(4, Audio.MusicAudioSource2!.Time, 0.05f);
        Audio.PauseMusic();
        Audio.PlayMusic(a, false, 1, false, timeSamples: 80000);
        Audio.PlayMusic();
        _fixture.Wait(1);
        Assert.Equal(11, Audio.MusicAudioSource1.Time, 0.05f);
    }

    [Theory]
    [InlineData("U 2 stop 2", "")]
    [InlineData("U 2 stop 0.5 U 2", "U")]
    [InlineData("U 2 stop 0.5 V! 2", "V")]
    [InlineData("U 2 stop 2 U! 0.1", "U")]
    [InlineData("U 2 pause resume 0.1", "U")]
    // After an ad, only the sounds that were paused by the ad are resumed.
    [InlineData("A! pauseMusic U 2 ad 0.1", "")]
    [InlineData("A! pauseMusic U 2 ad 1 endAd 0.1", "U")]
    [InlineData("U 2 pauseUI A! 1 ad 1 endAd 0.1", "A")]
    public void UI_music_is_independent_of_the_other_music(string steps, string expected)
    {
        AudioClip u = _fixture.Clip("U"), v = _fixture.Clip("V"), a = _fixture.Clip("A");
        var ad = VideoAd();
        Do(steps, new()
        {
            ["U"] = () => Audio.PlayUIMusic(u),
            ["U!"] = () => Audio.PlayUIMusic(u, fadeIn: false),
            ["V!"] = () => Audio.PlayUIMusic(v, fadeIn: false),
            ["A!"] = () => Audio.PlayMusic(a, crossFade: false),
            ["stop"] = Audio.StopUIMusic,
            ["pauseUI"] = Audio.PauseUIMusic,
            ["pauseMusic"] = Audio.PauseMusic,
            ["ad"] = ad.PauseAudio,
            ["endAd"] = ad.UnPauseAudio,
            ["pause"] = Audio.PauseAll,
            ["resume"] = Audio.ResumeAll
        });
        Assert.Equal(expected, _fixture.AudibleClips);
    }

    // The effect consists of the clips "begin" (one second), "loop" (repeated until the effect is stopped) and "end"
    // (one second). If the effect fades in, only "loop" is played.
    [Theory]
    [InlineData("play 0.5", "begin")]
    [InlineData("play 1.5", "loop")]
    [InlineData("play 1.5 stop 0.5", "end")]
    [InlineData("play 1.5 stop 1.5", "")]
    [InlineData("play 0.5 pauseAll 2", "")]
    [InlineData("play 0.5 pauseAll 2 resumeAll 0.3", "begin")]
    [InlineData("play 0.5 pauseAll 2 resumeAll 0.7", "loop")]
    [InlineData("play 1.5 pauseAll stop 1", "")]
    [InlineData("play 1.5 pauseAll stop 1 resumeAll 0.5", "end")]
    [InlineData("play 1.5 pauseAll stop 1 resumeAll 1.5", "")]
    [InlineData("pauseAll play 1 resumeAll 0.5", "begin")]
    [InlineData("pauseAll play stop 1 resumeAll 0.5", "")]
    [InlineData("pauseAll fadeIn 1 resumeAll 2", "loop")]
    [InlineData("pauseAll fadeIn 1 fadeOut 1 resumeAll 0.5", "")]
    [InlineData("fadeIn 2 fadeOut 0.5 pauseAll fadeIn 1 resumeAll 2", "loop")]
    [InlineData("play 1.5 stop pauseAll play 1 resumeAll 0.5", "begin")]
    [InlineData("fadeIn 2", "loop")]
    [InlineData("fadeIn 2 fadeOut 2", "")]
    [InlineData("fadeIn 2 fadeOut 0.5 fadeOut 0.7", "")]
    [InlineData("fadeIn 2 fadeOut 0.5 play 0.1", "loop")]
    [InlineData("fadeIn 2 fadeOut 0.5 remove fadeIn 2 fadeOut 2", "")]
    [InlineData("fadeIn 2 fadeOut 0.5 play 1 fadeOut 2", "")]
    [InlineData("playQuietly 0.5 fadeOut 0.5 play 0.1", "loop")]
    [InlineData("fadeIn 0.5 mute 1", "")]
    [InlineData("fadeIn 2 pauseLoop pauseAll resumeAll 1", "")]
    [InlineData("fadeIn 2 pauseLoop pauseAll 1 resumeLoop 1", "")]
    [InlineData("fadeIn 2 pauseLoop pauseAll resumeLoop 1 resumeAll 0.1", "loop")]
    [InlineData("fadeIn 2 mute unmute 0.1", "loop")]
    [InlineData("fadeIn 2 muteLoop restoreLoop 0.1", "loop")]
    [InlineData("fadeIn 2 mute restoreLoop 0.1", "")]
    [InlineData("fadeIn 2 fadeOut playOther 2", "other")]
    [InlineData("play 1.5 stop 0.5 playOther 2", "other")]
    public void Looping_effect_plays_until_it_is_stopped(string steps, string expected)
    {
        AudioClip begin = _fixture.Clip("begin", 1);
        AudioClip loop = _fixture.Clip("loop", 0.3f);
        AudioClip end = _fixture.Clip("end", 1);
        AudioClip other = _fixture.Clip("other", 0.3f);
        Do(steps, new()
        {
            ["play"] = () => Audio.PlayLoopingSFX("Mill", begin, loop, end, 1, fadeIn: false),
            ["fadeIn"] = () => Audio.PlayLoopingSFX("Mill", begin, loop, end, 1, fadeIn: true),
            ["playQuietly"] = () => Audio.PlayLoopingSFX("Mill", loop, 0.3f, fadeIn: false),
            ["playOther"] = () => Audio.PlayLoopingSFX("Mill", other, 1),
            ["stop"] = () => Audio.StopLoopingSFX("Mill", fadeOut: false),
            ["fadeOut"] = () => Audio.StopLoopingSFX("Mill", fadeOut: true),
            ["remove"] = () => Audio.RemoveLoopingSFX("Mill"),
            ["pauseLoop"] = () => Audio.PauseLoopingSFX("Mill"),
            ["resumeLoop"] = () => Audio.ResumeLoopingSFX("Mill"),
            ["muteLoop"] = () => Audio.LoopingSFXs["Mill"].Mute(),
            ["restoreLoop"] = () => Audio.LoopingSFXs["Mill"].RestoreVolume(),
            ["pauseAll"] = Audio.PauseAll,
            ["resumeAll"] = Audio.ResumeAll,
            ["mute"] = () => Audio.MuteSFX(),
            ["unmute"] = () => Audio.MuteSFX(false)
        });
        Assert.Equal(expected, _fixture.AudibleClips);
        bool isStopped = steps.Contains("stop") || steps.Contains("fadeOut");
        if (expected.Length == 0 && isStopped && !steps.EndsWith("pauseAll stop 1"))
            Assert.False(Audio.IsLoopingSFXPlaying("Mill"));
        Assert.Empty(_fixture.Play.LogLines);
    }

    [Fact]
    public void Looping_effect_that_is_stopped_while_fading_in_gets_no_louder()
    {
        Audio.PlayLoopingSFX("Mill", _fixture.Clip("loop", 0.3f), 1);
        _fixture.Wait(0.2f);
        float risen = _fixture.Level;
        Audio.StopLoopingSFX("Mill", fadeOut: true);
        _fixture.Wait(0.1f);
        Assert.InRange(_fixture.Level, 0.01f, risen);
    }

    [Fact]
    public void Sound_effects_reuse_at_most_ten_audio_sources()
    {
        AudioClip brief = _fixture.Clip("brief", 0.1f), lasting = _fixture.Clip("lasting", 1);
        Audio.PlaySFX(brief);
        Audio.PlaySFX(brief);
        Assert.Equal(2, Audio.SFXAudioSourceList.Count);
        _fixture.Wait(0.2f);
        Audio.PlaySFX(lasting);
        Assert.Equal((2, 1), (Audio.SFXAudioSourceList.Count, Audio.CurrentSFXAudioSource));

        for (int i = 0; i < 10; i++) Audio.PlaySFX(lasting);
        Assert.Equal((10, 1), (Audio.SFXAudioSourceList.Count, Audio.CurrentSFXAudioSource));
        Audio.PauseSFX();
        Audio.PlaySFX(brief);
        _fixture.Wait(2);
        Assert.Equal("", _fixture.AudibleClips);
        Audio.ResumeSFX();
        Assert.True(Audio.IsSFXPlaying(lasting));
        Assert.False(Audio.IsSFXPlaying(brief));
        _fixture.Wait(1.1f);
        Assert.False(Audio.IsSFXPlaying(lasting));
    }

    [Fact]
    public void Button_sound_plays_once_even_if_the_press_is_reported_repeatedly()
    {
        var button = Objects.New("Button").Add<UIButton>();
        button.ButtonDownSFX = _fixture.Clip("click", 1);
        for (int moves = 0; moves < 3; moves++) button.OnButtonDown();
        _fixture.Wait(0.1f);
        Assert.Equal("click", _fixture.AudibleClips);
    }

    [Fact]
    public void Only_the_last_delayed_effect_is_played()
    {
        AudioClip first = _fixture.Clip("first"), second = _fixture.Clip("second"), now = _fixture.Clip("now", 0.05f);
        Audio.PlaySFX(first, delay: 0.5f);
        _fixture.Wait(0.2f);
        Audio.PlaySFX(second, delay: 0.5f);
        Audio.PlaySFX(now);
        _fixture.Wait(0.4f);
        Assert.Equal("", _fixture.AudibleClips);
        _fixture.Wait(0.2f);
        Assert.Equal("second", _fixture.AudibleClips);
    }

    [Fact]
    public void Pausing_the_game_pauses_effects_but_not_the_music()
    {
        using var folder = new TestContent();
        folder.Write("a/Initialization/FrameworkSettings.asset.json", """{"type": "FrameworkSettings"}""");
        Resources.Create<AudioInitializer>().Initialize();
        Audio.PlayMusic(_fixture.Clip("music"), crossFade: false);
        Audio.PlaySFX(_fixture.Clip("effect"));
        Audio.PlayLoopingSFX("Sea", _fixture.Clip("sea", 0.3f), 1);
        _fixture.Wait(0.5f);
        PauseManager.Instance.Pause();
        _fixture.Wait(3);
        Assert.Equal("music", _fixture.AudibleClips);
        PauseManager.Instance.Resume();
        _fixture.Wait(0.1f);
        // The fade-in of the looping effect continues where it was paused.
        Assert.Equal(1 + 2 + 0.6f * 4, _fixture.Level, 0.1f);
        _fixture.Wait(1);
        Assert.Equal("music effect sea", _fixture.AudibleClips);
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Sounds_disabled_in_the_settings_are_muted_from_the_start(bool switchesOnLater)
    {
        using var folder = new TestContent();
        folder.Write("a/Initialization/FrameworkSettings.asset.json", """{"type": "FrameworkSettings", "_settings": ["Sound"]}""");
        folder.Write("a/Sound.asset.json", """{"type": "AudioSettings", "_isMusicEnabled": false, "_isSoundEffectsEnabled": false}""");
        Resources.Create<AudioInitializer>().Initialize();
        Audio.MuteMusic();
        Audio.PlayMusic(_fixture.Clip("music"));
        Audio.PlaySFX(_fixture.Clip("effect"));
        Audio.PlayUISFX(_fixture.Clip("button"));
        if (switchesOnLater)
        {
            Audio.MuteMusic(false);
            Audio.MuteSFX(false);
        }
        _fixture.Wait(0.5f);
        Assert.Equal(switchesOnLater ? "music effect button" : "", _fixture.AudibleClips);
    }

    [Theory, InlineData(true), InlineData(false)]
    public void Window_without_focus_is_silent_unless_the_app_disables_it(bool isSilent)
    {
        AudioSource own = Objects.New("Own").Add<AudioSource>(), muted = Objects.New("Muted").Add<AudioSource>();
        Audio.PlayMusic(_fixture.Clip("music"), crossFade: false);
        Audio.PlaySFX(_fixture.Clip("effect"));
        (own.Clip, muted.Clip, muted.Mute) = (_fixture.Clip("own"), _fixture.Clip("muted"), true);
        own.Play();
        muted.Play();
        Audio.ShouldHandleFocusChange = isSilent;
        _fixture.Wait(0.5f);
        App.SetWindowState(isVisible: true, isFocused: false);
        _fixture.Wait(0.5f);
        Assert.Equal(isSilent ? "" : "music effect own", _fixture.AudibleClips);
        App.SetWindowState(isVisible: true, isFocused: true);
        _fixture.Wait(0.5f);
        Assert.Equal("music effect own", _fixture.AudibleClips);
    }

    [Theory]
    [InlineData("unfocus 0.2 focus 0.2", "effect sea voice screen button")]
    [InlineData("pauseAll unfocus 0.2 focus 0.2", "")]
    [InlineData("pauseAll unfocus resumeAll focus 0.2", "effect sea voice screen button")]
    [InlineData("pauseGame unfocus 0.2", "")]
    [InlineData("pauseGame unfocus 0.2 focus 0.2", "screen button")]
    [InlineData("unfocus pauseGame focus 0.2", "screen button")]
    [InlineData("unfocus pauseGame focus resumeGame 0.2", "effect sea voice screen button")]
    [InlineData("pauseGame ad resumeGame 0.2", "effect button")]
    [InlineData("ad unfocus focus 0.2", "effect button")]
    [InlineData("ad pauseAll endAd 0.2", "")]
    [InlineData("ad resumeAll 0.2", "effect button")]
    [InlineData("ad pauseGame endAd resumeGame 0.2", "effect sea voice screen button")]
    [InlineData("hub 0.2", "")]
    [InlineData("hub hub closeHub 0.2", "effect sea voice screen button")]
    [InlineData("pauseGame hub closeHub 0.2", "screen button")]
    [InlineData("mute hub closeHub 0.2", "screen")]
    public void Each_sound_resumes_when_the_last_pause_that_affects_it_ends(string steps, string expected)
    {
        var ad = VideoAd();
        Audio.Object.Add<AudioManagerPauseHandler>();
        Audio.PlaySFX(_fixture.Clip("effect"));
        Audio.PlayLoopingSFX("Sea", _fixture.Clip("sea"), 1, fadeIn: false);
        Audio.PlayVOSFX(_fixture.Clip("voice"));
        Audio.PlayUIMusic(_fixture.Clip("screen"), fadeIn: false);
        Audio.PlayUISFX(_fixture.Clip("button"), playOneShot: false);
        _fixture.Wait(0.2f);
        Do(steps, new()
        {
            ["unfocus"] = static () => App.SetWindowState(isVisible: true, isFocused: false),
            ["focus"] = static () => App.SetWindowState(isVisible: true, isFocused: true),
            ["pauseAll"] = () => Audio.PauseAll(),
            ["resumeAll"] = () => Audio.ResumeAll(),
            ["pauseGame"] = PauseManager.Instance.Pause,
            ["resumeGame"] = PauseManager.Instance.Resume,
            ["ad"] = ad.PauseAudio,
            ["endAd"] = ad.UnPauseAudio,
            ["hub"] = () => KestryNetworkHubButtonManager.Instance.Pause(true),
            ["closeHub"] = () => KestryNetworkHubButtonManager.Instance.Pause(false),
            ["mute"] = () => Audio.MuteSFX()
        });
        Assert.Equal(expected, _fixture.AudibleClips);
    }

    [Theory, InlineData("ad 0.2", ""), InlineData("ad endAd 0.2", "fountain"), InlineData("hub 0.2", ""), InlineData("hub ad closeHub endAd 0.2", "fountain")]
    public void Ads_and_the_hub_also_pause_other_audio_sources(string steps, string expected)
    {
        var fountain = Objects.New("Fountain").Add<AudioSource>();
        fountain.Clip = _fixture.Clip("fountain");
        fountain.Play();
        var ad = VideoAd();
        _fixture.Wait(0.2f);
        Do(steps, new()
        {
            ["ad"] = ad.PauseAudio,
            ["endAd"] = ad.UnPauseAudio,
            ["hub"] = static () => KestryNetworkHubButtonManager.Instance.Pause(true),
            ["closeHub"] = static () => KestryNetworkHubButtonManager.Instance.Pause(false)
        });
        Assert.Equal(expected, _fixture.AudibleClips);
    }

    [Fact]
    public void Second_AudioManager_has_no_effect()
    {
        Audio.PlayMusic(_fixture.Clip("music"), crossFade: false);
        Objects.DestroyNow(Objects.New("Other").Add<AudioManager>().Object);
        _fixture.Wait(0.1f);
        Assert.Equal((Audio, "music"), (AudioManager.Instance, _fixture.AudibleClips));

        Objects.DestroyNow(Audio.Object);
        Assert.True(AudioManager.IsInstanceNull);
        // Reading Instance does not create another one.
        Assert.Null(AudioManager.Instance);
    }

    [Fact]
    public void Ducking_lowers_the_music_and_then_restores_its_volume()
    {
        Audio.PlayMusic(_fixture.Clip("music"), crossFade: false);
        Audio.DuckMusic(duckedVolume: 0.2f, duckingInterval: 3, volumeChangePerSecond: 2);
        _fixture.Wait(0.2f);
        Assert.Equal(0.6f, _fixture.Level, 0.05f);
        _fixture.Wait(1.5f);
        Assert.Equal(0.2f, _fixture.Level, 0.01f);
        _fixture.Wait(1.1f);
        Assert.InRange(_fixture.Level, 0.4f, 0.8f);
        _fixture.Wait(0.3f);
        Assert.Equal("music", _fixture.AudibleClips);
    }

    [Fact]
    public void Loop_follows_its_introduction()
    {
        AudioClip once = _fixture.Clip("once", 1), loop = _fixture.Clip("loop", 0.5f);
        Resources.Build("Audio/Music/once", () => once);
        Resources.Build("Audio/Music/loop", () => loop);
        Audio.SetMusicAsLooping(true);
        Audio.PlayTwoBackgroundMusic("once", "loop", "1", "0.5");
        _fixture.Wait(0.9f);
        Assert.Equal(0.9f, _fixture.Level, 0.05f);
        _fixture.Wait(2);
        Assert.Equal(0.5f * 2, _fixture.Level, 0.01f);
    }

    [Theory]
    [InlineData("SFX", "Chrip", "is \"Audio/SFX/Chirp\" meant?")]
    [InlineData("Music", "Chrip", "is \"Audio/Music/Chirp\" meant?")]
    [InlineData("SFX", "Chirp", "a/Audio/SFX/Chirp.wav exists, but cannot be used")]
    public void Missing_sound_is_logged_with_a_hint(string kind, string name, string hint)
    {
        using var folder = new TestContent();
        folder.Write($"a/Audio/{kind}/Chirp.wav", "");
        var log = "";
        Log.Line += (text, _, _) => log += text;
        if (kind == "SFX") Audio.PlaySFX(name);
        else Audio.PlayBackgroundMusicOnce(name);
        Assert.Equal($"Sound \"Audio/{kind}/{name}\" not found ({hint}); nothing is played", log);
    }

    [Fact]
    public void End_of_a_voice_clip_is_reported_even_if_it_is_not_audible()
    {
        int ended = 0;
        Audio.VOSFXComplete += () => ended++;
        Audio.PlayVOSFX(_fixture.Clip("voice", 1));
        Assert.Equal(1, ended);
        _fixture.Wait(0.5f);
        Audio.PauseVOSFX();
        _fixture.Wait(5);
        Assert.Equal(1, ended);
        Audio.ResumeVOSFX();
        _fixture.Wait(0.3f);
        Assert.Equal((1, "voice"), (ended, _fixture.AudibleClips));
        _fixture.Wait(0.3f);
        Assert.Equal(2, ended);

        // The end is also reported if the clip is not audible, because callers may wait for it.
        Audio.PauseVOSFX();
        Audio.PlayVOSFX(_fixture.Clip("other", 1));
        _fixture.Wait(2);
        Assert.Equal((3, ""), (ended, _fixture.AudibleClips));
        Audio.ResumeVOSFX();
        _fixture.Wait(0.5f);
        Assert.Equal("other", _fixture.AudibleClips);
        Audio.EnableVO(false);
        ended = 0;
        Audio.PlayVOSFX(_fixture.Clip("third"));
        Assert.Equal(1, ended);
        _fixture.Wait(0.1f);
        Assert.Equal((2, ""), (ended, _fixture.AudibleClips));
    }

    [Fact]
    public void Handler_for_the_end_of_a_voice_clip_can_play_the_next_one()
    {
        AudioClip first = _fixture.Clip("first", 1), next = _fixture.Clip("next", 1);
        Audio.VOSFXComplete += () => Audio.PlayVOSFX(next);
        Audio.PlayVOSFX(first);
        _fixture.Wait(0.5f);
        Assert.Equal("first", _fixture.AudibleClips);
        _fixture.Wait(1);
        Assert.Equal("next", _fixture.AudibleClips);
    }

    [Fact]
    public void Simulated_stereo_delays_the_right_channel_by_one_buffer()
    {
        var effect = new SimulatedStereoAudio();
        float[] first = [1, 2, 3, 4], second = [5, 6, 7, 8];
        effect.Process(first, 2);
        effect.Process(second, 2);
        Assert.Equal([1, 2, 3, 4], first);
        Assert.Equal([5, 2, 7, 4], second);
    }
}
