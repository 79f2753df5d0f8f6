using Kestry.Advertisements;
using Kestry.Audio;
using Kestry.Audio.Initialization;
using Kestry.KestryNetwork;
using Kestry.Pausing;
using Kestry.UI.Components;

namespace Kestry.Tests.Media;

public sealed class AudioManagerTests : IDisposable
{
    private readonly AudioManagerFixture _hall = new();
    private AudioManager Audio => _hall.Audio;

    public void Dispose() => _hall.Dispose();

    /// <summary>Words are what is done, numbers the seconds that pass.</summary>
    private void Do(string story, Dictionary<string, Action> actions)
    {
        foreach (var word in story.Split(' '))
            if (float.TryParse(word, out float seconds)) _hall.Wait(seconds);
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
    // Where it made room for something, it comes back as loud as it was meant to be.
    [InlineData("A 0.3 duck 5", "A")]
    [InlineData("A 2 mute duck 1 sound 5", "A")]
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
    [InlineData("A 2 pause louder 1", "")]
    [InlineData("A 2 pause A 1 resume 0.1", "A")]
    [InlineData("A 2 pause away 1 back 1", "")]
    [InlineData("A 2 pause away resume 1 back 0.1", "A")]
    // A screen for which the window's focus doesn't count may come and go meanwhile.
    [InlineData("A 2 away deaf back 1", "")]
    [InlineData("A 2 away deaf back hears 0.1", "A")]
    [InlineData("A 2 away deaf hears 1", "")]
    [InlineData("A 2 pause B 1", "")]
    [InlineData("A 2 pause B 1 resume 1", "B")]
    [InlineData("A 2 pause B stop resume 1", "")]
    [InlineData("A 2 mute 0.1", "")]
    [InlineData("A 2 B 0.3 mute 2", "")]
    [InlineData("A 2 B 0.3 mute 2 sound 0.1", "B")]
    [InlineData("mute A 1 sound 0.1", "A")]
    [InlineData("A 2 mute B 1 sound 0.1", "B")]
    // An app may stop its world, and has a menu with music of its own.
    [InlineData("A 2 still B 2", "B")]
    [InlineData("A 2 still stop 2", "")]
    // By its name, and after an introduction of three seconds.
    [InlineData("name 2 stop 0.5 name 2", "A")]
    [InlineData("name 2 B 0.5 name 2", "A")]
    [InlineData("intro 1 B 4", "B")]
    [InlineData("intro 2.5 stop 2", "")]
    [InlineData("intro 2 pause 3 resume 0.5", "I")]
    [InlineData("intro 2 intro 2", "C")]
    [InlineData("intro 1 pause louder 0.1 resume 1", "I")]
    [InlineData("intro 1 pause louder 0.1 resume 4", "C")]
    public void There_is_music_exactly_when_there_should_be(string story, string heard)
    {
        AudioClip a = _hall.Clip("A"), b = _hall.Clip("B"), c = _hall.Clip("C"), i = _hall.Clip("I", 3);
        foreach (var clip in (AudioClip[])[a, c, i]) Resources.Build("Audio/Music/" + clip.Name, () => clip);
        Do(story, new()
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
            ["louder"] = () => Audio.FadeMusicVolume(0.5f, 1),
            ["away"] = static () => App.SetWindowState(isVisible: true, isFocused: false),
            ["back"] = static () => App.SetWindowState(isVisible: true, isFocused: true),
            ["deaf"] = () => Audio.ShouldHandleFocusChange = false,
            ["hears"] = () => Audio.ShouldHandleFocusChange = true,
            ["mute"] = () => Audio.MuteMusic(),
            ["sound"] = () => Audio.MuteMusic(false),
            ["still"] = static () => Clock.TimeScale = 0,
            ["duck"] = () => Audio.DuckMusic(duckedVolume: 0.2f, duckingInterval: 3, volumeChangePerSecond: 2)
        });
        Assert.Equal(heard, _hall.Heard);
    }

