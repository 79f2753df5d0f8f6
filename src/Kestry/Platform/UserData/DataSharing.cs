using Kestry.Utilities;

namespace Kestry.UserData;

/// <summary>
/// Decides when data about the player may be sent to the publisher's servers: the ID, the account, analytics events,
/// and downloads of ads.
/// </summary>
public static class DataSharing
{
    private const double CheckInterval = 0.5;

    private static Action? s_waiting;
    private static double s_nextCheck;

    static DataSharing() =>
        Statics.Resetting += static () => (IsOnHold, s_waiting, s_nextCheck) = (static () => false, null, 0);

    /// <summary>
    /// While this returns true, the data stays on the device. The game waits until a parent has confirmed the legal
    /// notice.
    /// </summary>
    /// <remarks>Don't call this in each frame, because it may have to look up texts and saved values.</remarks>
    public static Func<bool> IsOnHold { get; set; } = static () => false;

    /// <summary>Calls the action as soon as data may be sent. If it already may, calls it immediately.</summary>
    public static void WhenAllowed(Action action)
    {
        if (!IsOnHold())
        {
            Guard.Raise(action);
            return;
        }
        if (s_waiting is null) UpdateRunner.UpdateCallback += Check;
        s_waiting += action;
    }

    private static void Check()
    {
        if (Clock.UnscaledTime < s_nextCheck) return;
        s_nextCheck = Clock.UnscaledTime + CheckInterval;
        if (IsOnHold()) return;
        UpdateRunner.UpdateCallback -= Check;
        var actions = s_waiting;
        s_waiting = null;
        Guard.Raise(actions);
    }
}
