using Kestry.Advertisements;
using Kestry.Assets;
using Kestry.Core;
using Kestry.Localization;
using Kestry.Voiceovers;

namespace Kestry.Tests.Media;

public sealed class VoiceoverTests : IDisposable
{
    private readonly AudioManagerFixture _fixture = new();
    private readonly Dictionary<string, VoiceoverResource> _voiceovers = [];
    private readonly List<string> _events = [];
    private readonly AdHandler _ad;
    private readonly string _sound = Files.At("Audio/SFX/Tap")[0].FullName;

    public VoiceoverTests()
    {
        SyncAddressables.Init();
        _fixture.Wait(0.1f);
        _ad = Objects.New("Ad").Add<AdHandler>();
        Narrator.OnQueueEmpty += () => _events.Add("queue empty");
    }

    private static VoiceoverManager Narrator => VoiceoverManager.Instance;

    public void Dispose() => _fixture.Dispose();

    /// <summary>Creates a voiceover with its own clip, which lasts half a second.</summary>
    private T Create<T>(string name, string settings = "", float seconds = 0.5f, bool hasSound = true)
        where T : VoiceoverResource
    {
        if (hasSound)
        {
            var clip = _fixture.Clip(name, seconds);
            Resources.Build("Audio/VO/" + name, () => clip);
        }
        return CreateAsset<T>(name, settings);
    }

    private T CreateAsset<T>(string name, string settings) where T : VoiceoverResource
    {
        using var folder = new TestContent();
        folder.Write($"a/{name}.asset.json", $$"""{"type": "{{typeof(T).Name}}" {{(settings.Length > 0 ? ", " + settings : "")}}}""");
        var made = Resources.Load<T>(name)!;
        _voiceovers[name] = made;
        return made;
    }

    private void Request(string name) => Narrator.Play(
        _voiceovers[name],
        _ => _events.Add($"{name} starts"),
        _ => _events.Add($"{name} ends"),
        null,
        null,
        _ => _events.Add($"{name} is interrupted"),
        _ => _events.Add($"{name} is ignored"));

    private void Do(string steps)
    {
        foreach (var word in steps.Split(' '))
            if (float.TryParse(word, out float seconds)) _fixture.Wait(seconds);
            else if (word == "stopCurrent") Narrator.StopCurrent();
            else if (word == "stopAll") Narrator.Stop();
            else if (word == "unload") Narrator.UnloadAllVoiceovers();
            else if (word == "unfocus") App.SetWindowState(isVisible: true, isFocused: false);
            else if (word == "focus") App.SetWindowState(isVisible: true, isFocused: true);
            else if (word == "pause") Narrator.Pause();
            else if (word == "resume") Narrator.Resume();
            else if (word == "suspend") Narrator.Suspend();
            else if (word == "continue") Narrator.Continue();
            else if (word == "ad") _ad.PauseAudio();
            else if (word == "endAd") _ad.UnPauseAudio();
            else if (word == "off") Narrator.IsEnabled = false;
            else Request(word);
    }

