using Kestry.Serialization.Json;

namespace Kestry.Localization;

/// <summary>Reads tables such as {"QUIT": "Quit"} from folders that are named after the language tag.</summary>
public sealed class JsonContentProvider : FileContentProvider
{
    protected override string PathOf(Locale locale, string? fileName) => $"Configs/Localization/{locale.ID}/{fileName}";

    protected override IEnumerable<(string, string)> Read(string text, ContentFile file)
    {
        if (KestryJson.JSONDecode(text, file.ToString()) is not Hashtable table)
            throw new FormatException(KestryJson.DescribeError(text));
        return from DictionaryEntry entry in table
            where entry.Value is string
            select ((string)entry.Key, (string)entry.Value!);
    }
}
