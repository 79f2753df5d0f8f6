using Kestry.Audio;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Cutscenes;

namespace Kestry.Vellox.Tests;

/// <summary>Short scenes of a few steps, written as content is.</summary>
public sealed class SceneTests : IDisposable
{
    private readonly Play _play = new();
    private readonly TestContent _content = new();
    private readonly List<string> _told = [];

    public void Dispose()
    {
        _play.Dispose();
        _content.Dispose();
    }

    /// <param name="steps">The fields of each step; they follow each other as they are listed.</param>
    private NarrativeSequence Write(params string[] steps)
    {
        for (int i = steps.Length - 1; i >= 0; i--)
            _content.Write($"room/Scene/Step{i}.asset.json", $$"""{"type": "Step", {{(i < steps.Length - 1 ? $"\"_nextStep\": \"Scene/Step{i + 1}\", " : "")}} {{steps[i]}}}""");
        _content.Write("room/Scene/All.asset.json", $$"""{"type": "NarrativeSequence", "_lockControl": true, "_steps": [{{string.Join(", ", steps.Select((_, i) => $"\"Scene/Step{i}\""))}}]}""");
        return Resources.Load<NarrativeSequence>("Scene/All")!;
    }

    private SequenceHandler NewHandler(NarrativeSequence scene, string name = "over")
    {
        var handler = Objects.New("Handler").Add<SequenceHandler>();
        handler.Sequence = scene;
        handler.SequenceCompleted += () => _told.Add(name);
        return handler;
    }

    /// <summary>Frames of a tenth of a second: when each step begins, and the end.</summary>
    private string Watch(SequenceHandler handler, float seconds)
    {
        _told.Clear();
        double begin = Clock.Time;
        void Note(States.IState step) => _told.Add($"{(step.Name.Length == 0 ? "end" : step.Name)} {Clock.Time - begin:0.0}");
        handler.Sequence!.StepStarted += Note;
        handler.StartSequence();
        _play.StepFor(seconds, 0.1f);
        handler.Sequence.StepStarted -= Note;
        return string.Join(", ", _told);
    }

    private const string Second = "\"_eventActions\": [{\"_duration\": 1}]", Nobody = "\"_animationActions\": [{\"_animationTarget\": \"Other\"}]";

    [Theory]
    [InlineData("Step0 0.0, over, end 1.0", Second)]
    [InlineData("Step0 0.0, Step1 1.0, over, end 2.0", Second, Second)]
    [InlineData("Step0 0.0, over, end 0.5", "\"_eventActions\": [{\"_duration\": 9}], \"_duration\": 0.45")]
    [InlineData("Step0 0.0, over, end 0.5", "\"_exitCondition\": \"Timed\", \"_duration\": 0.45")]
    // Whatever lacks something ends at once, and nobody waits for ever.
    [InlineData("over, end 0.0")]
    [InlineData("Step0 0.0, over, end 0.1", "")]
    [InlineData("Step0 0.0, over, end 0.1", "\"_exitCondition\": \"Timed\"")]
    [InlineData("Step0 0.0, over, end 0.1", Nobody + ", \"_voActions\": [{}], \"_sfxActions\": [{}], \"_musicActions\": [{}], \"_uiActions\": [{\"_id\": \"Nothing\"}]")]
    [InlineData("Step0 0.0, over, end 0.1", "\"_cameraActions\": [{\"_transitionType\": \"RestoreOriginal\"}], \"_tweenActions\": [{\"_tweenType\": \"GatherUIToNPC\"}]")]
    public void A_scene_goes_on_when_all_is_done_or_its_time_is_up(string told, params string[] steps)
    {
        var handler = NewHandler(Write(steps));
        Assert.Equal(told, Watch(handler, 3));
        Assert.Equal(told, Watch(handler, 3));               // it can be played again, and nothing of the first time is left
        Assert.False(CharacterUtilities.IsControlsLocked);
    }

