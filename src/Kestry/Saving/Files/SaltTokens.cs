namespace Kestry.Saving.FileStorage;

/// <summary>
/// Salts for signatures and for the keys of encrypted preferences. Save files that were signed with other salts are
/// rejected, so never change the salts of a published app.
/// </summary>
public sealed class SaltTokens : SettingsAsset
{
    [Authored] private string _prefix = "";
    [Authored] private string _suffix = "";
    [Authored] private string _preferencesPrefix = "";
    [Authored] private string _preferencesSuffix = "";

    private static SaltTokens Tokens
    {
        get
        {
            if (Resources.Load<SaltTokens>("Saving/SaltTokens") is { } tokens) return tokens;
            Log.WarnOnce("\"Saving/SaltTokens\" not found: save files are signed without salts");
            return field ??= new SaltTokens();
        }
    }

    public static string Prefix => Tokens._prefix;
    public static string Suffix => Tokens._suffix;
    public static string PreferencesPrefix => Tokens._preferencesPrefix;
    public static string PreferencesSuffix => Tokens._preferencesSuffix;
}
