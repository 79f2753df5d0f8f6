using Kestry.Initialization;
using Kestry.Saving.Cloud;

namespace Kestry;

/// <summary>What an app need not write when it has nothing to say there.</summary>
internal static class LeftOut
{
    private sealed class PlainGame : GameInitializer
    {
        protected override void InitializeGame() { }
    }

    public static void Add()
    {
        Add(AppInitializer.GameInitializerPath, Resources.Create<PlainGame>);
        Add("CloudSaving/CloudSaveKeys", Resources.Create<CloudKeys>);
    }

    private static void Add<T>(string path, Func<T> make) where T : SettingsAsset
    {
        if (!Resources.Exists(path)) Resources.Build(path, make);
    }
}
