using Kestry.Animations.Events;
using Kestry.Audio;
using Kestry.Vellox.Audio;

namespace Kestry.Vellox.Tests;

/// <summary>A crab that clicks and hums.</summary>
public sealed class AudioManager3DTests : IDisposable
{
    private readonly Play play = new();
    private readonly AudioClip click = Sound("Click", 0.2f), hum = Sound("Hum", 1);
    private readonly SceneObject crab = Objects.New("Crab");
    private readonly AudioSource3DHandler voice;

    public AudioManager3DTests()
    {
        _ = AudioManager.Instance;
        voice = crab.Add<AudioSource3DHandler>();
        voice.Initialize(crab);
    }

    public void Dispose() => play.Dispose();

    private static AudioManager3D World => AudioManager3D.Instance;
    private static AudioClip Sound(string name, float seconds) => new(name, new short[(int)(seconds * 48000)], 1, 48000);
    private int Loudspeakers => crab.AllInChildren<AudioSource>().Count(source => source.Clip == click);
    private bool Hums => crab.AllInChildren<AudioSource>().Any(source => source.Clip == hum && source.IsPlaying);

    [Fact]
    public void Sounds_at_once_have_a_loudspeaker_each_which_is_used_again()
    {
        for (int i = 0; i < 3; i++) World.PlaySFX(crab, click);
        Assert.Equal(3, Loudspeakers);
        play.StepFor(0.5f);
        World.PlayRandomSFX(crab, [click]);
        World.PlayRandomSFX(crab, []);
        World.PlaySFX(Objects.New("Stranger"), click);
        Assert.Equal(3, Loudspeakers);
        Assert.All(crab.AllInChildren<AudioSource>(), static source => Assert.Equal(1, source.SpatialBlend));
    }

    [Fact]
    public void A_new_voice_stays_when_the_old_one_has_gone()
    {
        voice.Clear();
        crab.Add<AudioSource3DHandler>().Initialize(crab);
        Objects.Destroy(voice);
        play.Step();
        World.PlaySFX(crab, click);
        Assert.Equal(1, Loudspeakers);
        Objects.Destroy(crab.Get<AudioSource3DHandler>());
        play.Step();
        World.PlaySFX(crab, Sound("Clack", 0.2f));          // nothing is left that could make it
        Assert.DoesNotContain(crab.AllInChildren<AudioSource>(), static source => source.Clip?.Name == "Clack");
    }

    [Fact]
    public void They_fall_silent_and_sound_again_with_all_others()
    {
        AudioManager.Instance.MusicVolume = 0.6f;
        AudioManager.Instance.MuteMusic();
        AudioManager.Instance.MuteSFX();
        World.PlayMusic(crab, hum, playOneShot: false, timeSamples: 0);
        World.PlaySFX(crab, click);
        Assert.All(crab.AllInChildren<AudioSource>(), static source => Assert.Equal(0, source.Volume));
        AudioManager.Instance.MuteMusic(false);
        AudioManager.Instance.MuteSFX(false);
        Assert.Equal([0.6f, 1], crab.AllInChildren<AudioSource>().Select(static source => source.Volume).Order());
    }

    [Fact]
    public void Who_was_away_when_sounds_came_back_hums_again()
    {
        AudioManager.Instance.MuteSFX();
        World.PlayLoopingSFX(crab, null, hum, null);
        voice.Clear();
        AudioManager.Instance.MuteSFX(false);
        voice.Initialize(crab);
        World.PlayLoopingSFX(crab, null, hum, null);
        Assert.DoesNotContain(crab.AllInChildren<AudioSource>(), static source => source.Mute);
    }

    [Fact]
    public void A_hum_that_is_asked_for_in_a_pause_begins_after_it()
    {
        AudioManager.Instance.PauseAllLoopingSFX();
        play.Step();
        World.PlayLoopingSFX(crab, null, hum, null);
        play.StepFor(0.2f);
        Assert.False(Hums);
        AudioManager.Instance.ResumeAllLoopingSFX();
        play.Step(2);
        Assert.True(Hums);
        crab.SetActive(false);
        World.StopLoopingSFX(crab);
        crab.SetActive(true);
        play.Step(2);
        Assert.False(Hums);
    }

    private sealed class Moved(Animator animator) : IAnimatorStateEventArgs
    {
        public Animator? Animator => animator;
        public int LayerIndex => 0;
        public StateInfo StateInfo => default;
    }

    [Fact]
    public void Only_the_body_gives_the_sound_that_a_movement_has_named()
    {
        using var content = new ContentFolder().WithGame();
        content.Write("sea/Props/Gull.template.json", """
            {"name": "Gull", "components": [{"type": "Animator"}, {"type": "AudioSource3DHandler"},
                {"type": "AnimatorAudioHandler", "_owner": "#", "_mainBodyAnimator": "#", "_audioSource3DHandler": "#", "_sfxSettings": [{"Key": "Call", "SFXs": ["Audio/SFX/Chirp"]}]}],
             "children": [{"name": "Mane", "components": [{"type": "Animator"}]}]}
            """);
        var gull = Objects.Copy(Resources.Load<SceneObject>("Props/Gull")!);
        var handler = gull.Get<AnimatorAudioHandler>()!;
        var mane = gull.Transform.Child(0).Object.Get<Animator>()!;
        int Calls() => gull.AllInChildren<AudioSource>().Length;

        handler.LoadSFX("Call");
        handler.CheckAnimator(new Moved(mane));
        Assert.Equal(0, Calls());
        handler.CanPlayAudio = false;
        handler.CheckAnimator(new Moved(gull.Get<Animator>()!));
        Assert.Equal(0, Calls());
        handler.CanPlayAudio = true;
        handler.LoadSFX("Song");
        Assert.Equal(0, Calls());
        handler.LoadSFX("Call");
        Assert.Equal(1, Calls());
    }
}
