using Kestry.Animations;

namespace Kestry.Characters;

/// <summary>Little things that everybody can do, whatever the rest of the body is at.</summary>
public enum Break { LookAround, ShakeMane, Wave, Giggle }

public static class Breaks
{
    private static readonly AnimatorParameter _trigger = new("IdleReactionTrigger"), _which = new("IdleBreak");

    public static void Take(this Animator body, Break what)
    {
        ArgumentNullException.ThrowIfNull(body);
        body.SetInt(_which, (int)what);
        body.SetTrigger(_trigger);
    }
}
