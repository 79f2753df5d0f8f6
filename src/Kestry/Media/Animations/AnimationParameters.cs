namespace Kestry.Animations;

/// <summary>Options for playing an animation with a <see cref="KestryAnimator"/>. The summary of each option begins with the type of its value.</summary>
public enum AnimationParameters
{
    /// <summary>bool: blends into the animation immediately, regardless of the transitions in the controller.</summary>
    Crossfade,
    /// <summary>float, in seconds.</summary>
    CrossfadeDuration,
    /// <summary>bool: waits until the current animation has ended.</summary>
    Queue,
    /// <summary>float: a factor for the speed of this animation and of all that follow.</summary>
    Speed,
    /// <summary><see cref="Engine.WrapMode"/>: what happens at the end of the animation.</summary>
    WrapMode,
    /// <summary>bool, true by default: clears the queue of waiting animations.</summary>
    ClearQueue,
    /// <summary>Action&lt;string&gt;: called with the name of the animation when it has ended, or is replaced by another one.</summary>
    ClipEndedCallback,
    /// <summary>string, output only: the animator sets this to the name of the animation that has been replaced.</summary>
    LastAnimationName
}
