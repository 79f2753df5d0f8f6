using Kestry.Advertisements;
using Kestry.Assets;
using Kestry.Core;
using Kestry.Localization;
using Kestry.Voiceovers;

namespace Kestry.Tests.Media;

public sealed class VoiceoverTests : IDisposable
{
    private readonly AudioManagerFixture _hall = new();
    private readonly Dictionary<string, VoiceoverResource> _lines = [];
    private readonly List<string> _told = [];
    private readonly AdHandler _ad;
    private readonly string _sound = Files.At("Audio/SFX/Tap")[0].FullName;
    private static VoiceoverManager Narrator => VoiceoverManager.Instance;

    public VoiceoverTests()
    {
        SyncAddressables.Init();
        _hall.Wait(0.1f);
        _ad = Objects.New("Ad").Add<AdHandler>();
        Narrator.OnQueueEmpty += () => _told.Add("queue empty");
    }

    public void Dispose() => _hall.Dispose();

    /// <summary>A line with a sound of its own, half a second long.</summary>
    private T Line<T>(string name, string settings = "", float seconds = 0.5f, bool hasSound = true) where T : VoiceoverResource
    {
        if (hasSound)
        {
            var clip = _hall.Clip(name, seconds);
            Resources.Build("Audio/VO/" + name, () => clip);
        }
        return Asset<T>(name, settings);
    }

    private T Asset<T>(string name, string settings) where T : VoiceoverResource
    {
        using var folder = new TestContent();
        folder.Write($"a/{name}.asset.json", $$"""{"type": "{{typeof(T).Name}}" {{(settings.Length > 0 ? ", " + settings : "")}}}""");
        var made = Resources.Load<T>(name)!;
        _lines[name] = made;
        return made;
    }

    private void Say(string name) => Narrator.Play(_lines[name],
        _ => _told.Add($"{name} starts"), _ => _told.Add($"{name} ends"), null, null, _ => _told.Add($"{name} is cut"), _ => _told.Add($"{name} is ignored"));

    private void Do(string story)
    {
        foreach (var word in story.Split(' '))
            if (float.TryParse(word, out float seconds)) _hall.Wait(seconds);
            else if (word == "stop") Narrator.StopCurrent();
            else if (word == "hush") Narrator.Stop();
            else if (word == "unload") Narrator.UnloadAllVoiceovers();
            else if (word == "away") App.SetWindowState(isVisible: true, isFocused: false);
            else if (word == "back") App.SetWindowState(isVisible: true, isFocused: true);
            else if (word == "pause") Narrator.Pause();
            else if (word == "resume") Narrator.Resume();
            else if (word == "ad") _ad.PauseAudio();
            else if (word == "over") _ad.UnPauseAudio();
            else if (word == "off") Narrator.IsEnabled = false;
            else Say(word);
    }