    [Theory]
    [InlineData("A 1", "A starts, A ends")]
    // Two requests in the same frame play the voiceover once, and both are notified. A request for a voiceover that is
    // already playing is ignored.
    [InlineData("A A 1", "A starts, A starts, A ends, A ends")]
    [InlineData("A 0.2 A 1", "A starts, A is ignored, A starts, A ends, A ends")]
    [InlineData("A 0.2 B 1", "A starts, B is ignored, B starts, B ends, A ends")]
    [InlineData("A 0.2 High 1", "A starts, A is interrupted, A ends, High starts, High ends")]
    [InlineData("High 0.2 A 1", "High starts, A is ignored, A starts, A ends, High ends")]
    [InlineData("High 0.2 Forced 1", "High starts, High is interrupted, High ends, Forced starts, Forced ends")]
    [InlineData("A 0.2 Patient Polite 2", "A starts, A ends, Patient starts, Patient ends, Polite starts, Polite ends, queue empty")]
    // A dialog can speak while the others are suspended.
    [InlineData("A 0.2 Patient 0.1 suspend 2 B 0.1 continue 2", "A starts, B starts, A ends, Patient starts, Patient ends, queue empty")]
    [InlineData("A 0.2 suspend 2 B 0.1 continue 0.2", "A starts, B starts")]
    [InlineData("A 0.2 suspend 2 B 0.1 stopAll continue 2", "A starts, B starts")]
    // The queue does not interrupt a voiceover that has interrupted another one.
    [InlineData("A 0.1 Patient 0.1 High 2", "A starts, A is interrupted, A ends, High starts, High ends, Patient starts, Patient ends, queue empty")]
    // The end of an ignored voiceover is not the end of the queue.
    [InlineData("A 0.1 Patient 0.6 B 1", "A starts, A ends, Patient starts, B is ignored, B starts, B ends, Patient ends, queue empty")]
    [InlineData("Late 0.9", "")]
    [InlineData("Late 1.1", "Late starts")]
    [InlineData("Slow 0.6 A 0.8", "Slow starts, Slow ends")]
    [InlineData("Slow 0.6 A 1.1", "Slow starts, Slow ends, A starts")]
    [InlineData("Rare 1 Rare 1 Rare 2 Rare 0.1", "Rare starts, Rare ends, Rare is ignored, Rare starts, Rare ends, Rare is ignored, Rare starts, Rare ends, Rare starts")]
    [InlineData("Mute 0.1", "Mute is ignored, Mute starts, Mute ends")]
    [InlineData("A 0.2 Mute 1", "A starts, Mute is ignored, Mute starts, Mute ends, A ends")]
    [InlineData("A 0.2 MuteHigh 1", "A starts, MuteHigh is ignored, MuteHigh starts, MuteHigh ends, A ends")]
    [InlineData("A 0.2 stopCurrent 1", "A starts, A ends")]
    [InlineData("A 0.2 unfocus 5 focus 0.2", "A starts")]
    [InlineData("A 0.2 unfocus 5 focus 0.4", "A starts, A ends")]
    [InlineData("A 0.2 pause unfocus focus 5", "A starts")]
    [InlineData("A 0.2 unfocus pause focus 5", "A starts")]
    [InlineData("A 0.2 pause unfocus resume 5", "A starts")]
    [InlineData("A 0.2 pause unfocus resume 5 focus 1", "A starts, A ends")]
    // An ad can start or end while the window has no focus.
    [InlineData("A 0.2 unfocus ad focus 5", "A starts")]
    [InlineData("A 0.2 unfocus ad focus 5 endAd 1", "A starts, A ends")]
    [InlineData("A 0.2 pause ad endAd 5", "A starts")]
    [InlineData("A 0.2 pause B 5 resume 1", "A starts, B is ignored, B starts, B ends, A ends")]
    // A single voiceover is stopped without an event, but a random one or a sequence reports its end.
    [InlineData("A 0.2 stopAll 1", "A starts")]
    [InlineData("Any 0.2 stopAll 1", "Any starts, Any ends")]
    [InlineData("Tale 0.2 stopAll 1", "Tale starts, Tale ends")]
    [InlineData("Tale 0.2 Patient 0.1 unload 1", "Tale starts")]
    [InlineData("off Late 0.1", "Late starts, Late ends")]
    [InlineData("A 0.2 off 0.1", "A starts, A ends")]
    public void Requested_voiceovers_are_played_queued_or_ignored_according_to_their_settings(
        string steps, string expected)
    {
        Create<AddressableVoiceover>("A");
        Create<AddressableVoiceover>("B");
        Create<AddressableVoiceover>("High", "\"_priority\": \"High\"");
        Create<AddressableVoiceover>("Forced", "\"_isForced\": true, \"_priority\": \"VeryLow\"");
        Create<AddressableVoiceover>("Patient", "\"_isQueueable\": true, \"_priority\": \"VeryHigh\"");
        Create<AddressableVoiceover>("Polite", "\"_isQueueable\": true");
        Create<AddressableVoiceover>("Late", "\"_delayDuration\": 1");
        Create<AddressableVoiceover>("Slow", "\"_postPlaybackDelayDuration\": 1");
        Create<AddressableVoiceover>("Rare", "\"_disableDuration\": 3");
        CreateAsset<RandomVoiceover>("Any", "").Voiceovers.Add(_voiceovers["A"]);
        CreateAsset<VoiceoverSequence>("Tale", "").Voiceovers.AddRange([_voiceovers["A"], _voiceovers["B"]]);
        Create<AddressableVoiceover>("Mute", hasSound: false);
        Create<AddressableVoiceover>("MuteHigh", "\"_priority\": \"High\"", hasSound: false);
        Do(steps);
        Assert.Equal(expected, string.Join(", ", _events));
    }

