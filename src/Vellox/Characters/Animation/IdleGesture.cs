using Kestry.Animations;

namespace Kestry.Characters;

/// <summary>Short gestures that every character can play in addition to its current animation.</summary>
/// <remarks>The animator identifies each gesture by its value, so the order must not change.</remarks>
public enum IdleGesture { LookAround, ShakeMane, Wave, Giggle }

public static class IdleGestures
{
    private static readonly AnimatorParameter s_trigger = new("IdleReactionTrigger"), s_index = new("IdleBreak");

    public static void PlayGesture(this Animator body, IdleGesture gesture)
    {
        ArgumentNullException.ThrowIfNull(body);
        body.SetInt(s_index, (int)gesture);
        body.SetTrigger(s_trigger);
    }
}
