namespace Kestry.Animations;

/// <summary>What can be said about one play of a <see cref="KestryAnimator"/>, with the type of its value.</summary>
public enum AnimationParameters
{
    /// <summary>bool: it blends into the animation at once, whatever transition the controller has for it.</summary>
    Crossfade,
    /// <summary>float, seconds.</summary>
    CrossfadeDuration,
    /// <summary>bool: it waits until the present animation has ended.</summary>
    Queue,
    /// <summary>float; later plays begin with it, too.</summary>
    Speed,
    /// <summary><see cref="Engine.WrapMode"/></summary>
    WrapMode,
    /// <summary>bool, true unless it is given: what waits is forgotten.</summary>
    ClearQueue,
    /// <summary>Action&lt;string&gt;: is called with the animation's name when it has ended, or when another one takes its place.</summary>
    ClipEndedCallback,
    /// <summary>string: written by the animator, the animation that had to go.</summary>
    LastAnimationName
}
