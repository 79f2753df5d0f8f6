using Kestry.Configurations;
using Kestry.Serialization.Json;

namespace Kestry.Ratings;

/// <summary>
/// Remote configuration that sets when players are asked to rate the app, and the address of the store page where they
/// can do so.
/// </summary>
public sealed class RateThisAppConfiguration : FilterableConfiguration
{
    // The hosts of the app stores. If a host is empty, the app has no page in that store.
    [Authored] private string _googlePlayHost = "", _amazonHost = "", _appleHost = "", _appleLookupHost = "";

    private PlatformSpecificUrl? _url;

    public override string Key => "RateThisApp";

    // Players have to complete this many game loops, in the session and in total, before they are asked for a rating.
    // Each loop ends with a reward.
    public int MinLoopsSession { get; private set; } = 2;
    public int MinLoopsLifetime { get; private set; } = 6;
    /// <summary>How often a player can be asked in one session.</summary>
    public int MaxPerSession { get; private set; } = 1;
    /// <summary>Whether the player has to pass an age gate before the dialog opens the store page.</summary>
    public bool UseAgeGate { get; private set; } = true;

    /// <summary>Address of the store page without the app's identifier. Empty if there is no page.</summary>
    public string Url => CutBefore('{', CutBefore('?', Urls.Url));

    /// <summary>
    /// The address at which <see cref="Distribution.AppleAppStore"/> requests the ID of an app's page.
    /// </summary>
    public string AppleLookupUrl => BuildUrl("https", _appleLookupHost, "/lookup");

    private PlatformSpecificUrl Urls => _url ??= new(new Hashtable
    {
        [PlatformSpecificUrl.Platforms.GooglePlay] = BuildUrl("https", _googlePlayHost, "/store/apps/details"),
        [PlatformSpecificUrl.Platforms.Amazon] = BuildUrl("https", _amazonHost, "/gp/mas/dl/android"),
        [PlatformSpecificUrl.Platforms.IOS] = BuildUrl("itms-apps", _appleHost, "/app/id")
    });

    protected override void LoadFromJsonFile(JsonFile document)
    {
        if (document.Read<Hashtable>("Url", null) is { } urls) Urls.Load(urls);
        MinLoopsSession = document.Read("MinLoopsSession", 2);
        MinLoopsLifetime = document.Read("MinLoopsLifetime", 6);
        MaxPerSession = document.Read("MaxPerSession", 1);
        UseAgeGate = document.Read("UseAgeGate", true);
    }

    private static string BuildUrl(string scheme, string host, string path) =>
        host.Length > 0 ? $"{scheme}://{host}{path}" : "";
    private static string CutBefore(char mark, string url) => url.IndexOf(mark) is > 0 and var end ? url[..end] : url;
}
