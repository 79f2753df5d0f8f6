using System.Text.RegularExpressions;
using Kestry.Initialization;
using Kestry.Saving.Cloud;

namespace Kestry;

/// <summary>What an app need not write when it has nothing to say there.</summary>
internal static partial class DefaultAssets
{
    private sealed class PlainGame : GameInitializer
    {
        protected override void InitializeGame() { }
    }

    public static void Add()
    {
        Add<GameInitializer>(AppInitializer.GameInitializerPath, Resources.Create<PlainGame>);
        Add("CloudSaving/CloudSaveKeys", Resources.Create<CloudKeys>);
    }

    private static void Add<T>(string path, Func<T> make) where T : SettingsAsset
    {
        if (Resources.Exists(path)) return;
        TellMisplaced(path, typeof(T));
        Resources.Build(path, make);
    }

    /// <summary>One of that type that lies elsewhere is never asked for.</summary>
    private static void TellMisplaced(string path, Type type)
    {
        foreach (var file in Files.All)
            if (file is { IsShared: false, Kind: ".asset.json" } && TypeSaid.Match(file.ReadText()) is { Success: true } said && KnownTypes.Find(said.Groups[1].Value, type) is not null)
                Log.WarnOnce($"{file}: nobody reads it (is \"{path}\" meant?)");
    }

    [GeneratedRegex("\"type\": *\"([^\"]+)\"")]
    private static partial Regex TypeSaid { get; }
}