    [Fact]
    public void Each_voiceover_is_audible_until_its_end()
    {
        Create<Voiceover>("A");
        Create<AddressableVoiceover>("B");
        Do("A 0.4");
        Assert.Equal("A", _fixture.AudibleClips);
        Do("0.2 B 0.4");
        Assert.Equal("B", _fixture.AudibleClips);
        Do("unfocus 1");
        Assert.Equal("", _fixture.AudibleClips);
        Do("focus 0.05");
        Assert.Equal("B", _fixture.AudibleClips);
        Do("0.2 A 0.1 off 0.1");
        Assert.Equal("", _fixture.AudibleClips);
    }

    [Theory]
    [InlineData("Long 0.5", 0.25f)]
    [InlineData("Long 3.5", 1)]
    [InlineData("Long 1 Long 0.5", 0.25f)]                  // a player who taps twice
    [InlineData("Long 1 Other 0.5", 0.25f)]
    [InlineData("Long 1 stopAll 1", 1)]
    [InlineData("Long 1 pause 1", 1)]
    [InlineData("Long 1 unfocus 2 focus 0.1", 0.25f)]
    public void Music_is_lowered_while_a_voiceover_is_playing(string steps, float musicVolume)
    {
        var (first, second) = (_fixture.Clip("music"), _fixture.Clip("next"));
        Create<AddressableVoiceover>("Long", seconds: 3);
        Create<AddressableVoiceover>("Other");
        _fixture.Audio.NarratorAudioSource!.Mute = true;     // mutes the voiceovers, so that only the music is measured
        Narrator.MusicVolume = 0.25f;
        _fixture.Audio.PlayMusic(first, crossFade: false);
        Do(steps);
        Assert.Equal(musicVolume, _fixture.Level, 0.01f);
        _fixture.Audio.PlayMusic(second, crossFade: false);
        _fixture.Wait(0.1f);
        Assert.Equal(2 * musicVolume, _fixture.Level, 0.01f);
    }

    [Fact]
    public void Effects_are_lowered_while_a_voiceover_is_playing()
    {
        Create<AddressableVoiceover>("Long", seconds: 3);
        _fixture.Audio.NarratorAudioSource!.Mute = true;     // mutes the voiceover, so that only the effect is measured
        Narrator.EffectsVolume = 0.25f;
        _fixture.Audio.PlaySFX(_fixture.Clip("effect"));
        Do("0.5");
        float before = _fixture.Level;
        Do("Long 1");
        Assert.Equal(before / 4, _fixture.Level, 0.01f);
        Do("3");
        Assert.Equal(before, _fixture.Level, 0.01f);
    }

    [Fact]
    public void Repeated_request_does_not_unload_the_clip_that_is_playing()
    {
        Create<AddressableVoiceover>("A", seconds: 1);
        var member = Create<AddressableVoiceover>("M", seconds: 1);
        CreateAsset<RandomVoiceover>("Any", "").Voiceovers.Add(member);
        Do("A 0.2 A 0.3");
        Assert.Equal("A", _fixture.AudibleClips);
        Do("1 Any 0.2 Any 0.3");
        Assert.Equal("M", _fixture.AudibleClips);
        Do("1 Any 0.3");
        Assert.Equal("M", _fixture.AudibleClips);
    }

