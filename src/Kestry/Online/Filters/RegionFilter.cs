namespace Kestry.Configurations;

/// <summary>Replaces values of a remote configuration in certain countries and regions.</summary>
/// <remarks>The data server determines where the device is.</remarks>
public sealed class RegionFilter : ConfigurationFilter
{
    protected override bool AreRequirementsMet(Hashtable entry)
    {
        var regions = entry["Regions"] as ArrayList;
        if (entry["Countries"] is not ArrayList countries) return false;
        if (countries.Contains(CountryCodes.Wildcard)) return true;
        var country = DataServerClient.ClientCountryCode;
        if (DataServerClientLocale.IsUnknownCountryCode(country) || !countries.Contains(country)) return false;
        if (regions is not { Count: > 0 } || regions.Contains(CountryCodes.Wildcard)) return true;
        return regions.Contains(DataServerClient.ClientRegionCode);
    }
}