    [Theory]
    [InlineData("A 1", "A starts, A ends")]
    // The same line twice in one breath is said once, and both hear of it; asked for again while it speaks, it is ignored.
    [InlineData("A A 1", "A starts, A starts, A ends, A ends")]
    [InlineData("A 0.2 A 1", "A starts, A is ignored, A starts, A ends, A ends")]
    [InlineData("A 0.2 B 1", "A starts, B is ignored, B starts, B ends, A ends")]
    [InlineData("A 0.2 High 1", "A starts, A is cut, A ends, High starts, High ends")]
    [InlineData("High 0.2 A 1", "High starts, A is ignored, A starts, A ends, High ends")]
    [InlineData("High 0.2 Forced 1", "High starts, High is cut, High ends, Forced starts, Forced ends")]
    [InlineData("A 0.2 Patient Polite 2", "A starts, A ends, Patient starts, Patient ends, Polite starts, Polite ends, queue empty")]
    // Who cuts a line short isn't cut short by those that wait.
    [InlineData("A 0.1 Patient 0.1 High 2", "A starts, A is cut, A ends, High starts, High ends, Patient starts, Patient ends, queue empty")]
    // Somebody else's end is not the end of the queue.
    [InlineData("A 0.1 Patient 0.6 B 1", "A starts, A ends, Patient starts, B is ignored, B starts, B ends, Patient ends, queue empty")]
    [InlineData("Late 0.9", "")]
    [InlineData("Late 1.1", "Late starts")]
    [InlineData("Slow 0.6 A 0.8", "Slow starts, Slow ends")]
    [InlineData("Slow 0.6 A 1.1", "Slow starts, Slow ends, A starts")]
    [InlineData("Rare 1 Rare 1 Rare 2 Rare 0.1", "Rare starts, Rare ends, Rare is ignored, Rare starts, Rare ends, Rare is ignored, Rare starts, Rare ends, Rare starts")]
    [InlineData("Mute 0.1", "Mute is ignored, Mute starts, Mute ends")]
    [InlineData("A 0.2 Mute 1", "A starts, Mute is ignored, Mute starts, Mute ends, A ends")]
    [InlineData("A 0.2 MuteHigh 1", "A starts, MuteHigh is ignored, MuteHigh starts, MuteHigh ends, A ends")]
    [InlineData("A 0.2 stop 1", "A starts, A ends")]
    [InlineData("A 0.2 away 5 back 0.2", "A starts")]
    [InlineData("A 0.2 away 5 back 0.4", "A starts, A ends")]
    [InlineData("A 0.2 pause away back 5", "A starts")]
    [InlineData("A 0.2 away pause back 5", "A starts")]
    [InlineData("A 0.2 pause away resume 5", "A starts")]
    [InlineData("A 0.2 pause away resume 5 back 1", "A starts, A ends")]
    // An advertisement may come or go while nobody looks.
    [InlineData("A 0.2 away ad back 5", "A starts")]
    [InlineData("A 0.2 away ad back 5 over 1", "A starts, A ends")]
    [InlineData("A 0.2 pause ad over 5", "A starts")]
    [InlineData("A 0.2 pause B 5 resume 1", "A starts, B is ignored, B starts, B ends, A ends")]
    // A single line is taken away in silence, one of several is told to be over.
    [InlineData("A 0.2 hush 1", "A starts")]
    [InlineData("Any 0.2 hush 1", "Any starts, Any ends")]
    [InlineData("Tale 0.2 hush 1", "Tale starts, Tale ends")]
    [InlineData("Tale 0.2 Patient 0.1 unload 1", "Tale starts")]
    [InlineData("off Late 0.1", "Late starts, Late ends")]
    [InlineData("A 0.2 off 0.1", "A starts, A ends")]
    public void Lines_are_said_one_after_the_other(string story, string told)
    {
        Line<AddressableVoiceover>("A");
        Line<AddressableVoiceover>("B");
        Line<AddressableVoiceover>("High", "\"_priority\": \"High\"");
        Line<AddressableVoiceover>("Forced", "\"_isForced\": true, \"_priority\": \"VeryLow\"");
        Line<AddressableVoiceover>("Patient", "\"_isQueueable\": true, \"_priority\": \"VeryHigh\"");
        Line<AddressableVoiceover>("Polite", "\"_isQueueable\": true");
        Line<AddressableVoiceover>("Late", "\"_delayDuration\": 1");
        Line<AddressableVoiceover>("Slow", "\"_postPlaybackDelayDuration\": 1");
        Line<AddressableVoiceover>("Rare", "\"_disableDuration\": 3");
        Asset<RandomVoiceover>("Any", "").Voiceovers.Add(_lines["A"]);
        Asset<VoiceoverSequence>("Tale", "").Voiceovers.AddRange([_lines["A"], _lines["B"]]);
        Line<AddressableVoiceover>("Mute", hasSound: false);
        Line<AddressableVoiceover>("MuteHigh", "\"_priority\": \"High\"", hasSound: false);
        Do(story);
        Assert.Equal(told, string.Join(", ", _told));
    }

