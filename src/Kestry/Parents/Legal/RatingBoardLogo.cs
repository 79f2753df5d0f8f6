using Kestry.Configurations;
using Kestry.Extensions;
using Kestry.Serialization.Json;

namespace Kestry.Legal;

/// <summary>The mark of the board that has said for which age the game is. A document holds it as a JSON text of its own.</summary>
public abstract class RatingBoardLogo
{
    public bool Show { get; private set; } = true;
    public bool CanTap { get; private set; } = true;
    /// <summary>The board's page about the game.</summary>
    public string Url { get; private set; } = "";
    public bool UseAgeGate { get; private init; } = true;

    /// <summary>The usual one where the document has none, or one that cannot be read.</summary>
    internal static T Read<T>(JsonFile document, string key) where T : RatingBoardLogo, new()
    {
        var usual = new T();
        if (document.Read(key, "") is not { Length: > 0 } json) return usual;
        if (KestryJson.JSONDecode(json) is not Hashtable table)
        {
            Log.WarnOnce($"document \"{document.FileKey}\": the text of \"{key}\" is no JSON table; the usual one counts");
            return usual;
        }
        return new T
        {
            Show = table.GetValue(nameof(Show), usual.Show), CanTap = table.GetValue(nameof(CanTap), usual.CanTap),
            Url = table.GetValue(nameof(Url), usual.Url) ?? "", UseAgeGate = table.GetValue(nameof(UseAgeGate), usual.UseAgeGate)
        };
    }
}