    [Fact]
    public void One_piece_rises_while_the_other_falls()
    {
        AudioClip a = _hall.Clip("A"), b = _hall.Clip("B");
        Audio.PlayMusic(a, crossFade: false);
        _hall.Wait(1);
        Audio.PlayMusic(b, 0.5f);
        _hall.Wait(0.5f);
        Assert.Equal(0.5f * 1 + 0.25f * 2, _hall.Level, 0.05f);
        _hall.Wait(1);
        Assert.Equal(0.5f * 2, _hall.Level, 0.01f);
        Assert.Equal((null, b, "B"), (Audio.MusicAudioSource1!.Clip, Audio.MusicAudioSource2!.Clip, Audio.PlayingMusicClipName));

        Audio.MuteMusic();
        Audio.MuteMusic(false);
        _hall.Wait(0.1f);
        Assert.Equal(0.5f * 2, _hall.Level, 0.01f);                                   // the volume that it was begun with

        Audio.SetMusicVolume(0.1f);
        Audio.PlayMusic(a);
        _hall.Wait(0.1f);
        Assert.InRange(_hall.Level, 0, 0.1f * 2 + 0.15f);                             // what goes is not loud once more
    }

    // The last word has what is heard go away, or make room. Others are silent here.
    [Theory]
    [InlineData("A 0.3 stop")]
    [InlineData("A 2 quieter 0.1 B")]
    [InlineData("A 2 stop 0.3 stop")]
    [InlineData("A 2 stop 0.3 mute sound")]
    [InlineData("A 2 stop 0.3 quieter")]
    [InlineData("A 0.3 mute sound stop")]
    [InlineData("B 2 A 0.5 stop")]
    [InlineData("B 2 C 2 A 0.5 B")]
    [InlineData("B 2 A 0.5 C")]
    [InlineData("A 0.3 duck")]
    [InlineData("A 2 duck 0.2 duck")]
    [InlineData("A 2 duck 0.1 B")]
    [InlineData("A 2 duck 0.1 stop")]
    [InlineData("screen 0.3 unscreen")]
    [InlineData("screen 2 unscreen 0.3 unscreen")]
    [InlineData("hum 0.3 unhum")]
    [InlineData("hum 2 unhum 0.3 mute sound")]
    public void Whatever_goes_gets_no_louder_and_does_not_break_off(string story)
    {
        var a = _hall.Clip("A");
        AudioClip b = new("B", new short[800000], 1, 8000), c = new("C", new short[800000], 1, 8000);
        Do(story, new()
        {
            ["A"] = () => Audio.PlayMusic(a),
            ["B"] = () => Audio.PlayMusic(b),
            ["C"] = () => Audio.PlayMusic(c),
            ["stop"] = Audio.StopMusic,
            ["quieter"] = () => Audio.SetMusicVolume(0.5f),
            ["duck"] = () => Audio.DuckMusic(duckedVolume: 0, duckingInterval: 3, volumeChangePerSecond: 2),
            ["screen"] = () => Audio.PlayUIMusic(a),
            ["unscreen"] = Audio.StopUIMusic,
            ["hum"] = () => Audio.PlayLoopingSFX("Mill", a, 1),
            ["unhum"] = () => Audio.StopLoopingSFX("Mill", fadeOut: true),
            ["mute"] = () => { Audio.MuteMusic(); Audio.MuteSFX(); },
            ["sound"] = () => { Audio.MuteMusic(false); Audio.MuteSFX(false); }
        });
        for (float before = _hall.Level; before > 0.05f; before = _hall.Level)
        {
            _hall.Listen();
            _hall.Wait(1 / 60f);
            Assert.InRange(_hall.Level, before - 0.1f, before);
        }
    }

