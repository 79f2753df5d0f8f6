using Kestry.Platforms;

namespace Kestry.Downloads;

/// <summary>Builds the addresses of content files on the server, and detects which files are bundles.</summary>
public static class AssetLocator
{
    private const string Bundles = "Bundles";
    private static readonly string s_platformBundles =
        $"{Bundles}/{PlatformDirectoryResolver.GetPlatformName(App.Platform)}";

    /// <summary>Empty if there is no server to download from.</summary>
    public static string RemoteHost => AssetDownloaderConfiguration.Instance?.RemoteHost ?? "";

    /// <summary>
    /// Returns the address of a file on the content server, or an empty string if the app has no content server.
    /// </summary>
    public static string GetRemoteUri(string path)
    {
        if (!Uri.TryCreate("https://" + RemoteHost, UriKind.Absolute, out var host)) return "";
        // Development servers on this machine have no certificate, so they can't use HTTPS.
        var scheme = host.IsLoopback ? Uri.UriSchemeHttp : Uri.UriSchemeHttps;
        // All addresses contain "dev", even those of released versions.
        return $"{scheme}://{RemoteHost}/{App.Version}/dev/{string.Join('/', path.Split('/').Select(Uri.EscapeDataString))}";
    }

    public static string GetBundlePath(string path) =>
        path.Contains(s_platformBundles, StringComparison.Ordinal) ? path : $"{s_platformBundles}/{path}";
    public static bool IsBundle(string? filePath) => filePath?.StartsWith(Bundles, StringComparison.Ordinal) == true;
    public static bool BundleIsForCurrentPlatform(string? filename) =>
        filename?.StartsWith(s_platformBundles, StringComparison.Ordinal) == true;
}
