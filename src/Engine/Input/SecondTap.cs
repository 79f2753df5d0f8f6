namespace Engine;

/// <summary>Small children tap twice where once would do, or drum on a thing, and mean it once. Who waits to see what comes of it may want it again.</summary>
public static class SecondTap
{
    /// <summary>Until when a tap on it means the same.</summary>
    private static readonly Dictionary<object, double> done = new(ReferenceEqualityComparer.Instance);

    static SecondTap() => Statics.Resetting += done.Clear;

    /// <summary>Does what a tap on something asks for, unless one has just done it.</summary>
    public static void Once(object what, Action act)
    {
        foreach (var (old, end) in done)
            if (Clock.UnscaledTime >= end) done.Remove(old);
        bool isDone = done.TryGetValue(what, out double until);
        done[what] = isDone ? TapRow.GoOn(until) : TapRow.End;
        if (!isDone) act();
    }
}
