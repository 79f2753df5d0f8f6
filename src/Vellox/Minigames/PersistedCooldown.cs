using System.Globalization;
using Kestry.Saving;

namespace Kestry.Vellox.Minigames;

/// <summary>
/// Saves the time at which a cooldown ends, so that the cooldown continues after a restart of the game.
/// </summary>
internal static class PersistedCooldown
{
    public static void Save(string key, DateTime end)
    {
        if (!SaveManager.IsInstanceNull)
            SaveManager.Instance.Save(key, end.ToString("o", CultureInfo.InvariantCulture));
    }

    /// <summary>Returns the saved end of the cooldown.</summary>
    /// <remarks>If it is missing or unreadable, the cooldown counts as over.</remarks>
    /// <param name="maxSeconds">Maximum number of seconds that the cooldown can still last. 0 for no limit.</param>
    public static DateTime Load(string key, double maxSeconds)
    {
        if (SaveManager.IsInstanceNull) return default;
        var text = SaveManager.Instance.Load(key, "");
        bool isDate = DateTime.TryParse(text, CultureInfo.InvariantCulture, DateTimeStyles.RoundtripKind, out var end);
        if (!isDate) return Clock.UtcNow;
        // If the saved end is later than this, the device's clock was wrong when the end was saved.
        var latest = Clock.UtcNow.AddSeconds(maxSeconds);
        if (end <= latest || maxSeconds <= 0) return end;
        Save(key, latest);
        return latest;
    }
}
