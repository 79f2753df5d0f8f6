using System.Runtime.CompilerServices;

namespace Engine;

/// <summary>Small children tap twice where once would do, or drum on a thing, and mean it once. Who waits to see what comes of it may want it again.</summary>
public static class TapDebounce
{
    /// <summary>Until when a tap on it means the same. It keeps nothing that has gone, nor the place around that.</summary>
    private static readonly ConditionalWeakTable<object, StrongBox<double>> done = [];

    static TapDebounce() => Statics.Resetting += done.Clear;

    /// <summary>A tap has just done what it asked for, and the next one would mean the same.</summary>
    public static bool IsActiveFor(object what) => done.TryGetValue(what, out var end) && Clock.UnscaledTime < end.Value;

    /// <summary>Does what a tap on something asks for, unless one has just done it.</summary>
    public static void Once(object what, Action act)
    {
        bool isDone = IsActiveFor(what);
        var end = done.GetOrCreateValue(what);
        end.Value = isDone ? TapSeries.Extend(end.Value) : TapSeries.End;
        if (!isDone) act();
    }
}
