using Kestry.Configurations;
using Kestry.Serialization.Json;

namespace Kestry.Ratings;

/// <summary>When players are asked for a rating, and where the program's page in the shop is.</summary>
public sealed class RateThisAppConfiguration : FilterableConfiguration
{
    // Without its host a shop has no page.
    [Authored] private string _googlePlayHost = "", _amazonHost = "", _appleHost = "", _appleLookupHost = "";

    private PlatformSpecificUrl? _url;

    public override string Key => "RateThisApp";

    public int MinLoopsSession { get; private set; } = 2;
    public int MinLoopsLifetime { get; private set; } = 6;
    public int MaxPerSession { get; private set; } = 1;
    /// <summary>Whether a grown-up must answer before the dialog leads to the shop.</summary>
    public bool UseAgeGate { get; private set; } = true;

    /// <summary>The page's address without the program's name; empty where there is no page.</summary>
    public string Url => CutBefore('{', CutBefore('?', Urls.Url));

    /// <summary>Where one of the shops tells the number of a program's page.</summary>
    public string AppleLookupUrl => Page("https", _appleLookupHost, "/lookup");

    private PlatformSpecificUrl Urls => _url ??= new(new Hashtable
    {
        [PlatformSpecificUrl.Platforms.GooglePlay] = Page("https", _googlePlayHost, "/store/apps/details"),
        [PlatformSpecificUrl.Platforms.Amazon] = Page("https", _amazonHost, "/gp/mas/dl/android"),
        [PlatformSpecificUrl.Platforms.IOS] = Page("itms-apps", _appleHost, "/app/id")
    });

    protected override void LoadFromJsonFile(JsonFile document)
    {
        if (document.Read<Hashtable>("Url", null) is { } urls) Urls.Load(urls);
        MinLoopsSession = document.Read("MinLoopsSession", 2);
        MinLoopsLifetime = document.Read("MinLoopsLifetime", 6);
        MaxPerSession = document.Read("MaxPerSession", 1);
        UseAgeGate = document.Read("UseAgeGate", true);
    }

    private static string Page(string scheme, string host, string path) => host.Length > 0 ? $"{scheme}://{host}{path}" : "";
    private static string CutBefore(char mark, string url) => url.IndexOf(mark) is > 0 and var end ? url[..end] : url;
}