    [Fact]
    public void After_a_mute_all_music_is_as_loud_as_its_piece_was_last_asked_for()
    {
        AudioClip piece = _hall.Clip("piece"), screen = _hall.Clip("screen");
        Audio.PlayMusic(piece, crossFade: false);
        Audio.PlayMusic(piece, 0.5f);
        _hall.Wait(0.1f);
        Assert.Equal(1, _hall.Level, 0.01f);                 // what plays goes on undisturbed
        Audio.MuteMusic();
        Audio.MuteMusic(false);
        _hall.Wait(0.1f);
        Assert.Equal(0.5f, _hall.Level, 0.01f);

        Audio.PlayUIMusic(screen, fadeIn: false);
        _hall.Wait(0.1f);
        Assert.Equal(0.5f * 1 + 0.5f * 2, _hall.Level, 0.01f);
    }

    [Fact]
    public void Screens_keep_the_volume_that_their_music_was_given()
    {
        AudioClip a = _hall.Clip("A"), b = _hall.Clip("B");
        Audio.PlayUIMusic(a, fadeIn: false);
        Audio.SetUIMusicVolume(0.3f);
        Audio.StopUIMusic();
        _hall.Wait(2);
        Audio.PlayUIMusic(b, fadeIn: false);
        _hall.Wait(0.1f);
        Assert.Equal(0.3f * 2, _hall.Level, 0.01f);
    }

