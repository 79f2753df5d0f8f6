using System.Runtime.CompilerServices;
using System.Threading;

namespace Desktop.Tests;

/// <summary>
/// Waits for events that don't depend on game time, such as those of the sound server or the window system. Busy
/// machines need long.
/// </summary>
internal static class RealTimeWait
{
    private const int TimeoutSeconds = 60;

    public static void Until(Func<bool> condition, [CallerArgumentExpression(nameof(condition))] string expression = "")
    {
        if (SpinWait.SpinUntil(condition, TimeSpan.FromSeconds(TimeoutSeconds))) return;
        Assert.Fail($"Timed out after {TimeoutSeconds} s waiting for: {expression}");
    }
}
