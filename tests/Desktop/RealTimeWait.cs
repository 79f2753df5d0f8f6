using System.Threading;

namespace Desktop.Tests;

/// <summary>For what happens in its own time, such as sound and the window system. A busy machine takes long.</summary>
internal static class RealTimeWait
{
    private const int Seconds = 60;

    public static void Until(Func<bool> isSo)
    {
        if (!SpinWait.SpinUntil(isSo, TimeSpan.FromSeconds(Seconds))) Assert.Fail($"it did not happen within {Seconds} s");
    }
}
