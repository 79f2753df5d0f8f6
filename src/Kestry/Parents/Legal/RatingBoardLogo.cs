using Kestry.Configurations;
using Kestry.Extensions;
using Kestry.Serialization.Json;

namespace Kestry.Legal;

/// <summary>Settings for the logo of the board that has rated the game for an age group.</summary>
/// <remarks>They are part of the remote configuration.</remarks>
public abstract class RatingBoardLogo
{
    public bool Show { get; private set; } = true;
    public bool CanTap { get; private set; } = true;
    /// <summary>The page about this game on the rating board's website.</summary>
    public string Url { get; private set; } = "";
    public bool UseAgeGate { get; private init; } = true;

    /// <summary>Reads the logo from a string with JSON in the remote configuration.</summary>
    /// <remarks>Returns default values if this string is missing or invalid.</remarks>
    internal static T Read<T>(JsonFile document, string key) where T : RatingBoardLogo, new()
    {
        var defaults = new T();
        if (document.Read(key, "") is not { Length: > 0 } json) return defaults;
        if (KestryJson.JSONDecode(json) is not Hashtable table)
        {
            Log.WarnOnce($"document \"{document.FileKey}\": the string \"{key}\" does not contain a JSON object, so the default values are used");
            return defaults;
        }
        return new T
        {
            Show = table.GetValue(nameof(Show), defaults.Show), CanTap = table.GetValue(nameof(CanTap), defaults.CanTap),
            Url = table.GetValue(nameof(Url), defaults.Url) ?? "", UseAgeGate = table.GetValue(nameof(UseAgeGate), defaults.UseAgeGate)
        };
    }
}
