using Kestry.Debugging;
using Kestry.Metadata;

namespace Kestry.Configurations;

/// <summary>The version of a document, which is defined in its block "Metadata".</summary>
public sealed class Metadata
{
    public const string BlockKey = "Metadata";
    private const string VersionKey = "Version", SdkVersionKey = "SdkVersion";

    private static readonly Version s_default = new(0, 0);

    private static readonly Dictionary<string, string> s_typeToModuleNameMap = new()
    {
        ["ABTestConfiguration"] = "com.kestry.abtest",
        ["AmplitudeConfiguration"] = "com.kestry.analytics.amplitude",
        ["AdvertisementHelperConfiguration"] = "AdvertisementHelper",
        ["AgeGateConfiguration"] = "com.kestry.age-gates",
        ["KestryNetworkConfiguration"] = "com.kestry.kestrynetwork",
        ["KestryNetworkDistributionConfiguration"] = "com.kestry.kestrynetwork",
        ["KestryNetworkCreativesConfiguration"] = "com.kestry.kestrynetwork.crosspromotion",
        ["KestryNetworkHubButtonConfiguration"] = "com.kestry.kestrynetwork.hub",
        ["KestryNetworkHubCampaignConfiguration"] = "com.kestry.kestrynetwork.hub",
        ["KestryNetworkHubLayoutConfiguration"] = "com.kestry.kestrynetwork.hub",
        ["KestryTelemetryWrapperConfiguration"] = "com.kestry.analytics",
        ["KestryUIConfiguration"] = "com.kestry.ui",
        ["ConfigurationManagerConfiguration"] = "com.kestry.configurations",
        ["DataServerClientConfiguration"] = "com.kestry.configurations",
        ["CreditsConfiguration"] = "com.kestry.settings",
        ["HelpAndFaqConfiguration"] = "com.kestry.settings",
        ["HelpConfiguration"] = "com.kestry.settings",
        ["PrivacyPolicyConfiguration"] = "com.kestry.settings",
        ["SettingsConfiguration"] = "com.kestry.settings",
        ["UserAgreementConfiguration"] = "com.kestry.settings",
        ["CrossPromoConfiguration"] = "com.kestry.kestrynetwork.drawer",
        ["LegalPopupConfiguration"] = "com.kestry.legal",
        ["LocalizationConfiguration"] = "com.kestry.localization",
        ["LocalizationManagerConfiguration"] = "com.kestry.localization",
        ["OverridesConfiguration"] = "com.kestry.localization",
        ["NativeWebViewConfiguration"] = "com.kestry.web-views",
        ["PathsConfiguration"] = "com.kestry.downloads",
        ["StructureConfiguration"] = "com.kestry.downloads",
        ["RateThisAppConfiguration"] = "com.kestry.ratings",
        ["SaveManagerConfiguration"] = "com.kestry.saving",
        ["UpdatesConfiguration"] = "com.kestry.updates",
        ["ValidatedTimeConfiguration"] = "com.kestry.ntp"
    };

    private Version _version = s_default;

    /// <summary>Raised with the old and the new version.</summary>
    /// <remarks>The first version that is loaded does not count as a change.</remarks>
    public event Action<Version, Version>? VersionChanged;

    public Version Version { get => _version; set => SetVersion(value); }

    public void SetVersion(Version version)
    {
        ArgumentNullException.ThrowIfNull(version);
        if (version == _version) return;
        var previous = _version;
        _version = version;
        if (previous != s_default) Guard.Raise(VersionChanged, previous, version);
    }

    public void Load(Hashtable? content)
    {
        if (content?[BlockKey] is Hashtable block && block[VersionKey] is string { Length: > 0 } text)
            SetVersion(Version.TryParse(text, out var version) ? version : new Version(0, 0, 0));
    }

    // ---- For tools that write documents ----

    public static Hashtable CreateHashtable(Type type)
    {
        var block = new Hashtable();
        if (GetSdkVersion(type) is { Value.Length: > 0 } sdk) block[SdkVersionKey] = sdk.ToString();
        block[VersionKey] = GetModuleVersion(type)?.ToString() ?? "0";
        return block;
    }

    public static SerializableVersion? GetSdkVersion(Type type) => GetModuleMetadata(type)?.SdkVersion;
    public static SerializableVersion? GetModuleVersion(Type type) => GetModuleMetadata(type)?.Version;

    public static ModuleMetadata? GetModuleMetadata(Type type) =>
        GetModuleName(type) is { Length: > 0 } name ? ProjectMetadata.Instance?.GetModuleMetadata(name) : null;

    /// <summary>Returns the name of the module that a configuration belongs to.</summary>
    public static string? GetModuleName(Type type)
    {
        if (!type.IsSubclassOf(typeof(DynamicConfiguration)))
            throw new ArgumentException($"{type.Name} is not a subclass of {nameof(DynamicConfiguration)}.");
        if (s_typeToModuleNameMap.TryGetValue(type.Name, out var name)) return name;
        Tracewell.LogErrorFormat(nameof(Metadata), "Unable to locate module name \"{0}\" in the type-to-module-name-map.", type.Name);
        return null;
    }
}