    [Fact]
    public void What_is_said_is_heard_once_and_to_its_end()
    {
        Line<Voiceover>("A");
        Line<AddressableVoiceover>("B");
        Do("A 0.4");
        Assert.Equal("A", _hall.Heard);
        Do("0.2 B 0.4");
        Assert.Equal("B", _hall.Heard);
        Do("away 1");
        Assert.Equal("", _hall.Heard);
        Do("back 0.05");
        Assert.Equal("B", _hall.Heard);
        Do("0.2 A 0.1 off 0.1");
        Assert.Equal("", _hall.Heard);
    }

    /// <param name="left">Of the music.</param>
    [Theory]
    [InlineData("Long 1.5", 0.25f)]
    [InlineData("Long 1 Long 0.5", 0.25f)]                  // a child who taps twice
    [InlineData("Long 1 Other 0.5", 0.25f)]
    [InlineData("Long 1 hush 1", 1)]
    [InlineData("Long 1 pause 1", 1)]
    [InlineData("Long 1 away 2 back 0.1", 0.25f)]
    [InlineData("Long 4", 1)]
    public void Music_makes_room_as_long_as_somebody_speaks(string story, float left)
    {
        var (first, second) = (_hall.Clip("music"), _hall.Clip("next"));
        Line<AddressableVoiceover>("Long", seconds: 3);
        Line<AddressableVoiceover>("Other");
        _hall.Audio.NarratorAudioSource!.Mute = true;        // only the music counts here
        Narrator.MusicVolume = 0.25f;
        _hall.Audio.PlayMusic(first, crossFade: false);
        Do(story);
        Assert.Equal(left, _hall.Level, 0.01f);
        _hall.Audio.PlayMusic(second, crossFade: false);
        _hall.Wait(0.1f);
        Assert.Equal(2 * left, _hall.Level, 0.01f);
    }

    [Fact]
    public void Whoever_asks_for_a_line_that_speaks_does_not_take_its_sound_away()
    {
        Line<AddressableVoiceover>("A", seconds: 1);
        var member = Line<AddressableVoiceover>("M", seconds: 1);
        Asset<RandomVoiceover>("Any", "").Voiceovers.Add(member);
        Do("A 0.2 A 0.3");
        Assert.Equal("A", _hall.Heard);
        Do("1 Any 0.2 Any 0.3");
        Assert.Equal("M", _hall.Heard);
        Do("1 Any 0.3");
        Assert.Equal("M", _hall.Heard);
    }

    [Fact]
    public void Two_sequences_may_share_a_line_and_the_one_that_speaks_keeps_its_sound()
    {
        var sound = Files.At("Audio/SFX/Tap");
        using var folder = new TestContent();
        Bundle.Write(Path.Combine(Directory.CreateDirectory(App.PackagedFolder).FullName, "voices.bundle"), sound);
        folder.Write("a/Catalogue.json", """{"Audio/VO/Hello": {"bundle": "voices.bundle", "asset": "Tap"}}""");
        var hello = Line<AddressableVoiceover>("Hello", hasSound: false);
        foreach (var name in (string[])["One", "Two"]) Asset<VoiceoverSequence>(name, "").Voiceovers.Add(hello);
        Do("One 0.04 Two 0.04");
        Assert.Equal("One starts, Two is ignored, Two starts, Two ends", string.Join(", ", _told));
        Assert.True(Narrator.IsPlaying);
    }

    [Fact]
    public void A_sequence_says_all_its_parts_and_ends_once()
    {
        var parts = new List<VoiceoverResource?> { Line<AddressableVoiceover>("1st"), Line<AddressableVoiceover>("2nd"), Line<AddressableVoiceover>("3rd") };
        parts.Insert(2, parts[0]);
        Asset<VoiceoverSequence>("Story", "\"_disableDuration\": 1").Voiceovers = parts;
        var heard = new List<string>();
        Say("Story");
        for (int i = 0; i < 23; i++)
        {
            _hall.Wait(0.1f);
            if (i == 7) Say("Story");                        // and it skips nothing
            if (heard.Count == 0 || heard[^1] != _hall.Heard) heard.Add(_hall.Heard);
        }
        Assert.Equal(["1st", "2nd", "1st", "3rd", ""], heard);
        Assert.Equal("Story starts, Story starts, Story is ignored, Story starts, Story ends, Story starts, Story starts, Story ends", string.Join(", ", _told));

        Do("0.5 Story 0.1");
        Assert.Equal("", _hall.Heard);                       // for a second after its last part
        Do("0.7 Story 0.7 stop 0.1");
        Assert.Equal("", _hall.Heard);
    }