    /// <summary>Somebody has forgotten to list who follows, or has listed a step twice.</summary>
    [Theory, InlineData("\"Scene/Step0\""), InlineData("\"Scene/Step0\", \"Scene/Step1\", \"Scene/Step0\"")]
    public void Whoever_follows_belongs_to_the_scene(string listed)
    {
        _content.Write("room/Scene/Sketch.asset.json", $$"""{"type": "NarrativeSequence", "_lockControl": true, "_steps": [{{listed}}]}""");
        Write(Second, Second, Second);
        Assert.Equal("Step0 0.0, Step1 1.0, Step2 2.0, over, end 3.0", Watch(NewHandler(Resources.Load<NarrativeSequence>("Scene/Sketch")!), 4));
        Assert.False(CharacterUtilities.IsControlsLocked);
    }

    /// <summary>Two of its steps go by the same name.</summary>
    [Fact]
    public void A_scene_that_cannot_be_played_keeps_nobody_waiting()
    {
        _play.ExpectErrors();
        _content.Write("room/Other/Step0.asset.json", """{"type": "Step"}""");
        _content.Write("room/Scene/Mixed.asset.json", """{"type": "NarrativeSequence", "_lockControl": true, "_steps": ["Scene/Step0", "Other/Step0"]}""");
        Write(Second);
        Assert.False(NewHandler(Resources.Load<NarrativeSequence>("Scene/Mixed")!).StartSequence());
        Assert.False(CharacterUtilities.IsControlsLocked);
        Assert.Contains("same name", Assert.Single(_play.LogErrors));
    }

    [Fact]
    public void Two_who_share_a_scene_play_it_one_after_the_other()
    {
        var scene = Write(Second);
        var (first, second) = (NewHandler(scene, "first"), NewHandler(scene, "second"));
        Assert.True(first.StartSequence());
        Assert.False(second.StartSequence());
        Objects.Destroy(second.Object);                      // it isn't hers, and goes on
        _play.StepFor(1.5f);
        Assert.Equal(["first"], _told);
    }

    [Theory, InlineData(true), InlineData(false)]
    public void A_scene_that_is_cut_short_gives_the_controls_back_and_can_begin_again(bool handlerGoes)
    {
        var scene = Write(Second, Second);
        var first = NewHandler(scene, "first");
        first.StartSequence();
        _play.StepFor(0.7f);
        Assert.True(CharacterUtilities.IsControlsLocked);
        if (handlerGoes) Objects.Destroy(first.Object);
        else first.StopSequence();
        _play.StepFor(3);
        Assert.Empty(_told);
        Assert.False(CharacterUtilities.IsControlsLocked || scene.IsRunning);
        Assert.Equal("Step0 0.0, Step1 1.0, second, end 2.0", Watch(NewHandler(scene, "second"), 3));
    }

    [Fact]
    public void Who_hears_that_a_scene_begins_may_call_it_off()
    {
        var handler = NewHandler(Write(Nobody));
        handler.SequenceStarted += handler.StopSequence;
        Assert.False(handler.StartSequence());
        _play.StepFor(1);
        Assert.False(CharacterUtilities.IsControlsLocked);
    }

    [Fact]
    public void A_scene_stands_still_while_the_map_lies_over_it()
    {
        var moved = Objects.New("Moved");
        var handler = NewHandler(Write("\"_tweenActions\": [{\"_duration\": 1, \"_destination\": \"Other\"}]"));
        handler.Transforms.Add(moved);
        handler.Destinations.Add(Objects.New("There"));
        handler.Destinations[0]!.Transform.Position = new(4, 0, 0);
        handler.StartSequence();
        _play.StepFor(0.5f);
        handler.PauseSequence();
        var at = moved.Transform.Position;
        Assert.InRange(at.X, 1, 3.9f);
        _play.StepFor(5);
        Assert.Equal(at, moved.Transform.Position);
        handler.ResumeSequence();
        _play.StepFor(0.6f);
        Assert.Equal(4, moved.Transform.Position.X);
        Assert.Equal(["over"], _told);
    }

