using Kestry.Audio;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Cutscenes;

namespace Kestry.Vellox.Tests;

/// <summary>Tests short cutscenes, which are written as content files.</summary>
public sealed class CutsceneTests : IDisposable
{
    private const string OneSecond = "\"_eventActions\": [{\"_duration\": 1}]", NoAnimator = "\"_animationActions\": [{\"_animationTarget\": \"Other\"}]";
    private readonly Play _play = new();
    private readonly TestContent _content = new();
    private readonly List<string> _events = [];

    public void Dispose()
    {
        _play.Dispose();
        _content.Dispose();
    }

    /// <param name="steps">The JSON fields of each step, in playing order.</param>
    private NarrativeSequence Write(params string[] steps)
    {
        for (int i = steps.Length - 1; i >= 0; i--)
            _content.Write($"room/Scene/Step{i}.asset.json", $$"""{"type": "Step", {{(i < steps.Length - 1 ? $"\"_nextStep\": \"Scene/Step{i + 1}\", " : "")}} {{steps[i]}}}""");
        _content.Write("room/Scene/All.asset.json", $$"""{"type": "NarrativeSequence", "_lockControl": true, "_steps": [{{string.Join(", ", steps.Select((_, i) => $"\"Scene/Step{i}\""))}}]}""");
        return Resources.Load<NarrativeSequence>("Scene/All")!;
    }

    private SequenceHandler NewHandler(NarrativeSequence sequence, string name = "over")
    {
        var handler = Objects.New("Handler").Add<SequenceHandler>();
        handler.Sequence = sequence;
        handler.SequenceCompleted += () => _events.Add(name);
        return handler;
    }

    /// <summary>
    /// Plays the sequence, and returns the time in seconds at which each step has started and the sequence has ended.
    /// Each frame takes 0.1 seconds.
    /// </summary>
    private string Watch(SequenceHandler handler, float seconds)
    {
        _events.Clear();
        double begin = Clock.Time;
        void RecordStep(States.IState step)
        {
            var name = step.Name.Length == 0 ? "end" : step.Name;
            _events.Add($"{name} {Clock.Time - begin:0.0}");
        }
        handler.Sequence!.StepStarted += RecordStep;
        handler.StartSequence();
        _play.StepFor(seconds, 0.1f);
        handler.Sequence.StepStarted -= RecordStep;
        return string.Join(", ", _events);
    }

    [Theory]
    [InlineData("Step0 0.0, over, end 1.0", OneSecond)]
    [InlineData("Step0 0.0, Step1 1.0, over, end 2.0", OneSecond, OneSecond)]
    [InlineData("Step0 0.0, over, end 0.5", "\"_eventActions\": [{\"_duration\": 9}], \"_duration\": 0.45")]
    [InlineData("Step0 0.0, over, end 0.5", "\"_exitCondition\": \"Timed\", \"_duration\": 0.45")]
    // An action ends immediately if the objects or assets that it needs are missing.
    [InlineData("over, end 0.0")]
    [InlineData("Step0 0.0, over, end 0.1", "")]
    [InlineData("Step0 0.0, over, end 0.1", "\"_exitCondition\": \"Timed\"")]
    [InlineData("Step0 0.0, over, end 0.1", NoAnimator + ", \"_voActions\": [{}], \"_sfxActions\": [{}], \"_musicActions\": [{}], \"_uiActions\": [{\"_id\": \"Nothing\"}]")]
    [InlineData("Step0 0.0, over, end 0.1", "\"_cameraActions\": [{\"_transitionType\": \"RestoreOriginal\"}], \"_tweenActions\": [{\"_tweenType\": \"GatherUIToNPC\"}]")]
    public void Step_ends_when_its_actions_are_completed_or_its_time_is_up(string expectedEvents, params string[] steps)
    {
        var handler = NewHandler(Write(steps));
        Assert.Equal(expectedEvents, Watch(handler, 3));
        Assert.Equal(expectedEvents, Watch(handler, 3));     // a second playback has the same result
        Assert.False(CharacterUtilities.IsControlsLocked);
    }

