using System.Net.NetworkInformation;
using System.Threading;
using Kestry.Initialization;
using Kestry.Networking;

namespace Kestry.Configurations;

/// <summary>
/// The maker's servers, played by "tests/Servers" on this machine for those who try things out. They leave their address and their public key in the
/// user's data, and a game that joins them believes these two for one run.
/// </summary>
public static class DevelopmentServers
{
    private static Timer? s_watch;
    private static volatile bool s_areRunning;

    static DevelopmentServers() => Statics.Resetting += static () =>
    {
        s_watch?.Dispose();
        s_watch = null;
        AreInUse = false;
    };

    /// <summary>Beside the players' folders of all the maker's programs, not in one of them.</summary>
    public static string Folder { get; set; } = Path.Combine(Environment.GetFolderPath(Environment.SpecialFolder.LocalApplicationData, Environment.SpecialFolderOption.Create), "Kestry servers");

    internal static bool AreInUse { get; private set; }

    public static string AddressFile => Path.Combine(Folder, "Address.txt");
    public static string PublicKeyFile => Path.Combine(Folder, "PublicKey.xml");

    /// <summary>Before the modules start.</summary>
    public static void Connect()
    {
        if (!File.Exists(AddressFile) || !File.Exists(PublicKeyFile) || !Uri.TryCreate(File.ReadAllText(AddressFile).Trim(), UriKind.Absolute, out var address) || !address.IsLoopback)
        {
            Log.Warning("no servers were ever started on this machine: \"dotnet run --project tests/Servers\" does. The game plays without them");
            return;
        }
        Connect(address, File.ReadAllText(PublicKeyFile));
        Watch(address.Port);
    }

    /// <summary>Wherever they are.</summary>
    /// <param name="publicKey">Of whoever signs their documents.</param>
    public static void Connect(Uri address, string publicKey)
    {
        ArgumentNullException.ThrowIfNull(address);
        if (OnlineServices.Instance is not { } services || FrameworkSettings.Instance?.Get<ConfigurationsSettings>() is not { } settings) throw new InvalidOperationException("the content has no \"Online/Services\" or no \"Settings/Configurations\"");
        services.ProductionURL = services.DevelopmentURL = address.AbsoluteUri;
        services.PublicKey = publicKey;
        services.AccountsURL = address.AbsoluteUri + "accounts";
        services.AnalyticsURL = address.AbsoluteUri + "events";
        services.ContentHost = address.Authority + "/content";
        services.CreativesURL = address.AbsoluteUri + "creatives";
        services.StoreURL = address.AbsoluteUri + "pages";
        settings.IsOffline = false;
        AreInUse = true;
    }

    // While they run the game counts as online, whatever net the machine has. Where they end the plug is pulled.
    private static void Watch(int port)
    {
        s_areRunning = IsAnybodyAt(port);
        App.ReachabilitySource = static () => s_areRunning ? Reachability.LocalNetwork : Reachability.None;
        s_watch = new Timer(_ => CheckRunning(port), null, 1000, 1000);
    }

    internal static void CheckRunning(int port)
    {
        bool areRunning = IsAnybodyAt(port);
        if (areRunning == s_areRunning) return;
        s_areRunning = areRunning;
        FrameLoop.Post(KestryInternetReachability.Refresh);
    }

    private static bool IsAnybodyAt(int port) => IPGlobalProperties.GetIPGlobalProperties().GetActiveTcpListeners().Any(listener => listener.Port == port);
}
