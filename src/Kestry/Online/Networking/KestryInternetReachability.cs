using System.Net.NetworkInformation;
using System.Threading.Tasks;
using Kestry.Patterns.Singleton;

namespace Kestry.Networking;

/// <summary>Whether the internet can be reached.</summary>
/// <remarks>For tests, developers can simulate a missing or unreliable connection.</remarks>
[UnscaledTime]
public sealed class KestryInternetReachability : SingletonComponent<KestryInternetReachability>
{
    private const string FailRateKey = "KestryInternetReachability:FailRate", NetworkStatusKey = "KestryInternetReachability:NetworkStatus";

    private static bool s_isInternetReachable = true;

    static KestryInternetReachability()
    {
        Statics.Resetting += static () =>
        {
            s_isInternetReachable = true;
            ReachabilityChanged = null;
        };
        // Subscribing opens a socket. This is done on another thread, so that it does not delay a frame. The event is
        // not raised on the main thread, either.
        Task.Run(static () => NetworkChange.NetworkAvailabilityChanged += static (_, _) => FrameLoop.Post(Refresh));
    }

    /// <summary>Raised when the internet has become reachable or unreachable.</summary>
    /// <remarks>The parameter is true if it is reachable now.</remarks>
    public static event Action<bool>? ReachabilityChanged;

    public static bool IsInternetReachable =>
        FailRate < Dice.Value && (s_isInternetReachable || NetworkReachability != Reachability.None);

    /// <summary>Probability from 0 to 1 with which <see cref="IsInternetReachable"/> returns false.</summary>
    public static float FailRate
    {
        get => Preferences.GetFloat(FailRateKey);
        set => Preferences.Set(FailRateKey, value);
    }

    /// <summary>
    /// The type of the device's network connection. Developers can set another type, which is then used instead of the
    /// actual one, also in later sessions.
    /// </summary>
    public static Reachability NetworkReachability
    {
        get
        {
            if (!Preferences.Has(NetworkStatusKey)) return App.Reachability;
            return (Reachability)Preferences.GetInt(NetworkStatusKey);
        }
        set
        {
            Preferences.Set(NetworkStatusKey, (int)value);
            Instance.InternetIsReachableCallback(value == Reachability.None ? "false" : "true");
        }
    }

    public override void Initialize()
    {
        base.Initialize();
        s_isInternetReachable = false;
        Report();
    }

    public override void Clear()
    {
        base.Clear();
        StopAllTasks();
        ReachabilityChanged = null;
    }

    /// <summary>Called with "true" or "false" when the device reports whether the internet is reachable.</summary>
    public void InternetIsReachableCallback(string isReachable)
    {
        bool isNowReachable = isReachable == "true";
        if (isNowReachable == s_isInternetReachable) return;
        s_isInternetReachable = isNowReachable;
        Guard.Raise(ReachabilityChanged, isNowReachable);
    }

    /// <summary>Checks again whether the internet is reachable, for example because the network has changed.</summary>
    public static void Refresh()
    {
        if (!IsInstanceNull) Instance.Report();
    }

    private void Report() => InternetIsReachableCallback(NetworkReachability == Reachability.None ? "false" : "true");
}
