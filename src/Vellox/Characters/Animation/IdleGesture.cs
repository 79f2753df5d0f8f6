using Kestry.Animations;

namespace Kestry.Characters;

/// <summary>Little things that everybody can do, whatever the rest of the body is at.</summary>
public enum IdleGesture { LookAround, ShakeMane, Wave, Giggle }

public static class IdleGestures
{
    private static readonly AnimatorParameter _trigger = new("IdleReactionTrigger"), _which = new("IdleBreak");

    public static void PlayGesture(this Animator body, IdleGesture what)
    {
        ArgumentNullException.ThrowIfNull(body);
        body.SetInt(_which, (int)what);
        body.SetTrigger(_trigger);
    }
}
