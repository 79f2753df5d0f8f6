using System.Runtime.CompilerServices;

namespace Engine;

/// <summary>
/// Ignores repeated taps on the same control for a moment. Small children often tap twice or drum on a button where one
/// tap would do.
/// </summary>
/// <remarks>
/// After a short pause, the control reacts to taps again, because players who have seen the result may want to repeat
/// the action.
/// </remarks>
public static class TapDebounce
{
    /// <summary>
    /// The unscaled time until which further taps on an object are ignored. Keys are held weakly, so destroyed objects
    /// and their scenes can be collected.
    /// </summary>
    private static readonly ConditionalWeakTable<object, StrongBox<double>> s_endTimes = [];

    static TapDebounce() => Statics.Resetting += s_endTimes.Clear;

    /// <summary>Returns whether the player has already tapped this object a moment ago.</summary>
    /// <remarks>Further taps on it should then be ignored.</remarks>
    public static bool IsActiveFor(object target) =>
        s_endTimes.TryGetValue(target, out var end) && Clock.UnscaledTime < end.Value;

    /// <summary>Runs the action of a tap on an object, unless another tap on the same object has just run it.</summary>
    public static void Once(object target, Action action)
    {
        bool isRepeated = IsActiveFor(target);
        var end = s_endTimes.GetOrCreateValue(target);
        end.Value = isRepeated ? TapSeries.NextEnd : TapSeries.End;
        if (!isRepeated) action();
    }
}