    /// <param name="pause">Seconds between the begin and the end of a line: with voices switched off there are none.</param>
    [Theory, InlineData(0), InlineData(0.4f), InlineData(2)]
    public void Music_that_makes_room_for_a_voice_never_leaps(float pause)
    {
        Audio.PlayMusic(_hall.Clip("music"), crossFade: false);
        _hall.Wait(0.1f);
        float before = _hall.Level, lowest = before;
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
                _hall.Wait(1 / 60f);
                Assert.Equal(before, _hall.Level, 0.03f);
                before = _hall.Level;
                lowest = Math.Min(lowest, before);
            }
        }
    }

    [Fact]
    public void Music_that_is_over_does_not_begin_anew_to_make_room()
    {
        Audio.PlayMusic(_hall.Clip("music", seconds: 0.5f), crossFade: false);
        _hall.Wait(1);
        Audio.FadeMusicVolume(0.2f);
        _hall.Wait(0.1f);
        Assert.Equal((false, ""), (Audio.IsPlayingMusic, _hall.Heard));
    }

    [Fact]
    public void Whatever_fades_in_is_silent_until_the_next_frame()
    {
        Audio.PlayMusic(_hall.Clip("music"));
        Audio.PlayLoopingSFX("Sea", _hall.Clip("sea"), 1);
        _hall.Listen();
        Assert.InRange(_hall.Level, 0, 0.1f);
    }

    [Fact]
    public void A_piece_goes_on_where_it_was_or_begins_where_it_is_told()
    {
        AudioClip a = _hall.Clip("A"), b = _hall.Clip("B");
        Audio.PlayMusic(a, crossFade: false);
        _hall.Wait(2);
        Audio.FadeMusicVolume(1, 0.5f);
        Audio.PlayMusic(a);
        _hall.Wait(1);
        Assert.Equal(3, Audio.MusicAudioSource1!.Time, 0.05f);
        Assert.Equal(0.5f, _hall.Level, 0.01f);

        Audio.PlayMusicInSync(b, crossFade: true);
        _hall.Wait(1);
        Assert.Equal(4, Audio.MusicAudioSource2!.Time, 0.05f);
        Audio.PauseMusic();
        Audio.PlayMusic(a, false, 1, false, timeSamples: 80000);
        Audio.PlayMusic();
        _hall.Wait(1);
        Assert.Equal(11, Audio.MusicAudioSource1.Time, 0.05f);
    }

    [Theory]
    [InlineData("U 2 quiet 2", "")]
    [InlineData("U 2 quiet 0.5 U 2", "U")]
    [InlineData("U 2 quiet 0.5 V! 2", "V")]
    [InlineData("U 2 quiet 2 U! 0.1", "U")]
    [InlineData("U 2 pause resume 0.1", "U")]
    // What an advertisement silences goes on after it, and nothing else.
    [InlineData("A! rest U 2 ad 0.1", "")]
    [InlineData("A! rest U 2 ad 1 over 0.1", "U")]
    [InlineData("U 2 doze A! 1 ad 1 over 0.1", "A")]
    public void Screens_have_their_own_music(string story, string heard)
    {
        AudioClip u = _hall.Clip("U"), v = _hall.Clip("V"), a = _hall.Clip("A");
        var ad = VideoAd();
        Do(story, new()
        {
            ["U"] = () => Audio.PlayUIMusic(u),
            ["U!"] = () => Audio.PlayUIMusic(u, fadeIn: false),
            ["V!"] = () => Audio.PlayUIMusic(v, fadeIn: false),
            ["A!"] = () => Audio.PlayMusic(a, crossFade: false),
            ["quiet"] = Audio.StopUIMusic,
            ["doze"] = Audio.PauseUIMusic,
            ["rest"] = Audio.PauseMusic,
            ["ad"] = ad.PauseAudio,
            ["over"] = ad.UnPauseAudio,
            ["pause"] = Audio.PauseAll,
            ["resume"] = Audio.ResumeAll
        });
        Assert.Equal(heard, _hall.Heard);
    }

    // A begin and an end of one second lie around the loop, but for one that fades in.
    [Theory]
    [InlineData("hum 0.5", "begin")]
    [InlineData("hum 1.5", "loop")]
    [InlineData("hum 1.5 end 0.5", "end")]
    [InlineData("hum 1.5 end 1.5", "")]
    [InlineData("hum 0.5 hold 2", "")]
    [InlineData("hum 0.5 hold 2 go 0.3", "begin")]
    [InlineData("hum 0.5 hold 2 go 0.7", "loop")]
    [InlineData("hum 1.5 hold end 1", "")]
    [InlineData("hum 1.5 hold end 1 go 0.5", "end")]
    [InlineData("hum 1.5 hold end 1 go 1.5", "")]
    [InlineData("hold hum 1 go 0.5", "begin")]
    [InlineData("hold hum end 1 go 0.5", "")]
    [InlineData("hold fade 1 go 2", "loop")]
    [InlineData("hold fade 1 out 1 go 0.5", "")]
    [InlineData("fade 2 out 0.5 hold fade 1 go 2", "loop")]
    [InlineData("hum 1.5 end hold hum 1 go 0.5", "begin")]
    [InlineData("fade 2", "loop")]
    [InlineData("fade 2 out 2", "")]
    [InlineData("fade 2 out 0.5 out 0.7", "")]
    [InlineData("fade 2 out 0.5 hum 0.1", "loop")]
    [InlineData("fade 2 out 0.5 remove fade 2 out 2", "")]
    [InlineData("fade 2 out 0.5 hum 1 out 2", "")]
    [InlineData("faint 0.5 out 0.5 hum 0.1", "loop")]
    [InlineData("fade 0.5 mute 1", "")]
    [InlineData("fade 2 hush hold go 1", "")]
    [InlineData("fade 2 hush hold 1 unhush 1", "")]
    [InlineData("fade 2 hush hold unhush 1 go 0.1", "loop")]
    [InlineData("fade 2 mute sound 0.1", "loop")]
    [InlineData("fade 2 out other 2", "other")]
    [InlineData("hum 1.5 end 0.5 other 2", "other")]
    public void A_sound_goes_on_until_it_is_stopped(string story, string heard)
    {
        AudioClip begin = _hall.Clip("begin", 1), loop = _hall.Clip("loop", 0.3f), end = _hall.Clip("end", 1), other = _hall.Clip("other", 0.3f);
        Do(story, new()
        {
            ["hum"] = () => Audio.PlayLoopingSFX("Mill", begin, loop, end, 1, fadeIn: false),
            ["fade"] = () => Audio.PlayLoopingSFX("Mill", begin, loop, end, 1, fadeIn: true),
            ["faint"] = () => Audio.PlayLoopingSFX("Mill", loop, 0.3f, fadeIn: false),
            ["other"] = () => Audio.PlayLoopingSFX("Mill", other, 1),
            ["end"] = () => Audio.StopLoopingSFX("Mill", fadeOut: false),
            ["out"] = () => Audio.StopLoopingSFX("Mill", fadeOut: true),
            ["remove"] = () => Audio.RemoveLoopingSFX("Mill"),
            ["hush"] = () => Audio.PauseLoopingSFX("Mill"),
            ["unhush"] = () => Audio.ResumeLoopingSFX("Mill"),
            ["hold"] = Audio.PauseAll,
            ["go"] = Audio.ResumeAll,
            ["mute"] = () => Audio.MuteSFX(),
            ["sound"] = () => Audio.MuteSFX(false)
        });
        Assert.Equal(heard, _hall.Heard);
        if (heard.Length == 0 && (story.Contains("end") || story.Contains("out")) && !story.EndsWith("hold end 1")) Assert.False(Audio.IsLoopingSFXPlaying("Mill"));
        Assert.Empty(_hall.Play.LogLines);
    }

    [Fact]
    public void A_sound_that_is_let_go_while_it_still_rises_gets_no_louder()
    {
        Audio.PlayLoopingSFX("Mill", _hall.Clip("loop", 0.3f), 1);
        _hall.Wait(0.2f);
        float risen = _hall.Level;
        Audio.StopLoopingSFX("Mill", fadeOut: true);
        _hall.Wait(0.1f);
        Assert.InRange(_hall.Level, 0.01f, risen);
    }

    [Fact]
    public void Effects_take_turns_on_ten_sources()
    {
        AudioClip brief = _hall.Clip("brief", 0.1f), lasting = _hall.Clip("lasting", 1);
        Audio.PlaySFX(brief);
        Audio.PlaySFX(brief);
        Assert.Equal(2, Audio.SFXAudioSourceList.Count);
        _hall.Wait(0.2f);
        Audio.PlaySFX(lasting);
        Assert.Equal((2, 1), (Audio.SFXAudioSourceList.Count, Audio.CurrentSFXAudioSource));

        for (int i = 0; i < 10; i++) Audio.PlaySFX(lasting);
        Assert.Equal((10, 1), (Audio.SFXAudioSourceList.Count, Audio.CurrentSFXAudioSource));
        Audio.PauseSFX();
        Audio.PlaySFX(brief);
        _hall.Wait(2);
        Assert.Equal("", _hall.Heard);
        Audio.ResumeSFX();
        Assert.True(Audio.IsSFXPlaying(lasting));
        Assert.False(Audio.IsSFXPlaying(brief));
        _hall.Wait(1.1f);
        Assert.False(Audio.IsSFXPlaying(lasting));
    }

    [Fact]
    public void A_button_sounds_once_however_much_a_small_finger_trembles_on_it()
    {
        var button = Objects.New("Button").Add<UIButton>();
        button.ButtonDownSFX = _hall.Clip("click", 1);
        for (int moves = 0; moves < 3; moves++) button.OnButtonDown();
        _hall.Wait(0.1f);
        Assert.Equal("click", _hall.Heard);
    }

    [Fact]
    public void Of_delayed_effects_the_last_one_comes()
    {
        AudioClip first = _hall.Clip("first"), second = _hall.Clip("second"), now = _hall.Clip("now", 0.05f);
        Audio.PlaySFX(first, delay: 0.5f);
        _hall.Wait(0.2f);
        Audio.PlaySFX(second, delay: 0.5f);
        Audio.PlaySFX(now);
        _hall.Wait(0.4f);
        Assert.Equal("", _hall.Heard);
        _hall.Wait(0.2f);
        Assert.Equal("second", _hall.Heard);
    }

    [Fact]
    public void The_game_s_pause_holds_effects_and_leaves_the_music()
    {
        using var folder = new TestContent();
        folder.Write("a/Initialization/FrameworkSettings.asset.json", """{"type": "FrameworkSettings"}""");
        Resources.Create<AudioInitializer>().Initialize();
        Audio.PlayMusic(_hall.Clip("music"), crossFade: false);
        Audio.PlaySFX(_hall.Clip("effect"));
        Audio.PlayLoopingSFX("Sea", _hall.Clip("sea", 0.3f), 1);
        _hall.Wait(0.5f);
        PauseManager.Instance.Pause();
        _hall.Wait(3);
        Assert.Equal("music", _hall.Heard);
        PauseManager.Instance.Resume();
        _hall.Wait(0.1f);
        Assert.Equal(1 + 2 + 0.6f * 4, _hall.Level, 0.1f);                             // the sea fades in from where it was
        _hall.Wait(1);
        Assert.Equal("music effect sea", _hall.Heard);
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Who_has_switched_sound_off_hears_none_from_the_start(bool switchesOnLater)
    {
        using var folder = new TestContent();
        folder.Write("a/Initialization/FrameworkSettings.asset.json", """{"type": "FrameworkSettings", "_settings": ["Sound"]}""");
        folder.Write("a/Sound.asset.json", """{"type": "AudioSettings", "_isMusicEnabled": false, "_isSoundEffectsEnabled": false}""");
        Resources.Create<AudioInitializer>().Initialize();
        Audio.MuteMusic();
        Audio.PlayMusic(_hall.Clip("music"));
        Audio.PlaySFX(_hall.Clip("effect"));
        Audio.PlayUISFX(_hall.Clip("button"));
        if (switchesOnLater)
        {
            Audio.MuteMusic(false);
            Audio.MuteSFX(false);
        }
        _hall.Wait(0.5f);
        Assert.Equal(switchesOnLater ? "music effect button" : "", _hall.Heard);
    }

    [Theory, InlineData(true), InlineData(false)]
    public void A_window_without_focus_is_silent_unless_the_app_wants_it_otherwise(bool isSilent)
    {
        AudioSource own = Objects.New("Own").Add<AudioSource>(), muted = Objects.New("Muted").Add<AudioSource>();
        Audio.PlayMusic(_hall.Clip("music"), crossFade: false);
        Audio.PlaySFX(_hall.Clip("effect"));
        (own.Clip, muted.Clip, muted.Mute) = (_hall.Clip("own"), _hall.Clip("muted"), true);
        own.Play();
        muted.Play();
        Audio.ShouldHandleFocusChange = isSilent;
        _hall.Wait(0.5f);
        App.SetWindowState(isVisible: true, isFocused: false);
        _hall.Wait(0.5f);
        Assert.Equal(isSilent ? "" : "music effect own", _hall.Heard);
        App.SetWindowState(isVisible: true, isFocused: true);
        _hall.Wait(0.5f);
        Assert.Equal("music effect own", _hall.Heard);
    }

    [Theory]
    [InlineData("away 0.2 back 0.2", "effect sea voice screen button")]
    [InlineData("hush away 0.2 back 0.2", "")]
    [InlineData("hush away unhush back 0.2", "effect sea voice screen button")]
    [InlineData("pause away 0.2", "")]
    [InlineData("pause away 0.2 back 0.2", "screen button")]
    [InlineData("away pause back 0.2", "screen button")]
    [InlineData("away pause back go 0.2", "effect sea voice screen button")]
    [InlineData("pause ad go 0.2", "effect button")]
    [InlineData("ad away back 0.2", "effect button")]
    [InlineData("ad hush over 0.2", "")]
    [InlineData("ad unhush 0.2", "effect button")]
    [InlineData("ad pause over go 0.2", "effect sea voice screen button")]
    [InlineData("shelf 0.2", "")]
    [InlineData("shelf shelf unshelf 0.2", "effect sea voice screen button")]
    [InlineData("pause shelf unshelf 0.2", "screen button")]
    [InlineData("mute shelf unshelf 0.2", "screen")]
    public void A_silence_ends_for_whoever_asked_for_it(string story, string heard)
    {
        var ad = VideoAd();
        Audio.Object.Add<AudioManagerPauseHandler>();
        Audio.PlaySFX(_hall.Clip("effect"));
        Audio.PlayLoopingSFX("Sea", _hall.Clip("sea"), 1, fadeIn: false);
        Audio.PlayVOSFX(_hall.Clip("voice"));
        Audio.PlayUIMusic(_hall.Clip("screen"), fadeIn: false);
        Audio.PlayUISFX(_hall.Clip("button"), playOneShot: false);
        _hall.Wait(0.2f);
        Do(story, new()
        {
            ["away"] = static () => App.SetWindowState(isVisible: true, isFocused: false),
            ["back"] = static () => App.SetWindowState(isVisible: true, isFocused: true),
            ["hush"] = () => Audio.PauseAll(),
            ["unhush"] = () => Audio.ResumeAll(),
            ["pause"] = PauseManager.Instance.Pause,
            ["go"] = PauseManager.Instance.Resume,
            ["ad"] = ad.PauseAudio,
            ["over"] = ad.UnPauseAudio,
            ["shelf"] = () => KestryNetworkHubButtonManager.Instance.Pause(true),
            ["unshelf"] = () => KestryNetworkHubButtonManager.Instance.Pause(false),
            ["mute"] = () => Audio.MuteSFX()
        });
        Assert.Equal(heard, _hall.Heard);
    }

    [Theory, InlineData("ad 0.2", ""), InlineData("ad over 0.2", "fountain"), InlineData("shelf 0.2", ""), InlineData("shelf ad unshelf over 0.2", "fountain")]
    public void What_has_a_source_of_its_own_keeps_that_silence_too(string story, string heard)
    {
        var fountain = Objects.New("Fountain").Add<AudioSource>();
        fountain.Clip = _hall.Clip("fountain");
        fountain.Play();
        var ad = VideoAd();
        _hall.Wait(0.2f);
        Do(story, new()
        {
            ["ad"] = ad.PauseAudio,
            ["over"] = ad.UnPauseAudio,
            ["shelf"] = static () => KestryNetworkHubButtonManager.Instance.Pause(true),
            ["unshelf"] = static () => KestryNetworkHubButtonManager.Instance.Pause(false)
        });
        Assert.Equal(heard, _hall.Heard);
    }

    [Fact]
    public void A_second_manager_changes_nothing_when_it_comes_and_goes()
    {
        Audio.PlayMusic(_hall.Clip("music"), crossFade: false);
        Objects.DestroyNow(Objects.New("Other").Add<AudioManager>().Object);
        _hall.Wait(0.1f);
        Assert.Equal((Audio, "music"), (AudioManager.Instance, _hall.Heard));

        Objects.DestroyNow(Audio.Object);
        Assert.True(AudioManager.IsInstanceNull);
        Assert.Null(AudioManager.Instance);                                           // and it stays away
    }

    [Fact]
    public void Music_makes_room_for_an_effect()
    {
        Audio.PlayMusic(_hall.Clip("music"), crossFade: false);
        Audio.DuckMusic(duckedVolume: 0.2f, duckingInterval: 3, volumeChangePerSecond: 2);
        _hall.Wait(0.2f);
        Assert.Equal(0.6f, _hall.Level, 0.05f);
        _hall.Wait(1.5f);
        Assert.Equal(0.2f, _hall.Level, 0.01f);
        _hall.Wait(1.1f);
        Assert.InRange(_hall.Level, 0.4f, 0.8f);
        _hall.Wait(0.3f);
        Assert.Equal("music", _hall.Heard);
    }

    [Fact]
    public void A_loop_follows_its_introduction()
    {
        AudioClip once = _hall.Clip("once", 1), loop = _hall.Clip("loop", 0.5f);
        Resources.Build("Audio/Music/once", () => once);
        Resources.Build("Audio/Music/loop", () => loop);
        Audio.SetMusicAsLooping(true);
        Audio.PlayTwoBackgroundMusic("once", "loop", "1", "0.5");
        _hall.Wait(0.9f);
        Assert.Equal(0.9f, _hall.Level, 0.05f);
        _hall.Wait(2);
        Assert.Equal(0.5f * 2, _hall.Level, 0.01f);
    }

    [Theory]
    [InlineData("SFX", "Chrip", "is \"Audio/SFX/Chirp\" meant?")]
    [InlineData("Music", "Chrip", "is \"Audio/Music/Chirp\" meant?")]
    [InlineData("SFX", "Chirp", "a/Audio/SFX/Chirp.wav is there, but cannot be used")]
    public void Why_a_sound_is_not_heard_is_told(string kind, string name, string why)
    {
        using var folder = new TestContent();
        folder.Write($"a/Audio/{kind}/Chirp.wav", "");
        var told = "";
        Log.Line += (text, _, _) => told += text;
        if (kind == "SFX") Audio.PlaySFX(name);
        else Audio.PlayBackgroundMusicOnce(name);
        Assert.Equal($"there is no sound \"Audio/{kind}/{name}\" ({why}); nothing is heard", told);
    }

    [Fact]
    public void A_voice_tells_when_it_has_spoken()
    {
        int ended = 0;
        Audio.VOSFXComplete += () => ended++;
        Audio.PlayVOSFX(_hall.Clip("voice", 1));
        Assert.Equal(1, ended);
        _hall.Wait(0.5f);
        Audio.PauseVOSFX();
        _hall.Wait(5);
        Assert.Equal(1, ended);
        Audio.ResumeVOSFX();
        _hall.Wait(0.3f);
        Assert.Equal((1, "voice"), (ended, _hall.Heard));
        _hall.Wait(0.3f);
        Assert.Equal(2, ended);

        // Who waits for its end gets it, too, when nobody can hear it.
        Audio.PauseVOSFX();
        Audio.PlayVOSFX(_hall.Clip("other", 1));
        _hall.Wait(2);
        Assert.Equal((3, ""), (ended, _hall.Heard));
        Audio.ResumeVOSFX();
        _hall.Wait(0.5f);
        Assert.Equal("other", _hall.Heard);
        Audio.EnableVO(false);
        ended = 0;
        Audio.PlayVOSFX(_hall.Clip("third"));
        Assert.Equal(1, ended);
        _hall.Wait(0.1f);
        Assert.Equal((2, ""), (ended, _hall.Heard));
    }

    [Fact]
    public void Who_hears_that_a_voice_has_ended_may_say_the_next_thing()
    {
        AudioClip first = _hall.Clip("first", 1), next = _hall.Clip("next", 1);
        Audio.VOSFXComplete += () => Audio.PlayVOSFX(next);
        Audio.PlayVOSFX(first);
        _hall.Wait(0.5f);
        Assert.Equal("first", _hall.Heard);
        _hall.Wait(1);
        Assert.Equal("next", _hall.Heard);
    }

    [Fact]
    public void A_plain_sound_is_made_wide()
    {
        var wide = new SimulatedStereoAudio();
        float[] first = [1, 2, 3, 4], second = [5, 6, 7, 8];
        wide.Process(first, 2);
        wide.Process(second, 2);
        Assert.Equal([1, 2, 3, 4], first);
        Assert.Equal([5, 2, 7, 4], second);
    }
}
