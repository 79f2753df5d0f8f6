namespace Kestry.Saving.FileStorage;

/// <summary>
/// The words that go into signatures and names of saved things. Files made with other ones are refused, so a product keeps its own for ever.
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
            Log.WarnOnce("there is no \"Saving/SaltTokens\": save files are signed without them");
            return field ??= new SaltTokens();
        }
    }

    public static string Prefix => Tokens._prefix;
    public static string Suffix => Tokens._suffix;
    public static string PreferencesPrefix => Tokens._preferencesPrefix;
    public static string PreferencesSuffix => Tokens._preferencesSuffix;
}
