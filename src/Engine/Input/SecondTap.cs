namespace Engine;

/// <summary>Small children tap twice where once would do, or drum on it, and mean one thing. Who looks what has come of it may want another.</summary>
public static class SecondTap
{
    private static readonly List<(object What, Vector2 Place, double End)> done = [];

    static SecondTap() => Statics.Resetting += done.Clear;

    /// <summary>Does what a tap on something asks for, unless a tap there has just done it.</summary>
    public static void Once(object what, Action act)
    {
        done.RemoveAll(static deed => Clock.UnscaledTime >= deed.End);
        int again = done.FindIndex(deed => ReferenceEquals(deed.What, what) && TapRow.IsNear(deed.Place));
        if (again >= 0)
        {
            done[again] = done[again] with { End = TapRow.GoOn(done[again].End) };
            return;
        }
        done.Add((what, TapRow.Last.Place, TapRow.Last.End));
        act();
    }
}
