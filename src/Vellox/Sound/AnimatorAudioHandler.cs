using Kestry.Animations.Events;
using Kestry.Audio;

namespace Kestry.Vellox.Audio;

/// <summary>The clips for one kind of sound, such as the call or the steps of an animal.</summary>
/// <remarks>One of them is picked at random each time.</remarks>
[Known]
public sealed class SFXSettings
{
    [Authored] public string Key { get; set; } = "";
    [Authored] public AudioClip[] SFXs { get; set; } = [];
}

/// <summary>Plays the sounds of animations.</summary>
/// <remarks>
/// Two calls, in any order, start a sound: <see cref="LoadSFX"/> selects it, and <see cref="CheckAnimator"/> confirms
/// that the animation belongs to the main body. Other parts of an animal, such as its mane, have their own animators,
/// which start no sound.
/// </remarks>
public sealed class AnimatorAudioHandler : Component
{
    [Authored] private SceneObject? _owner = null;
    [Authored] private Animator? _mainBodyAnimator = null;
    [Authored] private bool _use3DAudio = true;
    [Authored] private AudioSource3DHandler? _audioSource3DHandler = null;
    [Authored] private SFXSettings[] _sfxSettings = [];

    private int _selectedSettingIndex = -1;
    private bool _isMainBodyAnimator;

    /// <summary>If false, no sound is started, for example during a dance that has its own music.</summary>
    public bool CanPlayAudio { get; set; }

    protected override void OnWake()
    {
        if (_use3DAudio && _audioSource3DHandler != null) _audioSource3DHandler.Initialize(_owner);
        CanPlayAudio = true;
    }

    protected override void OnDestroyed()
    {
        if (_use3DAudio) _audioSource3DHandler?.Clear();
    }

    public void LoadSFX(string key)
    {
        _selectedSettingIndex = -1;
        for (int i = 0; i < _sfxSettings.Length; i++)
        {
            if (_sfxSettings[i].Key != key) continue;
            _selectedSettingIndex = i;
            TryPlay();
        }
    }

    public void CheckAnimator(IAnimatorStateEventArgs args)
    {
        ArgumentNullException.ThrowIfNull(args);
        if (_isMainBodyAnimator) return;
        if (args.Animator is { } animator && _mainBodyAnimator is { } body)
            _isMainBodyAnimator = ReferenceEquals(animator.Object, body.Object);
        TryPlay();
    }

    private void TryPlay()
    {
        if (!_isMainBodyAnimator || _selectedSettingIndex < 0 || !CanPlayAudio) return;
        var clips = _sfxSettings[_selectedSettingIndex].SFXs;
        if (_use3DAudio) AudioManager3D.Instance.PlayRandomSFX(_owner, clips);
        else if (!AudioManager.IsInstanceNull) AudioManager.Instance.PlayRandomSFX(clips);
        _isMainBodyAnimator = false;
    }
}