    [Fact]
    public void Ignored_sequence_does_not_unload_a_clip_that_another_sequence_is_playing()
    {
        var sound = Files.At("Audio/SFX/Tap");
        using var folder = new TestContent();
        Bundle.Write(Path.Combine(Directory.CreateDirectory(App.PackagedFolder).FullName, "voices.bundle"), sound);
        folder.Write("a/Catalogue.json", """{"Audio/VO/Hello": {"bundle": "voices.bundle", "asset": "Tap"}}""");
        var hello = Create<AddressableVoiceover>("Hello", hasSound: false);
        foreach (var name in (string[])["One", "Two"]) CreateAsset<VoiceoverSequence>(name, "").Voiceovers.Add(hello);
        Do("One 0.04 Two 0.04");
        Assert.Equal("One starts, Two is ignored, Two starts, Two ends", string.Join(", ", _events));
        Assert.True(Narrator.IsPlaying);
    }

    [Fact]
    public void Sequence_plays_all_its_voiceovers_and_ends_once()
    {
        var voiceovers = new List<VoiceoverResource?>
        {
            Create<AddressableVoiceover>("1st"),
            Create<AddressableVoiceover>("2nd"),
            Create<AddressableVoiceover>("3rd")
        };
        voiceovers.Insert(2, voiceovers[0]);
        CreateAsset<VoiceoverSequence>("Story", "\"_disableDuration\": 1").Voiceovers = voiceovers;
        var audible = new List<string>();
        Request("Story");
        for (int i = 0; i < 23; i++)
        {
            _fixture.Wait(0.1f);
            if (i == 7) Request("Story");                    // is ignored, and skips no voiceover of the sequence
            if (audible.Count == 0 || audible[^1] != _fixture.AudibleClips) audible.Add(_fixture.AudibleClips);
        }
        Assert.Equal(["1st", "2nd", "1st", "3rd", ""], audible);
        Assert.Equal("Story starts, Story starts, Story is ignored, Story starts, Story ends, Story starts, Story starts, Story ends", string.Join(", ", _events));

        Do("0.5 Story 0.1");
        // The cooldown lasts for a second after the last voiceover.
        Assert.Equal("", _fixture.AudibleClips);
        Do("0.7 Story 0.7 stopCurrent 0.1");
        Assert.Equal("", _fixture.AudibleClips);
    }

    [Theory, InlineData("Exhaustive", false), InlineData("PreviousExcluded", true)]
    public void Random_voiceovers_are_all_played_before_one_is_repeated(string mode, bool restarts)
    {
        var any = CreateAsset<RandomVoiceover>("Any", $"\"_randomMode\": \"{mode}\"");
        foreach (var name in (string[])["A", "B", "C"]) any.Voiceovers.Add(Create<AddressableVoiceover>(name, hasSound: false));
        for (int round = 0; round < 20; round++)
        {
            any.Reset();
            var drawn = Enumerable.Range(0, 9).Select(_ => any.Next?.Name).ToArray();
            Assert.Equal(["A", "B", "C"], drawn[..3].Order());
            Assert.All(drawn[3..], name => Assert.Equal(restarts, name is not null));
            Assert.All(drawn.Zip(drawn[1..]), pair => Assert.True(pair.First != pair.Second || !restarts));
        }
    }

    [Theory, InlineData(5, 0), InlineData(0.1f, 5), InlineData(0, 5)]
    public void RandomVoiceover_cooldown_can_block_only_the_voiceover_that_was_chosen(
        float collectionCooldown, float memberCooldown)
    {
        var any = CreateAsset<RandomVoiceover>("Any", $"\"_disableMode\": \"Individual\", \"_disableDuration\": {collectionCooldown}");
        any.Voiceovers.Add(Create<AddressableVoiceover>("A", $"\"_disableDuration\": {memberCooldown}"));
        Do("Any 1 A 0.1");
        Assert.Equal("Any starts, Any ends, A is ignored, A starts, A ends", string.Join(", ", _events));
        _events.Clear();
        Do("Any 1");
        Assert.Equal("Any starts, Any ends", string.Join(", ", _events));
    }

