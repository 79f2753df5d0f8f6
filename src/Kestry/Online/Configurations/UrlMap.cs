namespace Kestry.Configurations;

/// <summary>An address in several variants, of which the program picks its own.</summary>
public abstract class UrlMap
{
    public const string DefaultKey = "DEFAULT", DefaultURL = "";

    /// <summary>In any letter case: "pt-br" is "pt-BR", too.</summary>
    public Dictionary<string, string> Map { get; } = new(StringComparer.OrdinalIgnoreCase);

    protected UrlMap() { }
    protected UrlMap(Hashtable? table) => Load(table);

    public string Url => GetUrl();

    /// <summary>Which variant this program wants.</summary>
    public abstract string GetKey();

    /// <summary>Takes the place of what was there. Empty addresses are none.</summary>
    public void Load(Hashtable? table)
    {
        Map.Clear();
        foreach (DictionaryEntry entry in table ?? [])
            if (entry is { Key: string { Length: > 0 } key, Value: string { Length: > 0 } url }) Map[key] = url;
    }

    public string GetUrl() => GetValue(GetKey()) ?? GetValue(DefaultKey) ?? DefaultURL;
    public string? GetValue(string key) => Map.GetValueOrDefault(key);
}

/// <summary>One for each store.</summary>
public sealed class PlatformSpecificUrl : UrlMap
{
    public static class Platforms
    {
        public const string Amazon = "AMAZON", GooglePlay = "GOOGLEPLAY", IOS = "IOS", TvOS = "TVOS", Samsung = "SAMSUNG";
    }

    public PlatformSpecificUrl() { }
    public PlatformSpecificUrl(Hashtable? table) : base(table) { }

    public override string GetKey() => Platforms.GooglePlay;
}

/// <summary>A named list out of a document.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public sealed class TitledList
{
    public ArrayList? Entries { get; set; }
    public string Name { get; set; }

    public TitledList(string? name, ArrayList? entries) => (Name, Entries) = (name ?? "", entries ?? []);
    public TitledList(Hashtable table) => (Name, Entries) = (table["Name"] as string ?? "", table["Entries"] as ArrayList);
}
