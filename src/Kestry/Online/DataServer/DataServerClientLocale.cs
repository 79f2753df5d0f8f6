using Kestry.Saving;

namespace Kestry.Configurations;

/// <summary>The country and region in which the data server has located this device.</summary>
public sealed class DataServerClientLocale
{
    private const string CountryKey = "LastKnownCountryCode", RegionKey = "LastKnownRegionCode";

    private string _countryCode = "";
    private string _regionCode = "";

    public string CountryCode
    {
        get => _countryCode = LoadCode(_countryCode, CountryKey);
        set => SaveCode(ref _countryCode, value, CountryKey);
    }

    public string RegionCode
    {
        get => _regionCode = LoadCode(_regionCode, RegionKey);
        set => SaveCode(ref _regionCode, value, RegionKey);
    }

    public static bool IsUnknownCountryCode(string countryCode) => countryCode == CountryCodes.Unknown;
    public static bool IsGDPRComplianceRequired(string countryCode) => CountryCodes.GDPR.Contains(countryCode);
    public static bool IsGdprComplianceRequired(IEnumerable<string> countryCodes) =>
        countryCodes.Any(IsGDPRComplianceRequired);

    private static string LoadCode(string code, string key)
    {
        if (code is not ("" or CountryCodes.Unknown)) return code;
        if (SaveManager.IsInstanceNull) return CountryCodes.Unknown;
        var saved = SaveManager.Instance.Load(key, CountryCodes.Unknown);
        return string.IsNullOrEmpty(saved) ? CountryCodes.Unknown : saved;
    }

    private static void SaveCode(ref string code, string? value, string key)
    {
        if (string.IsNullOrEmpty(value)) value = CountryCodes.Unknown;
        if (value != code && !SaveManager.IsInstanceNull) SaveManager.Instance.Save(key, value);
        code = value;
    }
}

public static class CountryCodes
{
    public const string Unknown = "XX", Wildcard = "*";

    /// <summary>Countries and territories in which the GDPR applies.</summary>
    public static readonly IReadOnlyList<string> GDPR =
    [
        "AT", "BE", "BG", "CY", "CZ", "DE", "DK", "EE", "ES", "FI", "FR", "GB", "GR", "HR", "HU", "IE", "IT", "LT", "LU", "LV", "MT", "NL", "PL", "PT", "RO", "SE", "SI", "SK",
        "GF", "GP", "ME", "MF", "MQ", "RE", "YT", "AX", "GI", "AI", "AW", "BL", "BM", "CW", "FK", "GL", "GS", "IO", "KY", "MS", "NC", "PF", "PM", "PN", "SH", "SX", "TC", "TF",
        "VG", "WF", "AD", "LI", "MC", "SM", "VA", "GG", "JE"
    ];
}
