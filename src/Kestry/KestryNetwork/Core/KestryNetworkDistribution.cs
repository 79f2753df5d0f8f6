using Kestry.Configurations;
using Kestry.Serialization.Json;

namespace Kestry.KestryNetwork;

/// <summary>Remote configuration of the countries in which an app must not be promoted.</summary>
/// <remarks>All apps of a brand are blocked in the same countries.</remarks>
public sealed class KestryNetworkDistributionConfiguration : FilterableConfiguration
{
    private Dictionary<string, string?>? _appBrands;
    private Dictionary<string, HashSet<string>>? _blockedBrands;

    public override string Key => "KestryNetworkDistribution";

    public event Action<DynamicConfiguration>? OnDataServerError;

    public bool IsAppAvailable(string appCode, string countryCode)
    {
        if (_appBrands?.GetValueOrDefault(appCode) is not { Length: > 0 } brand) return true;
        var blockedCountries = _blockedBrands?.GetValueOrDefault(brand);
        return blockedCountries is null || !blockedCountries.Contains(countryCode);
    }

    protected override void LoadFromJsonFile(JsonFile document)
    {
        if (document is null || document.Values.Count == 0) return;
        if (document.GetObjectValue("APP_BRANDS", null) is Hashtable brands)
            _appBrands = ToDictionary(brands, static brand => brand as string);
        if (document.GetObjectValue("BRAND_BLOCKED", null) is Hashtable blocked)
            _blockedBrands = ToDictionary(blocked, ToCountries);
    }

    private static Dictionary<string, T> ToDictionary<T>(Hashtable table, Func<object?, T> convert) =>
        table.Cast<DictionaryEntry>().ToDictionary(static entry => (string)entry.Key, entry => convert(entry.Value));

    private static HashSet<string> ToCountries(object? codes) =>
        ((codes as ArrayList)?.OfType<string>() ?? []).ToHashSet();

    protected override void OnServerResponseError(DataServerRequest request)
    {
        base.OnServerResponseError(request);
        Guard.Raise(OnDataServerError, this);
    }
}

public static class KestryNetworkDistributionUtility
{
    private static KestryNetworkDistributionConfiguration? s_configuration;

    static KestryNetworkDistributionUtility() => Statics.Resetting += static () => s_configuration = null;

    /// <summary>Whether the app may be promoted in the player's country.</summary>
    public static bool IsAppAvailable(string appCode) =>
        s_configuration?.IsAppAvailable(appCode, DataServerClient.ClientCountryCode) != false;

    /// <param name="callback">
    /// Called when the server has responded, even with an error. Ignored if LoadConfiguration() was already called
    /// before.
    /// </param>
    public static void LoadConfiguration(Action<DynamicConfiguration> callback)
    {
        if (s_configuration is not null) return;
        s_configuration = DynamicConfiguration.Create<KestryNetworkDistributionConfiguration>();
        s_configuration.ServerResponseReceived += callback;
        s_configuration.OnDataServerError += callback;
        s_configuration.Load();
    }
}
