using Kestry.Attributes;
using Kestry.Patterns.Singleton;

namespace Kestry.Configurations;

/// <summary>Where the maker's servers stand, and how their answers are known to be theirs.</summary>
[ResourcePath("Online/Services")]
public sealed class OnlineServices : ScriptableSingleton<OnlineServices>
{
    /// <summary>Of the data server, ending with a slash.</summary>
    [Authored] public string ProductionURL { get; init; } = "";
    [Authored] public string DevelopmentURL { get; init; } = "";

    /// <summary>The half of the data server's RSA key that everybody may know, as XML. Without it no answer counts.</summary>
    [Authored] public string PublicKey { get; init; } = "";

    /// <summary>Tells the time. Empty: the device's clock has to do.</summary>
    [Authored] public string TimeServer { get; init; } = "";
}
