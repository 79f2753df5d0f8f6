using System.Globalization;
using Kestry.Saving;

namespace Kestry.Vellox.Minigames;

/// <summary>The end of a rest, remembered beyond that of the program.</summary>
internal static class PersistedCooldown
{
    public static void Save(string key, DateTime moment)
    {
        if (!SaveManager.IsInstanceNull) SaveManager.Instance.Save(key, moment.ToString("o", CultureInfo.InvariantCulture));
    }

    /// <summary>What is missing or cannot be read is over.</summary>
    /// <param name="wholeRest">Seconds. The device's clock may have been wrong once: nobody waits longer than that from now.</param>
    public static DateTime Load(string key, double wholeRest)
    {
        if (SaveManager.IsInstanceNull) return default;
        if (!DateTime.TryParse(SaveManager.Instance.Load(key, ""), CultureInfo.InvariantCulture, DateTimeStyles.RoundtripKind, out var moment)) return Clock.UtcNow;
        var latest = Clock.UtcNow.AddSeconds(wholeRest);
        if (moment <= latest || wholeRest <= 0) return moment;
        Save(key, latest);
        return latest;
    }
}