    [Fact]
    public void Stop_cancels_all_voiceovers_or_a_single_one()
    {
        Create<AddressableVoiceover>("A");
        Create<AddressableVoiceover>("Patient", "\"_isQueueable\": true");
        Create<AddressableVoiceover>("Late", "\"_delayDuration\": 0.5");
        Do("A 0.1 Patient Late 0.1");
        Narrator.Stop();
        Do("2");
        Assert.Equal("A starts, queue empty", string.Join(", ", _events));

        _events.Clear();
        Do("A 0.1 Patient Late 0.1");
        Narrator.Stop(_voiceovers["A"]);                     // stops only this voiceover, so the queue continues
        Do("2");
        Assert.Equal("A starts, Patient starts, Late is ignored, Late starts, Late ends, Patient ends, queue empty", string.Join(", ", _events));
    }

    [Fact]
    public void Cancelled_voiceover_can_be_repeated_immediately()
    {
        Create<AddressableVoiceover>("Rare", "\"_disableDuration\": 5");
        Do("Rare 0.1");
        Narrator.CancelAndForget(_voiceovers["Rare"]);
        Do("Rare 1 Rare 0.1");
        Assert.Equal("Rare starts, Rare starts, Rare ends, Rare is ignored, Rare starts, Rare ends", string.Join(", ", _events));
    }

    [Fact]
    public void Cancelled_sequence_starts_again_from_its_beginning()
    {
        var tale = CreateAsset<VoiceoverSequence>("Tale", "");
        tale.Voiceovers.AddRange([Create<AddressableVoiceover>("A"), Create<AddressableVoiceover>("B")]);
        Do("Tale 0.7");
        Narrator.CancelAndForget(_voiceovers["Tale"]);
        _events.Clear();
        Do("Tale 0.7");
        Assert.Equal("Tale starts, Tale starts", string.Join(", ", _events));         // the event is raised for each voiceover of the sequence
    }

    [Fact]
    public void Callbacks_can_be_added_to_a_voiceover_that_was_requested_elsewhere()
    {
        Create<AddressableVoiceover>("A");
        Do("A 0.1");
        Narrator.AddCallback("A", onEnd: line => _events.Add($"{line!.Name} calls back"));
        Narrator.AddCallback("B", onEnd: line => _events.Add(line is null ? "B not found" : line.Name));
        Do("1");
        Assert.Equal("A starts, B not found, A ends, A calls back", string.Join(", ", _events));
    }

    [Fact]
    public void Exceptions_in_callbacks_do_not_prevent_other_callbacks()
    {
        _fixture.Play.ExpectErrors();
        var line = Create<AddressableVoiceover>("A");
        VoiceoverManager.VoiceoverStarted += Fail;
        Narrator.Play(
            line,
            static _ => throw new InvalidOperationException("start"),
            static _ => throw new InvalidOperationException("end"));
        Do("A 0.8 A 0.1");
        VoiceoverManager.VoiceoverStarted -= Fail;
        Assert.Equal("A starts, A ends, A starts", string.Join(", ", _events));
        Assert.Equal(4, _fixture.Play.LogErrors.Count);

        static void Fail(ManagedVoiceover voiceover) => throw new InvalidOperationException("anybody");
    }

    [Fact]
    public void Callbacks_receive_a_copy_that_equals_the_requested_voiceover()
    {
        VoiceoverResource requested = Create<AddressableVoiceover>("A"), other = Create<AddressableVoiceover>("B");
        VoiceoverResource? received = null;
        Narrator.Play(requested, line => received = line);
        _fixture.Wait(0.1f);
        Assert.True(received == requested && received != other && received != null);
        Objects.DestroyNow(requested);
        Assert.True(requested == null && received != requested);
    }