    [Theory, InlineData("Exhaustive", false), InlineData("PreviousExcluded", true)]
    public void Random_lines_all_have_their_turn_and_never_two(string mode, bool beginsAnew)
    {
        var any = Asset<RandomVoiceover>("Any", $"\"_randomMode\": \"{mode}\"");
        foreach (var name in (string[])["A", "B", "C"]) any.Voiceovers.Add(Line<AddressableVoiceover>(name, hasSound: false));
        for (int round = 0; round < 20; round++)
        {
            any.Reset();
            var drawn = Enumerable.Range(0, 9).Select(_ => any.Next?.Name).ToArray();
            Assert.Equal(["A", "B", "C"], drawn[..3].Order());
            Assert.All(drawn[3..], name => Assert.Equal(beginsAnew, name is not null));
            Assert.All(drawn.Zip(drawn[1..]), pair => Assert.True(pair.First != pair.Second || !beginsAnew));
        }
    }

    [Theory, InlineData(5, 0), InlineData(0.1f, 5), InlineData(0, 5)]
    public void A_random_line_that_was_said_may_be_silent_for_a_while_alone(float together, float alone)
    {
        var any = Asset<RandomVoiceover>("Any", $"\"_disableMode\": \"Individual\", \"_disableDuration\": {together}");
        any.Voiceovers.Add(Line<AddressableVoiceover>("A", $"\"_disableDuration\": {alone}"));
        Do("Any 1 A 0.1");
        Assert.Equal("Any starts, Any ends, A is ignored, A starts, A ends", string.Join(", ", _told));
        _told.Clear();
        Do("Any 1");
        Assert.Equal("Any starts, Any ends", string.Join(", ", _told));
    }

    [Fact]
    public void Everybody_can_be_sent_away()
    {
        Line<AddressableVoiceover>("A");
        Line<AddressableVoiceover>("Patient", "\"_isQueueable\": true");
        Line<AddressableVoiceover>("Late", "\"_delayDuration\": 0.5");
        Do("A 0.1 Patient Late 0.1");
        Narrator.Stop();
        Do("2");
        Assert.Equal("A starts, queue empty", string.Join(", ", _told));

        _told.Clear();
        Do("A 0.1 Patient Late 0.1");
        Narrator.Stop(_lines["A"]);                          // those that waited for it go on
        Do("2");
        Assert.Equal("A starts, Patient starts, Late is ignored, Late starts, Late ends, Patient ends, queue empty", string.Join(", ", _told));
    }

    [Fact]
    public void What_is_taken_back_may_be_said_again_at_once()
    {
        Line<AddressableVoiceover>("Rare", "\"_disableDuration\": 5");
        Do("Rare 0.1");
        Narrator.CancelAndForget(_lines["Rare"]);
        Do("Rare 1 Rare 0.1");
        Assert.Equal("Rare starts, Rare starts, Rare ends, Rare is ignored, Rare starts, Rare ends", string.Join(", ", _told));
    }

    [Fact]
    public void A_sequence_that_is_taken_back_in_the_middle_begins_anew()
    {
        Asset<VoiceoverSequence>("Tale", "").Voiceovers.AddRange([Line<AddressableVoiceover>("A"), Line<AddressableVoiceover>("B")]);
        Do("Tale 0.7");
        Narrator.CancelAndForget(_lines["Tale"]);
        _told.Clear();
        Do("Tale 0.7");
        Assert.Equal("Tale starts, Tale starts", string.Join(", ", _told));           // with each of its lines
    }

