using Kestry.Attributes;
using Kestry.Patterns.Singleton;

namespace Kestry.Configurations;

/// <summary>The addresses of the publisher's servers, and the key that verifies the data server's signatures.</summary>
[ResourcePath("Online/Services")]
public sealed class OnlineServices : ScriptableSingleton<OnlineServices>
{
    /// <summary>Address of the data server, with a slash at the end.</summary>
    [Authored] public string ProductionURL { get; set; } = "";
    /// <summary>Has no effect: all queries are sent to <see cref="ProductionURL"/>.</summary>
    [Authored] public string DevelopmentURL { get; set; } = "";

    /// <summary>The data server's public RSA key, as XML.</summary>
    /// <remarks>Without it, all remote configurations from this server are rejected.</remarks>
    [Authored] public string PublicKey { get; set; } = "";

    /// <summary>Address of the account service, which stores save data. Remote configuration can override it.</summary>
    [Authored] public string AccountsURL { get; set; } = "";
    /// <summary>Address of the analytics service. Remote configuration can override it.</summary>
    [Authored] public string AnalyticsURL { get; set; } = "";

    /// <summary>The server for downloadable content: a host, optionally with a port and a folder.</summary>
    /// <remarks>If it is empty, nothing is downloaded.</remarks>
    [Authored] public string ContentHost { get; set; } = "";

    /// <summary>
    /// Address of a folder that describes the publisher's other apps. Its subfolder "prod" contains their images and
    /// videos. If the address is empty, no apps are promoted.
    /// </summary>
    [Authored] public string CreativesURL { get; set; } = "";

    /// <summary>Address of the web pages about the publisher's apps. If it is empty, no page is opened.</summary>
    [Authored] public string StoreURL { get; set; } = "";

    /// <summary>Address of the service that finds out which advertisement has led to the installation.</summary>
    [Authored] public string AttributionURL { get; set; } = "";
    /// <summary>ID of a project for tests.</summary>
    /// <remarks>Its requests go to the test environment of the service at <see cref="AttributionURL"/>.</remarks>
    [Authored] public string TestProjectID { get; set; } = "";

    /// <summary>Salt of the hash that verifies the ID lists of ad services.</summary>
    /// <remarks>The tools that create the lists use the same one.</remarks>
    [Authored] public string MasterKeySalt { get; set; } = "";

    /// <summary>Host name of the time server. If it is empty, the device's clock is used.</summary>
    [Authored] public string TimeServer { get; set; } = "";
}
