using Kestry.Initialization;

namespace Kestry.Downloads;

/// <summary>Updates the downloaded files when the app starts, and each time it resumes.</summary>
/// <remarks>Does nothing without a content server.</remarks>
public sealed class RefreshContentAction : ScriptableAction
{
    static RefreshContentAction() => Statics.Resetting += static () => ExtraFile = "";

    /// <summary>Path of a file to download in addition to the usual updates.</summary>
    /// <remarks>Only for tests, which set it with a command line option of the app.</remarks>
    public static string ExtraFile { get; set; } = "";

    public override void Invoke()
    {
        if (AssetLocator.RemoteHost.Length == 0)
        {
            if (ExtraFile.Length > 0)
                Log.Warning($"\"{ExtraFile}\" can't be downloaded: no content server is configured");
            return;
        }
        ManifestManager.OnInitialized += ManifestManager.UpdateAllOutdated;
        App.Paused += OnPaused;
        ManifestManager.InitializeManifest();
        if (ExtraFile.Length > 0) DownloadDisplay.Show(ExtraFile);
    }

    // Pausing the app cancels all downloads. When the app resumes, this method starts updating the downloaded files
    // again.
    private static void OnPaused(bool isPaused)
    {
        if (!isPaused) ManifestManager.InitializeManifest();
    }
}