    /// <summary>
    /// Each step names the next one. The "_steps" list of the sequence, which lacks some of the steps or contains a
    /// step twice, does not matter.
    /// </summary>
    [Theory, InlineData("\"Scene/Step0\""), InlineData("\"Scene/Step0\", \"Scene/Step1\", \"Scene/Step0\"")]
    public void Cutscene_plays_all_step_files_in_order_even_if_its_list_is_wrong(string listed)
    {
        _content.Write("room/Scene/Sketch.asset.json", $$"""{"type": "NarrativeSequence", "_lockControl": true, "_steps": [{{listed}}]}""");
        Write(OneSecond, OneSecond, OneSecond);
        Assert.Equal("Step0 0.0, Step1 1.0, Step2 2.0, over, end 3.0", Watch(NewHandler(Resources.Load<NarrativeSequence>("Scene/Sketch")!), 4));
        Assert.False(CharacterUtilities.IsControlsLocked);
    }

    /// <summary>Two steps of the sequence have the same name.</summary>
    [Fact]
    public void Invalid_sequence_does_not_start_and_leaves_the_controls_unlocked()
    {
        _play.ExpectErrors();
        _content.Write("room/Other/Step0.asset.json", """{"type": "Step"}""");
        _content.Write("room/Scene/Mixed.asset.json", """{"type": "NarrativeSequence", "_lockControl": true, "_steps": ["Scene/Step0", "Other/Step0"]}""");
        Write(OneSecond);
        Assert.False(NewHandler(Resources.Load<NarrativeSequence>("Scene/Mixed")!).StartSequence());
        Assert.False(CharacterUtilities.IsControlsLocked);
        Assert.Contains("same name", Assert.Single(_play.LogErrors));
    }

    [Fact]
    public void Shared_sequence_can_be_played_by_only_one_handler_at_a_time()
    {
        var sequence = Write(OneSecond);
        var (first, second) = (NewHandler(sequence, "first"), NewHandler(sequence, "second"));
        Assert.True(first.StartSequence());
        Assert.False(second.StartSequence());
        Objects.Destroy(second.Object);                      // has no effect on the sequence of the first handler
        _play.StepFor(1.5f);
        Assert.Equal(["first"], _events);
    }

    [Theory, InlineData(true), InlineData(false)]
    public void Stopped_sequence_unlocks_the_controls_and_can_be_started_again(bool isHandlerDestroyed)
    {
        var sequence = Write(OneSecond, OneSecond);
        var first = NewHandler(sequence, "first");
        first.StartSequence();
        _play.StepFor(0.7f);
        Assert.True(CharacterUtilities.IsControlsLocked);
        if (isHandlerDestroyed) Objects.Destroy(first.Object);
        else first.StopSequence();
        _play.StepFor(3);
        Assert.Empty(_events);
        Assert.False(CharacterUtilities.IsControlsLocked || sequence.IsRunning);
        Assert.Equal("Step0 0.0, Step1 1.0, second, end 2.0", Watch(NewHandler(sequence, "second"), 3));
    }

    [Fact]
    public void Sequence_can_be_stopped_by_a_SequenceStarted_handler()
    {
        var handler = NewHandler(Write(NoAnimator));
        handler.SequenceStarted += handler.StopSequence;
        Assert.False(handler.StartSequence());
        _play.StepFor(1);
        Assert.False(CharacterUtilities.IsControlsLocked);
    }

    [Fact]
    public void Objects_stop_moving_while_the_sequence_is_paused()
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
        Assert.Equal(["over"], _events);
    }

    // The sequence plays a fanfare of two seconds. In "steps", each number is the time in seconds before the next
    // action.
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
    public void Previous_music_resumes_after_the_music_of_a_sequence(string steps, string expectedMusic)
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
        foreach (var word in steps.Split(' '))
            if (float.TryParse(word, out float seconds)) _play.StepFor(seconds);
            else if (word == "scene") handler.StartSequence();
            else if (word == "map") handler.PauseSequence();
            else if (word == "back") handler.ResumeSequence();
            else if (word == "off") handler.StopSequence();
            else if (word == "hush") music.StopMusic();
            else if (word == "Prelude") music.PlayIntroduction(clips[word], clips["Meadow"], 1);
            else music.PlayMusic(clips[word]);
        Assert.Equal(expectedMusic, music.IsPlayingMusic ? music.PlayingMusicClipName : "");
    }

    /// <summary>
    /// Both voiceovers were recorded in two voices. The sequence does not define which character speaks, so the code
    /// that starts it has to choose a voice.
    /// </summary>
    [Fact]
    public void Voiceovers_are_chosen_by_name_index_or_voice()
    {
        foreach (var name in (string[])["HELLO_MARE", "HELLO_STAL", "BYE_MARE", "BYE_STAL"]) _content.Write($"room/Voices/{name}.asset.json", """{"type": "AddressableVoiceover"}""");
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
