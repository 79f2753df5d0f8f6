namespace Kestry.Configurations;

/// <summary>An address with several variants. Derived classes decide which one this app uses.</summary>
public abstract class UrlMap
{
    public const string DefaultKey = "DEFAULT", DefaultURL = "";

    protected UrlMap() { }
    protected UrlMap(Hashtable? table) => Load(table);

    /// <summary>Web addresses, each with a key such as a language.</summary>
    /// <remarks>Upper and lower case are the same: "pt-br" also finds "pt-BR".</remarks>
    public Dictionary<string, string> Map { get; } = new(StringComparer.OrdinalIgnoreCase);

    public string Url => GetUrl();

    /// <summary>
    /// Returns the key under which <see cref="Map"/> contains the web address for this app, for example the name of the
    /// app store.
    /// </summary>
    public abstract string GetKey();

    /// <summary>Replaces all web addresses by those in the table.</summary>
    /// <remarks>Addresses that are empty in the table are left out.</remarks>
    public void Load(Hashtable? table)
    {
        Map.Clear();
        foreach (DictionaryEntry entry in table ?? [])
            if (entry is { Key: string { Length: > 0 } key, Value: string { Length: > 0 } url }) Map[key] = url;
    }

    public string GetUrl() => GetValue(GetKey()) ?? GetValue(DefaultKey) ?? DefaultURL;
    public string? GetValue(string key) => Map.GetValueOrDefault(key);
}

/// <summary>An address with a variant for each app store.</summary>
public sealed class PlatformSpecificUrl : UrlMap
{
    public static class Platforms
    {
        public const string Amazon = "AMAZON", GooglePlay = "GOOGLEPLAY", IOS = "IOS", TvOS = "TVOS", Samsung = "SAMSUNG";
    }

    public PlatformSpecificUrl() { }
    public PlatformSpecificUrl(Hashtable? table) : base(table) { }

    public override string GetKey() => Platforms.GooglePlay; // this app uses these addresses on all platforms
}

/// <summary>A list in a JSON document, together with its name.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class TitledList
{
    public TitledList(string? name, ArrayList? entries) => (Name, Entries) = (name ?? "", entries ?? []);
    public TitledList(Hashtable table) =>
        (Name, Entries) = (table["Name"] as string ?? "", table["Entries"] as ArrayList);

    public ArrayList? Entries { get; set; }
    public string Name { get; set; }
}
