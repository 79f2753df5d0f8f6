namespace Engine;

/// <summary>
/// Updates all tweens, in the order of their creation: if several change the same value, the one that was created last
/// wins.
/// </summary>
public static class Tweens
{
    private static readonly List<Tween> s_alive = [];

    static Tweens() => Statics.Resetting += s_alive.Clear;

    // ---- Control by target or ID ----

    /// <returns>The number of tweens that were killed.</returns>
    public static int Kill(object targetOrId, bool complete = false)
    {
        int count = 0;
        for (int i = 0, end = s_alive.Count; i < end; i++)
            if (Matches(s_alive[i], targetOrId))
            {
                s_alive[i].Kill(complete);
                count++;
            }
        return count;
    }

    public static int Complete(object targetOrId)
    {
        int count = 0;
        for (int i = 0, end = s_alive.Count; i < end; i++)
            if (Matches(s_alive[i], targetOrId) && !s_alive[i].IsComplete)
            {
                s_alive[i].Complete();
                count++;
            }
        return count;
    }

    private static bool Matches(Tween tween, object targetOrId)
    {
        if (!tween.IsAlive || tween.IsInSequence) return false;
        if (ReferenceEquals(tween.TargetObject, targetOrId) || ReferenceEquals(tween.GivenId, targetOrId)) return true;
        return targetOrId is string or ValueType && targetOrId.Equals(tween.GivenId);
    }

    // ---- Numbers ----

    /// <summary>Animates a number, and passes it to a callback in every update.</summary>
    public static Tween Value(float from, float to, float seconds, Action<float> write) =>
        new ValueTween(null, seconds, () => from, write, to);

    public static Tween Value(Func<float> read, Action<float> write, float to, float seconds) =>
        new ValueTween(null, seconds, read, write, to);

    // ---- Update ----

    internal static void Add(Tween tween) => s_alive.Add(tween);

    /// <summary>Runs at the end of the update phase.</summary>
    internal static void Step()
    {
        Step(isLate: false);
        s_alive.RemoveAll(static tween => !tween.IsAlive || tween.IsInSequence);
    }

    /// <summary>
    /// Runs after all <c>LateUpdate</c> callbacks, so that late tweens override what those have written.
    /// </summary>
    internal static void StepLate() => Step(isLate: true);

    private static void Step(bool isLate)
    {
        // Read the count only once, so that this loop does not update tweens that are created while it is running.
        for (int i = 0, count = s_alive.Count; i < count; i++)
            if (s_alive[i] is { IsAlive: true, IsInSequence: false } tween && tween.IsLate == isLate)
            {
                using var turn = new Clock.Scope(tween.UsesUnscaledTime);
                tween.Advance(Clock.Delta);
            }
    }
}