    /// <summary>The language is Mexican Spanish, with Spanish and English as fallbacks.</summary>
    private sealed class FakeLocalization : ILocalizationService
    {
        public event Action<Locale>? LocaleUpdated;
        public Locale? Locale { get; set; } = Locale.Parse("es-MX");
        public Locale? DefaultLocale => null;
        public Locale? PreferredLocale { set => LocaleUpdated?.Invoke(value!); }
        public IReadOnlyList<Locale?>? SupportedLocales => null;
        public Locale? SystemLocale => null;
        public string? FormatCurrency(Locale locale, decimal value) => null;

        public IReadOnlyList<Locale> GetFallbacks(Locale locale) => locale.ID switch
        {
            "es-MX" => [locale, Locale.Parse("es")!, Locale.Parse("en")!],
            "de" => throw new FormatException("on purpose"),
            _ => [locale]
        };

        public LocalizedFont? GetFont(Locale locale, Font? font) => null;
        public string? GetText(string key, string? defaultValue) => defaultValue;
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Voiceover_uses_the_clip_for_the_players_language_or_a_fallback(bool isPackaged)
    {
        var localization = new FakeLocalization();
        CoreServices.Set<ILocalizationService>(localization);
        foreach (var language in (string[])["es/", "en/", "fr/", ""])
        {
            var clip = _fixture.Clip(language + "Hello");
            Resources.Build($"Audio/VO/{language}Hello", () => clip);
        }
        VoiceoverResource hello = isPackaged ? CreateAsset<Voiceover>("Hello", "") : CreateAsset<AddressableVoiceover>("Hello", "");
        foreach (var (locale, localeOverride, clip) in ((string, string, string)[])
            [("en", "", "en/Hello"), ("es-MX", "", "es/Hello"), ("es", "fr", "fr/Hello"), ("fr", "", "fr/Hello"), ("ja", "", "Hello")])
        {
            (localization.Locale, hello.LocaleOverride) = (Locale.Parse(locale), localeOverride);
            Assert.Equal(clip, hello.AudioClip!.Name);
        }

        (_fixture.Audio.UseAddressableVO, _fixture.Audio.UseLocalizedVO) = (!isPackaged, true);
        _fixture.Audio.PlayVOSFX("Hello");
        _fixture.Wait(0.1f);
        Assert.Equal("Hello", _fixture.AudibleClips);
        _fixture.Audio.StopVOSFX();

        Narrator.Play(hello, localeOverride: "en");
        _fixture.Wait(0.1f);
        Assert.Equal("en/Hello", _fixture.AudibleClips);
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Exception_while_loading_a_clip_does_not_prevent_the_callbacks(bool isPackaged)
    {
        _fixture.Play.ExpectErrors();
        CoreServices.Set<ILocalizationService>(new FakeLocalization { Locale = Locale.Parse("de") });
        if (isPackaged) Create<Voiceover>("A");
        else Create<AddressableVoiceover>("A");
        Do("A 0.1");
        Assert.Equal("A is ignored, A starts, A ends", string.Join(", ", _events));
        Assert.Contains("on purpose", Assert.Single(_fixture.Play.LogErrors));
    }

    [Fact]
    public void Missing_clip_is_logged_once_with_the_reason()
    {
        _fixture.Play.ExpectErrors();
        CoreServices.Set<ILocalizationService>(new FakeLocalization { Locale = null });
        Create<AddressableVoiceover>("Mute", "\"_disableDuration\": 0.1", hasSound: false);
        Do("Mute 1 Mute 0.1");
        const string warning = "Voiceover Mute not found. Exception: the content has no AudioClip \"Audio/VO/Mute\"";
        Assert.Single(_fixture.Play.LogLines, line => line.StartsWith(warning));
        Assert.Contains("Current Locale is null", Assert.Single(_fixture.Play.LogErrors));
    }

    [Fact]
    public void Voiceover_in_a_wrong_format_is_logged_and_replaced_by_a_fallback()
    {
        CoreServices.Set<ILocalizationService>(new FakeLocalization());
        using var folder = new TestContent();
        folder.Write("a/Voices/Tale.asset.json", """{"type": "AddressableVoiceover"}""");
        folder.Write("a/Audio/VO/es/Tale.wav", "");
        folder.Write("a/Audio/VO/en/Tale.ogg", "");
        File.Copy(_sound, Path.Combine(folder.Path, "a/Audio/VO/en/Tale.ogg"), overwrite: true);
        Assert.NotNull(Resources.Load<AddressableVoiceover>("Voices/Tale")!.AudioClip);
        Assert.Contains("a/Audio/VO/es/Tale.wav is not played, because voiceovers have to be .ogg files", _fixture.Play.LogLines);
    }

    [Fact]
    public void Clip_that_is_played_twice_stays_loaded_until_both_have_ended()
    {
        Create<AddressableVoiceover>("A");
        _fixture.Audio.UseAddressableVO = true;
        _fixture.Audio.PlayVOSFX("A");
        Do("0.3 A 0.1");
        Assert.Equal(2, _fixture.Level, 0.01f);
        Do("0.2");
        Assert.Equal("A", _fixture.AudibleClips);
        Do("0.3");
        Assert.Equal("", _fixture.AudibleClips);
        Assert.Throws<InvalidOperationException>(() => SyncAddressables.LoadAsset<AudioClip>("Audio/VO/Nobody"));
        _fixture.Audio.PlayVOSFX("Nobody");
    }

    /// <param name="hasApp">The app has another clip with the same path.</param>
    [Theory]
    [InlineData("AddressableVoiceover", false), InlineData("AddressableVoiceover", true), InlineData("Voiceover", false), InlineData("Voiceover", true)]
    public void Voiceover_from_a_bundle_uses_the_clip_in_the_bundle(string type, bool hasApp)
    {
        CoreServices.Set<ILocalizationService>(new FakeLocalization());
        using var folder = new TestContent();
        folder.Write("a/Voices/Tale.asset.json", $$"""{"type": "{{type}}"}""");
        folder.Write("a/Audio/VO/en/Tale.ogg", "");
        File.Copy(_sound, Path.Combine(folder.Path, "a/Audio/VO/en/Tale.ogg"), overwrite: true);
        var file = Path.Combine(folder.Path, "tale.bundle");
        Bundle.Write(file, Files.All);
        Directory.Delete(Path.Combine(folder.Path, "a"), true);
        Files.Root = folder.Path;
        var own = _fixture.Clip("own");
        if (hasApp) Resources.Build("Audio/VO/en/Tale", () => own);

        for (int visit = 0; visit < 2; visit++)
        {
            var bundle = Bundle.Load(file)!;
            Narrator.Play(bundle.Load<VoiceoverResource>("Tale"));
            _fixture.Wait(0.05f);
            var clip = _fixture.Audio.NarratorAudioSource!.Clip;
            Assert.True(Narrator.IsPlaying && clip != own && clip != null);
            bundle.Unload(objects: true);                    // while the clip is playing
            Assert.True(clip == null);
            _fixture.Wait(1);
        }
    }

    [Fact]
    public void AssetBundleVoiceover_loads_its_clip_from_the_bundle_of_the_language()
    {
        using var folder = new TestContent();
        folder.Write("a/Initialization/FrameworkSettings.asset.json", """{"type": "FrameworkSettings", "_settings": ["Voices"]}""");
        folder.Write("a/Voices.asset.json", """{"type": "VoiceoversSettings"}""");
        var localization = new FakeLocalization();
        CoreServices.Set<ILocalizationService>(localization);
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
        localization.Locale = Locale.Parse("fr");
        Assert.NotSame(spanish, hello.AudioClip);
        Assert.True(spanish == null);                        // unloaded with its bundle
        localization.Locale = Locale.Parse("ja");
        Assert.Null(hello.AudioClip);
    }
}
