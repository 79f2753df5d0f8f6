using Kestry.Purchasing;

namespace Kestry.KestryNetwork;

/// <summary>Countries by how the maker talks to them.</summary>
public static class PlayerDefinition
{
    private const string Others = "TROW";

    private static readonly (string Countries, string Tier)[] s_tiers = [("US", "T1US"), ("AU,CA,GB", "T1EN"), ("DE,FR,IT", "T1EU"), ("CN,HK,MO,TW", "T1ZH")];

    public static string CountryTierByLocale() =>
        StoreLocalization.Locale.CountryCode is { Length: > 0 } country && Array.Find(s_tiers, tier => tier.Countries.Contains(country, StringComparison.Ordinal)).Tier is { } tier ? tier : Others;
}

/// <summary>Players by what they have spent. What lies between two of these counts as nothing.</summary>
public static class RevenueDefinition
{
    private static readonly (string Name, float Least, float Most)[] s_categories = [("P00", 0, 0), ("P01", 0.01f, 9.99f), ("P10", 10, 19.99f), ("P20", 20, 29.99f), ("P30", 30, float.MaxValue)];

    public static string GetPlayerSpendingTier(float totalSpent) => s_categories.FirstOrDefault(category => category.Least <= totalSpent && totalSpent <= category.Most, s_categories[0]).Name;
}
