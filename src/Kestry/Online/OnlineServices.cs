using Kestry.Attributes;
using Kestry.Patterns.Singleton;

namespace Kestry.Configurations;

/// <summary>Where the maker's servers stand, and how their answers are known to be theirs.</summary>
[ResourcePath("Online/Services")]
public sealed class OnlineServices : ScriptableSingleton<OnlineServices>
{
    /// <summary>Of the data server, ending with a slash.</summary>
    [Authored] public string ProductionURL { get; set; } = "";
    [Authored] public string DevelopmentURL { get; set; } = "";

    /// <summary>The half of the data server's RSA key that everybody may know, as XML. Without it no answer counts.</summary>
    [Authored] public string PublicKey { get; set; } = "";

    /// <summary>Of the account service, which keeps saved games, and of the analytics, unless their documents name others.</summary>
    [Authored] public string AccountsURL { get; set; } = "";
    [Authored] public string AnalyticsURL { get; set; } = "";

    /// <summary>Where content is downloaded from: a host, perhaps with a port and a folder. Empty: nothing is.</summary>
    [Authored] public string ContentHost { get; set; } = "";

    /// <summary>The folder of what is shown of the maker's other programs, with the pictures and films in "prod". Empty: there are none.</summary>
    [Authored] public string CreativesURL { get; set; } = "";

    /// <summary>Shows the pages of the maker's programs. Empty: no page opens.</summary>
    [Authored] public string StoreURL { get; set; } = "";

    /// <summary>Knows which advertisement has brought a player, and the program that only tries it out.</summary>
    [Authored] public string AttributionURL { get; set; } = "";
    [Authored] public string TestProjectID { get; set; } = "";

    /// <summary>Shared with those who make the lists of ids that some services of others need.</summary>
    [Authored] public string MasterKeySalt { get; set; } = "";

    /// <summary>Tells the time. Empty: the device's clock has to do.</summary>
    [Authored] public string TimeServer { get; set; } = "";
}