    // The scene has a fanfare of two seconds; numbers are the seconds that pass.
    [Theory]
    [InlineData("Meadow 1 scene 1", "Fanfare")]
    [InlineData("Meadow 1 scene 3", "Meadow")]
    [InlineData("Meadow 1 Quest 2 scene 3", "Quest")]
    [InlineData("Prelude 1 scene 3", "Meadow")]
    [InlineData("Meadow 1 scene 1 map 3 back 1", "Meadow")]
    [InlineData("Meadow 1 scene 1 off 0.2", "Meadow")]
    [InlineData("Meadow 1 scene 1 Quest 3", "Quest")]
    [InlineData("Meadow 1 scene 1 Quest 0.2 off 3", "Quest")]
    [InlineData("Meadow 1 hush scene 3", "")]
    [InlineData("Meadow 1 scene 1 hush 3", "")]
    public void After_the_music_of_a_scene_comes_back_what_played_before(string story, string heard)
    {
        var clips = new Dictionary<string, AudioClip>();
        foreach (var (name, seconds) in new[] { ("Meadow", 9), ("Quest", 9), ("Prelude", 3), ("Fanfare", 2) })
        {
            var clip = clips[name] = new AudioClip(name, new short[seconds * 8000], 1, 8000);
            Resources.Build("Audio/Music/" + name, () => clip);
        }
        var handler = NewHandler(Write("\"_musicActions\": [{\"_musicClip\": \"Audio/Music/Fanfare\"}]"));
        var music = AudioManager.Instance;
        music.SetMusicAsLooping(true);
        foreach (var word in story.Split(' '))
            if (float.TryParse(word, out float seconds)) _play.StepFor(seconds);
            else if (word == "scene") handler.StartSequence();
            else if (word == "map") handler.PauseSequence();
            else if (word == "back") handler.ResumeSequence();
            else if (word == "off") handler.StopSequence();
            else if (word == "hush") music.StopMusic();
            else if (word == "Prelude") music.PlayIntroduction(clips[word], clips["Meadow"], 1);
            else music.PlayMusic(clips[word]);
        Assert.Equal(heard, music.IsPlayingMusic ? music.PlayingMusicClipName : "");
    }

    /// <summary>Two lines of each of two voices; the scene leaves the choice to whoever knows who speaks.</summary>
    [Fact]
    public void Lines_are_chosen_by_their_names_or_by_the_voice()
    {
        foreach (var line in (string[])["HELLO_MARE", "HELLO_STAL", "BYE_MARE", "BYE_STAL"]) _content.Write($"room/Voices/{line}.asset.json", """{"type": "AddressableVoiceover"}""");
        const string hello = "\"_voActions\": [{\"_clipReferences\": [\"Voices/HELLO_MARE\"]}, {\"_description\": \"Hello\", \"_clipReferences\": [\"Voices/HELLO_MARE\", \"Voices/HELLO_STAL\"]}]";
        const string bye = "\"_voActions\": [{\"_description\": \"Bye\", \"_clipReferences\": [\"Voices/BYE_MARE\", \"Voices/BYE_STAL\"]}]";
        var handler = NewHandler(Write(hello, bye));
        Assert.True(handler.SetVoiceoverClip("Hello", "HELLO_STAL"));
        Assert.True(handler.ChooseRandomVoiceoverClipByVariant("Bye", "_STAL"));
        Assert.Equal([1, 1], handler.VoiceoverIndexes);
        Assert.False(handler.SetVoiceoverClip("Bye", "HELLO_STAL"));
        Assert.False(handler.ChooseRandomVoiceoverClipByVariant("Bye", "_FOAL"));
        Assert.False(handler.SetVoiceoverClip("Nobody", 0));
        Assert.True(handler.SetVoiceoverClip("Bye", 0));
        Assert.Equal([1, 0], handler.VoiceoverIndexes);
        Assert.Throws<ArgumentOutOfRangeException>(() => handler.SetVoiceoverClip("Bye", 2));
    }
}
