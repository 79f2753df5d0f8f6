using System.Text.RegularExpressions;
using Kestry.Initialization;
using Kestry.Saving.Cloud;

namespace Kestry;

/// <summary>Default assets for apps that don't have their own.</summary>
internal static partial class DefaultAssets
{
    private sealed class EmptyGameInitializer : GameInitializer
    {
        protected override void InitializeGame() { }
    }

    public static void Add()
    {
        Add<GameInitializer>(AppInitializer.GameInitializerPath, Resources.Create<EmptyGameInitializer>);
        Add("CloudSaving/CloudSaveKeys", Resources.Create<CloudKeys>);
    }

    private static void Add<T>(string path, Func<T> make) where T : SettingsAsset
    {
        if (Resources.Exists(path)) return;
        WarnIfMisplaced(path, typeof(T));
        Resources.Build(path, make);
    }

    /// <summary>Warns if there is an asset of this type at another path, where it is never loaded.</summary>
    private static void WarnIfMisplaced(string path, Type type)
    {
        foreach (var file in Files.All)
        {
            if (file is not { IsShared: false, Kind: ".asset.json" }) continue;
            var match = TypePattern.Match(file.ReadText());
            if (match.Success && KnownTypes.Find(match.Groups[1].Value, type) is not null)
                Log.WarnOnce($"{file} is not used; the asset is expected at \"{path}\"");
        }
    }

    [GeneratedRegex("\"type\": *\"([^\"]+)\"")]
    private static partial Regex TypePattern { get; }
}
