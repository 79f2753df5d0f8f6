using System.Globalization;

namespace Kestry.Downloads;

/// <summary>Downloads a file and shows the progress on the screen.</summary>
/// <remarks>Disappears some seconds after the download has ended.</remarks>
public sealed class DownloadDisplay : Component
{
    private const float SecondsAfterEnd = 4;

    private AssetDownloadRequest _request = null!;
    private string _path = "", _result = "";

    public static void Show(string path)
    {
        var sceneObject = Objects.New(nameof(DownloadDisplay));
        sceneObject.KeepAcrossScenes();
        sceneObject.Add<DownloadDisplay>().Fetch(path);
    }

    protected override void OnEnabled() => Gui.Drawing += Draw;
    protected override void OnDisabled() => Gui.Drawing -= Draw;

    /// <summary>
    /// Restarts the download when the app returns from the background, because all downloads are cancelled when the app
    /// is paused.
    /// </summary>
    protected override void OnPaused(bool isPaused)
    {
        base.OnPaused(isPaused);
        if (!isPaused && _request is { IsCancelled: true }) Start();
    }

    private void Fetch(string path)
    {
        _path = path;
        try
        {
            _request = RequestFactory.CreateRequest(path);
            Start();
        }
        catch (Exception e) when (e is InvalidOperationException or NotSupportedException)
        {
            Log.Warning($"\"{path}\" can't be downloaded: {e.Message}");
            Objects.Destroy(Object);
        }
    }

    private void Start()
    {
        _result = "";
        _request.OnCompleted += OnCompleted;
        _request.StartDownload();
    }

    private void OnCompleted(AssetDownloadRequest request)
    {
        if (_request.IsCancelled) return;
        _result = request.Failed ? ErrorMessages.GetDownloadFailureErrorMessage(request.FailReason) : "100 %";
        Log.Info($"{_path}: {(request.Failed ? request.FailReason : "downloaded")}");
        StartTask(DestroyAfterDelay());
    }

    private IEnumerator DestroyAfterDelay()
    {
        yield return Wait.UnscaledSeconds(SecondsAfterEnd);
        Objects.Destroy(Object);
    }

    private void Draw()
    {
        var screen = Display.Main.RenderingSize;
        var state = _result.Length > 0
            ? _result
            : string.Create(CultureInfo.InvariantCulture, $"{_request.Progress * 100:0} %");
        ProgressBar.Draw(_request.Progress, $"{_path}  {state}", screen.X, screen.Y);
    }
}
