using Kestry.Animations;
using Kestry.Characters;

namespace Kestry.Vellox.Trotlings;

/// <summary>The pose of an idle NPC.</summary>
/// <remarks><c>Anchored</c> means that the NPC sits on a seat, which determines the pose.</remarks>
public enum TrotlingPoseType { Standing = 0, AnimalSitting = 1, HumanSitting = 2, Anchored = 3 }

public sealed class TrotlingAnimatorTriggers
{
    private readonly AnimatorParameter _sitAsAnimal = new("SitDownTrigger"), _sitAsHuman = new("SitDownChairTrigger");
    private readonly AnimatorParameter _startSpeaking = new("StartTalkingTrigger"), _stopSpeaking = new("StopTalkingTrigger");

    public AnimatorParameter SitAsAnimal => _sitAsAnimal;
    public AnimatorParameter SitAsHuman => _sitAsHuman;
    public AnimatorParameter StartSpeaking => _startSpeaking;
    public AnimatorParameter StopSpeaking => _stopSpeaking;
}

/// <summary>Starts the sitting and speaking animations of an NPC by setting triggers of its animator.</summary>
public sealed class TrotlingAnimator
{
    private static readonly TrotlingAnimatorTriggers s_triggers = new();
    private readonly ICharacterAnimator _animator;

    public TrotlingAnimator(ICharacterAnimator animator)
    {
        ArgumentNullException.ThrowIfNull(animator);
        _animator = animator;
    }

    public void SetIdle(TrotlingPoseType pose)
    {
        if (pose == TrotlingPoseType.AnimalSitting) SetTrigger(s_triggers.SitAsAnimal);
        else if (pose == TrotlingPoseType.HumanSitting) SetTrigger(s_triggers.SitAsHuman);
    }

    public void SetTrigger(AnimatorParameter trigger)
    {
        ArgumentNullException.ThrowIfNull(trigger);
        _animator.SetTrigger(trigger);
    }

    public void StartSpeaking() => SetTrigger(s_triggers.StartSpeaking);
    public void StopSpeaking() => SetTrigger(s_triggers.StopSpeaking);
}
