namespace Kestry.Animations;

/// <summary>Options for playing an animation with a <see cref="KestryAnimator"/>.</summary>
/// <remarks>The summary of each option ends with the type of its value.</remarks>
public enum AnimationParameters
{
    /// <summary>Blends into the animation immediately, regardless of the transitions in the controller.</summary>
    /// <remarks>Type: bool.</remarks>
    Crossfade,
    /// <summary>Duration of <see cref="Crossfade"/> in seconds. Type: float.</summary>
    CrossfadeDuration,
    /// <summary>Waits until the current animation has ended. Type: bool.</summary>
    Queue,
    /// <summary>A factor for the speed of this animation and of all that follow. Type: float.</summary>
    Speed,
    /// <summary>What happens at the end of the animation. Type: <see cref="Engine.WrapMode"/>.</summary>
    WrapMode,
    /// <summary>Clears the queue of waiting animations. Type: bool, true by default.</summary>
    ClearQueue,
    /// <summary>Called with the name of the animation when it has ended, or is replaced by another one.</summary>
    /// <remarks>Type: Action&lt;string&gt;.</remarks>
    ClipEndedCallback,
    /// <summary>Output only: the animator sets this to the name of the animation that has been replaced.</summary>
    /// <remarks>Type: string.</remarks>
    LastAnimationName
}
