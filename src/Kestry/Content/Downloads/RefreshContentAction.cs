using Kestry.Initialization;

namespace Kestry.Downloads;

/// <summary>Keeps up to date what was ever downloaded: from the start, and each time the window comes back. Where there is no host it does nothing.</summary>
public sealed class RefreshContentAction : ScriptableAction
{
    static RefreshContentAction() => Statics.Resetting += static () => ExtraFile = "";

    /// <summary>For trials: a file that is to be downloaded, too.</summary>
    public static string ExtraFile { get; set; } = "";

    public override void Invoke()
    {
        if (AssetLocator.RemoteHost.Length == 0)
        {
            if (ExtraFile.Length > 0) Log.Warning($"there is no server to fetch \"{ExtraFile}\" from");
            return;
        }
        ManifestManager.OnInitialized += ManifestManager.UpdateAllOutdated;
        App.Paused += OnPaused;
        ManifestManager.InitializeManifest();
        if (ExtraFile.Length > 0) FetchedFile.Show(ExtraFile);
    }

    // The pause has ended all downloads.
    private static void OnPaused(bool isPaused)
    {
        if (!isPaused) ManifestManager.InitializeManifest();
    }
}
