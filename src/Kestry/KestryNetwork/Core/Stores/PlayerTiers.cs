using Kestry.Purchasing;

namespace Kestry.KestryNetwork;

/// <summary>Assigns the player's country to a marketing tier.</summary>
public static class PlayerDefinition
{
    private const string RestOfWorld = "TROW";

    private static readonly (string Countries, string Tier)[] s_tiers =
        [("US", "T1US"), ("AU,CA,GB", "T1EN"), ("DE,FR,IT", "T1EU"), ("CN,HK,MO,TW", "T1ZH")];

    public static string CountryTierByLocale()
    {
        if (StoreLocalization.Locale.CountryCode is not { Length: > 0 } country) return RestOfWorld;
        foreach (var (countries, tier) in s_tiers)
            if (countries.Contains(country, StringComparison.Ordinal)) return tier;
        return RestOfWorld;
    }
}

/// <summary>Groups players by the amount they have spent.</summary>
/// <remarks>Amounts that fall between two groups, such as 9.995, belong to the lowest group, P00.</remarks>
public static class RevenueDefinition
{
    private static readonly (string Name, float Min, float Max)[] s_categories =
        [("P00", 0, 0), ("P01", 0.01f, 9.99f), ("P10", 10, 19.99f), ("P20", 20, 29.99f), ("P30", 30, float.MaxValue)];

    public static string GetPlayerSpendingTier(float totalSpent)
    {
        foreach (var (name, min, max) in s_categories)
            if (min <= totalSpent && totalSpent <= max) return name;
        return s_categories[0].Name;
    }
}
