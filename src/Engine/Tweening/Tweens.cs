namespace Engine;

/// <summary>All tweens that live. What they do to one value counts in the order in which they were made.</summary>
public static class Tweens
{
    private static readonly List<Tween> alive = [];

    static Tweens() => Statics.Resetting += alive.Clear;

    // ---- Find: by what they were told to be called, or by their target ----

    /// <returns>How many there were.</returns>
    public static int Kill(object targetOrId, bool complete = false)
    {
        int count = 0;
        for (int i = 0, end = alive.Count; i < end; i++)
            if (IsMeant(alive[i], targetOrId))
            {
                alive[i].Kill(complete);
                count++;
            }
        return count;
    }

    public static int Complete(object targetOrId)
    {
        int count = 0;
        for (int i = 0, end = alive.Count; i < end; i++)
            if (IsMeant(alive[i], targetOrId) && !alive[i].IsComplete)
            {
                alive[i].Complete();
                count++;
            }
        return count;
    }

    private static bool IsMeant(Tween tween, object targetOrId) =>
        tween.IsAlive && !tween.IsPart && (ReferenceEquals(tween.Aimed, targetOrId) || ReferenceEquals(tween.GivenId, targetOrId) || targetOrId is string or ValueType && targetOrId.Equals(tween.GivenId));

    // ---- Values of any kind ----

    /// <summary>Hands each step's value to a call.</summary>
    public static Tween Value(float from, float to, float seconds, Action<float> step) => new ValueTween(null, seconds, () => new(from), v => step(v.X), new(to));

    public static Tween Value(Func<float> read, Action<float> write, float to, float seconds) => new ValueTween(null, seconds, () => new(read()), v => write(v.X), new(to));

    // ---- Steps ----

    internal static void Add(Tween made) => alive.Add(made);

    /// <summary>In the update phase.</summary>
    internal static void Step()
    {
        Step(isLate: false);
        alive.RemoveAll(static tween => !tween.IsAlive || tween.IsPart);
    }

    /// <summary>After the late updates, over whatever they have written.</summary>
    internal static void StepLate() => Step(isLate: true);

    private static void Step(bool isLate)
    {
        // Those that begin meanwhile have their first step in the next frame.
        for (int i = 0, count = alive.Count; i < count; i++)
            if (alive[i] is { IsAlive: true, IsPart: false } tween && tween.IsLate == isLate)
            {
                using var turn = new Clock.Turn(tween.IsReal);
                tween.Advance(Clock.Delta);
            }
    }
}
