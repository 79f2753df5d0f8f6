using System.Net.NetworkInformation;
using System.Threading.Tasks;
using Kestry.Patterns.Singleton;

namespace Kestry.Networking;

/// <summary>Whether the internet can be reached now. Developers can pretend that it cannot, or only now and then.</summary>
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
        // Comes on a thread of the system's. Listening to it begins with a socket, for which no picture waits.
        Task.Run(static () => NetworkChange.NetworkAvailabilityChanged += static (_, _) => FrameLoop.Post(Refresh));
    }

    /// <summary>The device says that it has changed.</summary>
    public static event Action<bool>? ReachabilityChanged;

    public static bool IsInternetReachable => FailRate < Dice.Value && (s_isInternetReachable || NetworkReachability != Reachability.None);

    /// <summary>How often, from 0 to 1, <see cref="IsInternetReachable"/> is to say no.</summary>
    public static float FailRate
    {
        get => Preferences.GetFloat(FailRateKey);
        set => Preferences.Set(FailRateKey, value);
    }

    /// <summary>Once set it stays, also in later runs, whatever the device has.</summary>
    public static Reachability NetworkReachability
    {
        get => Preferences.Has(NetworkStatusKey) ? (Reachability)Preferences.GetInt(NetworkStatusKey) : App.Reachability;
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

    /// <summary>The device reports.</summary>
    public void InternetIsReachableCallback(string isReachable)
    {
        bool isSo = isReachable == "true";
        if (isSo == s_isInternetReachable) return;
        s_isInternetReachable = isSo;
        Guard.Raise(ReachabilityChanged, isSo);
    }

    /// <summary>The net may be another one.</summary>
    public static void Refresh()
    {
        if (!IsInstanceNull) Instance.Report();
    }

    private void Report() => InternetIsReachableCallback(NetworkReachability == Reachability.None ? "false" : "true");
}