    [Fact]
    public void One_can_listen_to_a_line_that_another_has_asked_for()
    {
        Line<AddressableVoiceover>("A");
        Do("A 0.1");
        Narrator.AddCallback("A", onEnd: line => _told.Add($"heard {line!.Name} end"));
        Narrator.AddCallback("B", onEnd: line => _told.Add(line is null ? "there was none" : line.Name));
        Do("1");
        Assert.Equal("A starts, there was none, A ends, heard A end", string.Join(", ", _told));
    }

    [Fact]
    public void Who_fails_when_a_line_begins_or_ends_keeps_nobody_else_from_hearing_of_it()
    {
        _hall.Play.ExpectErrors();
        var line = Line<AddressableVoiceover>("A");
        VoiceoverManager.VoiceoverStarted += Fail;
        Narrator.Play(line, static _ => throw new InvalidOperationException("start"), static _ => throw new InvalidOperationException("end"));
        Do("A 0.8 A 0.1");
        VoiceoverManager.VoiceoverStarted -= Fail;
        Assert.Equal("A starts, A ends, A starts", string.Join(", ", _told));
        Assert.Equal(4, _hall.Play.LogErrors.Count);

        static void Fail(ManagedVoiceover voiceover) => throw new InvalidOperationException("anybody");
    }

    [Fact]
    public void Who_is_told_of_a_line_knows_it_again()
    {
        VoiceoverResource asked = Line<AddressableVoiceover>("A"), other = Line<AddressableVoiceover>("B");
        VoiceoverResource? told = null;
        Narrator.Play(asked, line => told = line);
        _hall.Wait(0.1f);
        Assert.True(told == asked && told != other && told != null);
        Objects.DestroyNow(asked);
        Assert.True(asked == null && told != asked);
    }

    /// <summary>Speaks Mexican Spanish, then any Spanish, then English.</summary>
    private sealed class Speaker : ILocalizationService
    {
        public event Action<Locale>? LocaleUpdated;
        public Locale? Locale { get; set; } = Locale.Parse("es-MX");
        public Locale? DefaultLocale => null;
        public Locale? PreferredLocale { set => LocaleUpdated?.Invoke(value!); }
        public IReadOnlyList<Locale?>? SupportedLocales => null;
        public Locale? SystemLocale => null;
        public string? FormatCurrency(Locale locale, decimal value) => null;
        public IReadOnlyList<Locale> GetFallbacks(Locale locale) => locale.ID == "es-MX" ? [locale, Locale.Parse("es")!, Locale.Parse("en")!] : [locale];
        public LocalizedFont? GetFont(Locale locale, Font? font) => null;
        public string? GetText(string key, string? defaultValue) => defaultValue;
    }

    [Theory, InlineData(false), InlineData(true)]
    public void A_line_is_said_in_the_player_s_language_or_the_nearest_one(bool comesWithTheProgram)
    {
        var speaker = new Speaker();
        CoreServices.Set<ILocalizationService>(speaker);
        foreach (var language in (string[])["es/", "en/", "fr/", ""])
        {
            var clip = _hall.Clip(language + "Hello");
            Resources.Build($"Audio/VO/{language}Hello", () => clip);
        }
        VoiceoverResource hello = comesWithTheProgram ? Asset<Voiceover>("Hello", "") : Asset<AddressableVoiceover>("Hello", "");
        Assert.Equal("es/Hello", hello.AudioClip!.Name);
        speaker.Locale = Locale.Parse("fr");
        Assert.Equal("fr/Hello", hello.AudioClip!.Name);
        speaker.Locale = Locale.Parse("ja");
        Assert.Equal("Hello", hello.AudioClip!.Name);

        (_hall.Audio.UseAddressableVO, _hall.Audio.UseLocalizedVO) = (!comesWithTheProgram, true);
        _hall.Audio.PlayVOSFX("Hello");
        _hall.Wait(0.1f);
        Assert.Equal("Hello", _hall.Heard);
        _hall.Audio.StopVOSFX();

        Narrator.Play(hello, localeOverride: "en");
        _hall.Wait(0.1f);
        Assert.Equal("en/Hello", _hall.Heard);
    }

