using Kestry.Hotspots;
using Kestry.Proxies;
using Kestry.Tagging;
using Kestry.Timing;

namespace Kestry.Theatre;

/// <summary>
/// Keeps a stage that the player has left until its objects have been saved and unloaded, and then destroys it.
/// </summary>
public sealed class StageUnloadOperation
{
    /// <summary>
    /// Seconds after which the stage is destroyed, even if some of its objects have not been saved and unloaded yet.
    /// </summary>
    public const float UnloadingTimerTimeout = 10;

    private readonly Stage _stage;
    private readonly List<ObjectProxy> _proxiesToUnload = [];
    private readonly AutoTimer _timer;

    public StageUnloadOperation(Stage stage)
    {
        ArgumentNullException.ThrowIfNull(stage);
        _stage = stage;
        stage.Object.KeepAcrossScenes();
        stage.StartTask(HideStage());
        foreach (var composition in stage.Compositions)
            _proxiesToUnload.AddRange(composition.ProxyGroup?.Members ?? []);
        _timer = new AutoTimer(this, UnloadingTimerTimeout);
        _timer.Updated += _ => DisposeIfUnloaded();
        _timer.Completed += _ => Dispose();
        _timer.Start();
    }

    /// <summary>
    /// Hides the stage at the end of the frame, after all code that closes it has run. From then on, its objects are
    /// neither visible nor found by the next stage.
    /// </summary>
    private IEnumerator HideStage()
    {
        yield return Wait.EndOfFrame;
        foreach (var tags in _stage.Object.AllInChildren<GameObjectTags>(inactive: true)) tags.Retire();
        foreach (var hotspot in _stage.Object.AllInChildren<Hotspot>(inactive: true)) hotspot.Retire();
        _stage.Object.SetActive(false);
    }

    private void DisposeIfUnloaded()
    {
        if (_stage != null) _stage.UpdateSaving();
        while (_proxiesToUnload.Count > 0 && HasEnded(_proxiesToUnload[^1]))
            _proxiesToUnload.RemoveAt(_proxiesToUnload.Count - 1);
        if (_proxiesToUnload.Count == 0) Dispose();
    }

    private static bool HasEnded(ObjectProxy proxy) =>
        proxy == null || proxy is { IsSaving: false, IsUnloading: false };

    private void Dispose()
    {
        _timer.Stop();
        _timer.Dispose();
        if (_stage != null) Objects.Destroy(_stage.Object);
    }
}
