using Kestry.Animations;
using Kestry.Core;
using Kestry.Utilities;
using Kestry.Vellox.Audio;

namespace Kestry.Characters;

/// <summary>Plays random idle animations from time to time while a character is standing.</summary>
/// <remarks>For example, the character looks around or shakes its mane.</remarks>
public sealed class IdleAnimation : CharacterAnimation
{
    [Authored] private AnimatorParameter _idleTriggerParameter = new("IdleReactionTrigger");
    /// <summary>Index of the idle animation that the animator plays. -1 for none.</summary>
    [Authored] private AnimatorParameter _idleBreakParameter = new("IdleBreak");
    [Authored] private AnimatorParameter _idleInterruptParameter = new("IdleInterrupt");
    [Authored] private AnimatorParameter _speedParameter = new("RunSpeed");
    [Authored] private string _locomotionStateName = "Locomotion";
    /// <summary>Number of idle animations to choose from.</summary>
    /// <remarks>They are the first ones in the order of <see cref="IdleGesture"/>.</remarks>
    [Authored] private int _maxIdleAnimations = 1;
    /// <summary>Range of the random time between two idle animations, in seconds.</summary>
    [Authored] private float _minReactionInterval = 5, _maxReactionInterval = 16;
    /// <summary>Animators of additional objects that play the idle animations together with the character.</summary>
    [Authored] private List<Animator> _customIdleObjects = [];
    /// <summary>The indices of the idle animations that have a sound.</summary>
    /// <remarks><see cref="_audioIdleClips"/> contains their sounds in the same order.</remarks>
    [Authored] private int[] _audioIdleIndices = [];
    [Authored] private AudioClip[] _audioIdleClips = [];

    private bool _idleCleared = true;
    private int _lastIdleIndex = -1;
    private float _idleDurationElapsed, _idleDurationThreshold;

    public List<Animator> CustomIdleObjects => _customIdleObjects;

    protected override void OnEnabled()
    {
        _idleDurationElapsed = 0;
        _idleDurationThreshold = Dice.Range(_minReactionInterval, _maxReactionInterval);
    }

    protected override void Update()
    {
        if (MainBodyAnimator is not { } body) return;
        bool isMoving = body.GetFloat(_speedParameter) != 0;
        if (isMoving && !_idleCleared)
        {
            _idleCleared = true;
            foreach (var item in _customIdleObjects)
                if (item != null) item.SetTrigger(_idleInterruptParameter);
            if (FindSound(_lastIdleIndex) is { } sound) CoreServices.Get<IAudioService>()?.StopSFX(sound);
            return;
        }
        if (isMoving || !body.Current(0).Is(_locomotionStateName))
        {
            _idleDurationElapsed = 0;
            return;
        }
        _idleDurationElapsed += Clock.Delta;
        if (_idleDurationElapsed > _idleDurationThreshold) PlayIdleAnimation(body);
    }

    private void PlayIdleAnimation(Animator body)
    {
        _idleDurationThreshold = Dice.Range(_minReactionInterval, _maxReactionInterval);
        _idleDurationElapsed = 0;
        _lastIdleIndex = Dice.Range(0, _maxIdleAnimations);
        SetIdleParameters(_lastIdleIndex, _idleTriggerParameter);
        // Only the active character makes a sound.
        var activeCharacter = CoreServices.Get<ICharactersService>()?.ActiveCharacter;
        bool isActive = activeCharacter?.GetCachedComponent<CharacterAnimator>()?.MainAnimator == body;
        if (isActive && FindSound(_lastIdleIndex) is { } sound)
            CoreServices.Get<IAudioService>()?.PlaySFX(sound, isStageSFX: true);
        DelayCall.ByOneFrame(() => SetIdleParameters(-1, null));
        _idleCleared = false;
    }

    private void SetIdleParameters(int index, AnimatorParameter? trigger)
    {
        Animator?[] animators = [MainBodyAnimator, .. BodyPartsAnimators ?? [], .. _customIdleObjects];
        foreach (var animator in animators)
        {
            if (animator == null) continue;
            animator.SetInt(_idleBreakParameter, index);
            if (trigger is not null) animator.SetTrigger(trigger);
        }
    }

    private AudioClip? FindSound(int index)
    {
        if (_audioIdleClips.Length != _audioIdleIndices.Length)
        {
            Log.Error("Audio clip list length does not match its indexing list length");
            return null;
        }
        int entry = Array.IndexOf(_audioIdleIndices, index);
        return entry < 0 ? null : _audioIdleClips[entry];
    }
}
