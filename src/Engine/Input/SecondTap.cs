using System.Runtime.CompilerServices;

namespace Engine;

/// <summary>Small children tap twice where once would do, or drum on a thing, and mean it once. Who waits to see what comes of it may want it again.</summary>
public static class SecondTap
{
    /// <summary>Until when a tap on it means the same. It keeps nothing that has gone, nor the place around that.</summary>
    private static readonly ConditionalWeakTable<object, StrongBox<double>> done = [];

    static SecondTap() => Statics.Resetting += done.Clear;

    /// <summary>Does what a tap on something asks for, unless one has just done it.</summary>
    public static void Once(object what, Action act)
    {
        var end = done.GetOrCreateValue(what);
        bool isDone = Clock.UnscaledTime < end.Value;
        end.Value = isDone ? TapRow.GoOn(end.Value) : TapRow.End;
        if (!isDone) act();
    }
}