    [Fact]
    public void Two_may_say_the_same_and_the_first_to_end_leaves_the_other_its_sound()
    {
        Line<AddressableVoiceover>("A");
        _hall.Audio.UseAddressableVO = true;
        _hall.Audio.PlayVOSFX("A");
        Do("0.3 A 0.1");
        Assert.Equal(2, _hall.Level, 0.01f);
        Do("0.2");
        Assert.Equal("A", _hall.Heard);
        Do("0.3");
        Assert.Equal("", _hall.Heard);
        Assert.Throws<InvalidOperationException>(() => SyncAddressables.LoadAsset<AudioClip>("Audio/VO/Nobody"));
        _hall.Audio.PlayVOSFX("Nobody");
    }

    /// <param name="hasApp">The app has another sound at the same path.</param>
    [Theory]
    [InlineData("AddressableVoiceover", false), InlineData("AddressableVoiceover", true), InlineData("Voiceover", false), InlineData("Voiceover", true)]
    public void A_line_that_comes_in_a_bundle_brings_its_sound(string type, bool hasApp)
    {
        CoreServices.Set<ILocalizationService>(new Speaker());
        using var folder = new TestContent();
        folder.Write("a/Voices/Tale.asset.json", $$"""{"type": "{{type}}"}""");
        folder.Write("a/Audio/VO/en/Tale.ogg", "");
        File.Copy(_sound, Path.Combine(folder.Path, "a/Audio/VO/en/Tale.ogg"), overwrite: true);
        var file = Path.Combine(folder.Path, "tale.bundle");
        Bundle.Write(file, Files.All);
        Directory.Delete(Path.Combine(folder.Path, "a"), true);
        Files.Root = folder.Path;
        var own = _hall.Clip("own");
        if (hasApp) Resources.Build("Audio/VO/en/Tale", () => own);

        for (int visit = 0; visit < 2; visit++)
        {
            var bundle = Bundle.Load(file)!;
            Narrator.Play(bundle.Load<VoiceoverResource>("Tale"));
            _hall.Wait(0.05f);
            var said = _hall.Audio.NarratorAudioSource!.Clip;
            Assert.True(Narrator.IsPlaying && said != own && said != null);
            bundle.Unload(objects: true);                    // in the middle of it
            Assert.True(said == null);
            _hall.Wait(1);
        }
    }

    [Fact]
    public void The_lines_of_a_language_may_come_in_a_bundle()
    {
        using var folder = new TestContent();
        folder.Write("a/Initialization/FrameworkSettings.asset.json", """{"type": "FrameworkSettings", "_settings": ["Voices"]}""");
        folder.Write("a/Voices.asset.json", """{"type": "VoiceoversSettings"}""");
        var speaker = new Speaker();
        CoreServices.Set<ILocalizationService>(speaker);
        var bundles = Directory.CreateDirectory(Path.Combine(App.PersistentFolder, "Bundles", "Android")).FullName;
        folder.Write("a/Hello.asset.json", """{"type": "AssetBundleVoiceover"}""");
        foreach (var language in (string[])["es", "fr"])
        {
            File.Copy(_sound, Path.Combine(folder.Path, "a", "Hello.ogg"), overwrite: true);
            Files.Root = folder.Path;
            Bundle.Write(Path.Combine(bundles, $"voiceovers.{language}.bundle"), Files.At("Hello").Where(file => file.Kind == ".ogg"));
        }
        var hello = Resources.Load<AssetBundleVoiceover>("Hello")!;
        var spanish = hello.AudioClip;
        Assert.NotNull(spanish);
        Assert.Same(spanish, hello.AudioClip);
        speaker.Locale = Locale.Parse("fr");
        Assert.NotSame(spanish, hello.AudioClip);
        Assert.True(spanish == null);                        // gone with its bundle
        speaker.Locale = Locale.Parse("ja");
        Assert.Null(hello.AudioClip);
    }
}
