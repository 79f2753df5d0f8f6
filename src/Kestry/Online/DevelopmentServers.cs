using System.Net.NetworkInformation;
using System.Threading;
using Kestry.Initialization;
using Kestry.Networking;

namespace Kestry.Configurations;

/// <summary>
/// Connects the game to local servers that replace those of the publisher during development ("tests/Servers").
/// </summary>
/// <remarks>The game has to connect to these servers again in each session.</remarks>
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

    /// <summary>
    /// The folder in which the local development servers save their address and their public key. It is next to the
    /// data folders of the publisher's apps, not inside one of them.
    /// </summary>
    public static string Folder { get; set; } = Path.Combine(DataFolder, "Kestry servers");

    internal static bool AreInUse { get; private set; }

    private static string DataFolder => Environment.GetFolderPath(
        Environment.SpecialFolder.LocalApplicationData, Environment.SpecialFolderOption.Create);

    public static string AddressFile => Path.Combine(Folder, "Address.txt");
    public static string PublicKeyFile => Path.Combine(Folder, "PublicKey.xml");

    /// <summary>Connects to the servers on this machine. Has to be called before the modules are initialized.</summary>
    public static void Connect()
    {
        if (ReadAddress() is not { } address)
        {
            Log.Warning("No development servers found, the game runs without them. Start them with \"dotnet run --project tests/Servers\"");
            return;
        }
        Connect(address, File.ReadAllText(PublicKeyFile));
        Watch(address.Port);
    }

    /// <summary>Returns null if the servers have not been started on this machine.</summary>
    private static Uri? ReadAddress()
    {
        if (!File.Exists(AddressFile) || !File.Exists(PublicKeyFile)) return null;
        var text = File.ReadAllText(AddressFile).Trim();
        return Uri.TryCreate(text, UriKind.Absolute, out var address) && address.IsLoopback ? address : null;
    }

    /// <summary>
    /// Replaces the publisher's servers with development servers, which may also run on another machine.
    /// </summary>
    /// <param name="publicKey">The key that verifies the signatures of the development servers.</param>
    public static void Connect(Uri address, string publicKey)
    {
        ArgumentNullException.ThrowIfNull(address);
        var services = OnlineServices.Instance;
        var settings = FrameworkSettings.Instance?.Get<ConfigurationsSettings>();
        if (services is null || settings is null)
            throw new InvalidOperationException("The content has no \"Online/Services\" or no \"Settings/Configurations\".");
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

    // The game counts as online while the development servers are running, even if the machine has no network. When
    // they are stopped, it counts as offline.
    private static void Watch(int port)
    {
        s_areRunning = IsPortInUse(port);
        App.ReachabilitySource = static () => s_areRunning ? Reachability.LocalNetwork : Reachability.None;
        s_watch = new Timer(_ => CheckRunning(port), null, 1000, 1000);
    }

    internal static void CheckRunning(int port)
    {
        bool areRunning = IsPortInUse(port);
        if (areRunning == s_areRunning) return;
        s_areRunning = areRunning;
        FrameLoop.Post(KestryInternetReachability.Refresh);
    }

    private static bool IsPortInUse(int port) =>
        IPGlobalProperties.GetIPGlobalProperties().GetActiveTcpListeners().Any(listener => listener.Port == port);
}
