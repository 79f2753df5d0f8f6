using Kestry.Saving;

namespace Kestry.Localization.Configurations;

/// <summary>Saves the language that the player has chosen.</summary>
public sealed class UserPreferences
{
    private static readonly string s_preferredLocaleKey =
        $"{typeof(UserPreferences).FullName}.{nameof(PreferredLocale)}";

    public Locale? PreferredLocale
    {
        get
        {
            if (SaveManager.IsInstanceNull) return null;
            var tag = SaveManager.Instance.Load(s_preferredLocaleKey, "");
            return tag is { Length: > 0 } ? Locale.Parse(tag) : null;
        }
        set => SaveManager.Instance.Save(s_preferredLocaleKey, value?.ID ?? "");
    }
}
