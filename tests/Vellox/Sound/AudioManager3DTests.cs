using Kestry.Animations.Events;
using Kestry.Audio;
using Kestry.Vellox.Audio;

namespace Kestry.Vellox.Tests;

public sealed class AudioManager3DTests : IDisposable
{
    private readonly Play _play = new();
    private readonly AudioClip _click = Sound("Click", 0.2f), _hum = Sound("Hum", 1);
    private readonly SceneObject _crab = Objects.New("Crab");
    private readonly AudioSource3DHandler _handler;

    public AudioManager3DTests()
    {
        _ = AudioManager.Instance;
        _handler = _crab.Add<AudioSource3DHandler>();
        _handler.Initialize(_crab);
    }

    public void Dispose() => _play.Dispose();

    private static AudioManager3D Manager => AudioManager3D.Instance;
    private static AudioClip Sound(string name, float seconds) =>
        new(name, new short[(int)(seconds * 48000)], 1, 48000);
    private int ClickSourceCount => _crab.AllInChildren<AudioSource>().Count(source => source.Clip == _click);
    private bool IsHumming => _crab.AllInChildren<AudioSource>().Any(source => source.Clip == _hum && source.IsPlaying);

    [Fact]
    public void Simultaneous_sounds_use_separate_audio_sources_which_are_reused()
    {
        for (int i = 0; i < 3; i++) Manager.PlaySFX(_crab, _click);
        Assert.Equal(3, ClickSourceCount);
        _play.StepFor(0.5f);
        Manager.PlayRandomSFX(_crab, [_click]);
        Manager.PlayRandomSFX(_crab, []);
        Manager.PlaySFX(Objects.New("Unregistered"), _click);
        Assert.Equal(3, ClickSourceCount);
        Assert.All(_crab.AllInChildren<AudioSource>(), static source => Assert.Equal(1, source.SpatialBlend));
    }

    [Fact]
    public void Destroying_a_replaced_AudioSource3DHandler_does_not_mute_its_successor()
    {
        _handler.Clear();
        _crab.Add<AudioSource3DHandler>().Initialize(_crab);
        Objects.Destroy(_handler);
        _play.Step();
        Manager.PlaySFX(_crab, _click);
        Assert.Equal(1, ClickSourceCount);
        Objects.Destroy(_crab.Get<AudioSource3DHandler>());
        _play.Step();
        Manager.PlaySFX(_crab, Sound("Clack", 0.2f));       // no sound plays, because no handler is left
        Assert.DoesNotContain(_crab.AllInChildren<AudioSource>(), static source => source.Clip?.Name == "Clack");
    }

    [Fact]
    public void Muting_music_and_effects_also_mutes_3D_sources()
    {
        AudioManager.Instance.MusicVolume = 0.6f;
        AudioManager.Instance.MuteMusic();
        AudioManager.Instance.MuteSFX();
        Manager.PlayMusic(_crab, _hum, playOneShot: false, timeSamples: 0);
        Manager.PlaySFX(_crab, _click);
        Assert.All(_crab.AllInChildren<AudioSource>(), static source => Assert.Equal(0, source.Volume));
        AudioManager.Instance.MuteMusic(false);
        AudioManager.Instance.MuteSFX(false);
        Assert.Equal([0.6f, 1], _crab.AllInChildren<AudioSource>().Select(static source => source.Volume).Order());
    }

    [Fact]
    public void Looping_sound_is_audible_if_its_handler_was_detached_during_unmuting()
    {
        AudioManager.Instance.MuteSFX();
        Manager.PlayLoopingSFX(_crab, null, _hum, null);
        _handler.Clear();
        AudioManager.Instance.MuteSFX(false);
        _handler.Initialize(_crab);
        Manager.PlayLoopingSFX(_crab, null, _hum, null);
        Assert.DoesNotContain(_crab.AllInChildren<AudioSource>(), static source => source.Mute);
    }

    [Fact]
    public void Looping_sound_requested_during_a_pause_starts_when_it_ends()
    {
        AudioManager.Instance.PauseAllLoopingSFX();
        _play.Step();
        Manager.PlayLoopingSFX(_crab, null, _hum, null);
        _play.StepFor(0.2f);
        Assert.False(IsHumming);
        AudioManager.Instance.ResumeAllLoopingSFX();
        _play.Step(2);
        Assert.True(IsHumming);
        _crab.SetActive(false);
        Manager.StopLoopingSFX(_crab);
        _crab.SetActive(true);
        _play.Step(2);
        Assert.False(IsHumming);
    }

    private sealed class StateEvent(Animator animator) : IAnimatorStateEventArgs
    {
        public Animator? Animator => animator;
        public int LayerIndex => 0;
        public StateInfo StateInfo => default;
    }

    [Fact]
    public void Only_the_main_animator_of_a_character_triggers_its_sounds()
    {
        using var content = new TestContent().IncludeGameContent();
        content.Write("sea/Props/Gull.template.json", """
            {"name": "Gull", "components": [{"type": "Animator"}, {"type": "AudioSource3DHandler"},
                {"type": "AnimatorAudioHandler", "_owner": "#", "_mainBodyAnimator": "#", "_audioSource3DHandler": "#", "_sfxSettings": [{"Key": "Call", "SFXs": ["Audio/SFX/Chirp"]}]}],
             "children": [{"name": "Mane", "components": [{"type": "Animator"}]}]}
            """);
        var gull = Objects.Copy(Resources.Load<SceneObject>("Props/Gull")!);
        var handler = gull.Get<AnimatorAudioHandler>()!;
        var mane = gull.Transform.Child(0).Object.Get<Animator>()!;
        int SourceCount() => gull.AllInChildren<AudioSource>().Length;

        handler.LoadSFX("Call");
        handler.CheckAnimator(new StateEvent(mane));
        Assert.Equal(0, SourceCount());
        handler.CanPlayAudio = false;
        handler.CheckAnimator(new StateEvent(gull.Get<Animator>()!));
        Assert.Equal(0, SourceCount());
        handler.CanPlayAudio = true;
        handler.LoadSFX("Song");
        Assert.Equal(0, SourceCount());
        handler.LoadSFX("Call");
        Assert.Equal(1, SourceCount());
    }
}
