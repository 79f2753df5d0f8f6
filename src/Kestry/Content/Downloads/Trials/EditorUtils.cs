using Kestry.Serialization.Json;

namespace Kestry.Downloads;

/// <summary>Defines the source of bundles during development: the server, or the folders in "config.json".</summary>
public enum BundleLocation { Server = 0, Config = 1, Ask = 2 }

public static class AssetDownloaderPlayerSettings
{
    private const string Key = "BundleLocation";

    public static BundleLocation BundleLocation
    {
        get => (BundleLocation)Preferences.GetInt(Key);
        set
        {
            Preferences.Set(Key, (int)value);
            Preferences.Save();
        }
    }
}

/// <summary>Finds bundles during development.</summary>
/// <remarks>Not used by this app.</remarks>
public static class EditorUtils
{
    public static string GetLocalConfigPath() => "/../../config.json";

    public static BundleLocation GetBundleLocationSetting() => AssetDownloaderPlayerSettings.BundleLocation;

    public static string GetBundleUrl(string relativePath) => GetBundleLocationSetting() switch
    {
        BundleLocation.Server or BundleLocation.Ask => AssetLocator.GetRemoteUri(relativePath),
        BundleLocation.Config => GetUrlFromConfig(relativePath),
        _ => ""
    };

    private static string GetUrlFromConfig(string relativePath)
    {
        var config = Resources.Create<JsonFile>();
        config.Initialize(Path.GetFullPath(App.DataFolder + GetLocalConfigPath()));
        var name = Path.GetFileName(relativePath);
        var key = name.Contains("stickers", StringComparison.Ordinal) ? "STICKERS_BUNDLE_PATH" : name.Contains("zone", StringComparison.Ordinal) ? "ZONE_BUNDLE_PATH" : "ACTIVITIES_BUNDLE_PATH";
        return "file://" + Path.Combine(config.GetStringValue(key, "")!, name);
    }
}
