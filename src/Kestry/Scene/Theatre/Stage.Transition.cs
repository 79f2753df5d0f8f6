using Kestry.Cameras;
using Kestry.Core;
using Kestry.LoadingScreens;
using Kestry.Proxies.Probes;
using Kestry.Tagging;

namespace Kestry.Theatre;

// Moves the player to another part of the stage. Until the objects there are loaded, a loading screen or a still image
// covers the view.
public partial class Stage
{
    private readonly TaggedGameObjectLocator _locator = new();
    private StageChangeTransition? _transition;
    private ProxyCullingGroupProbe? _transitionProbe;             // loads the objects at the destination
    /// <summary>True while the view is covered and the objects at the destination are still loading.</summary>
    private bool _isProbeTransitionLoading;
    private double? _transitionDeadline;                          // null if there is no transition
    private Action? _onTransitionLocationLoaded;

    /// <summary>A still image from this camera covers the view during a transition.</summary>
    /// <remarks>Only needed if the app has no loading screens.</remarks>
    public virtual Camera? StageTransitionCamera =>
        CameraManager.IsInstanceNull ? null : CameraManager.Instance.MainCamera;

    private void PrepareTransition()
    {
        var cameras = CameraManager.Instance;
        if (StageTransitionCamera is not { } camera) return;
        if (!cameras.RegisteredKeys.Contains("GUICamera") || cameras.GUICamera is not { } guiCamera) return;
        var renderer = guiCamera.Get<CameraRenderTextureRenderer>()
            ?? guiCamera.Object.Add<CameraRenderTextureRenderer>();
        renderer.Enabled = false;
        _transition = new StageChangeTransition(camera, renderer, 24);
    }

    public virtual void Transition(Tag positionTag, Action? onTransitionLocationLoaded, bool isPositionOffset)
    {
        if (_locator.GetNearest(positionTag, Transform.Position) is { } target)
            Transition(target.Transform.Position, onTransitionLocationLoaded, isPositionOffset);
        else
            Log.Warning($"{Name}: no object has the tag \"{positionTag}\", so there is no transition");
    }

    public virtual void Transition(Vector3 position, Action? onTransitionLocationLoaded, bool isPositionOffset)
    {
        var previous = _onTransitionLocationLoaded;
        _onTransitionLocationLoaded = onTransitionLocationLoaded;
        try
        {
            Transition(position, isPositionOffset);
        }
        catch
        {
            // The new transition has failed, so keep the callback of the one that is already running.
            _onTransitionLocationLoaded = previous;
            throw;
        }
    }

    public virtual void Transition(Vector3 position, bool isPositionOffset)
    {
        if (_transitionProbe == null)
        {
            if (FindDefaultProbe() is not { } defaultProbe)
            {
                RaiseTransitionLoadComplete(isPositionOffset ? Transform.Position + position : position);
                return;
            }
            var original = defaultProbe.Transform;
            var copy = Objects.Copy(defaultProbe.Object, original.Position, original.Rotation, Transform);
            _transitionProbe = copy.Need<ProxyCullingGroupProbe>();
        }
        CoverView();
        _transitionDeadline = Clock.UnscaledTime + LoadingTimeout;
        if (isPositionOffset) _transitionProbe.Transform.Position += position;
        else _transitionProbe.Transform.Position = position;
        // Resets the status of the probe, which still describes the objects near the probe's previous position.
        _transitionProbe.Object.SetActive(false);
        _transitionProbe.Object.SetActive(true);
    }

    /// <summary>
    /// Returns the <see cref="ProxyCullingGroupProbe"/> that loads the scenery or, if there is none, the first one of
    /// the stage.
    /// </summary>
    private ProxyCullingGroupProbe? FindDefaultProbe()
    {
        var scenery = _stageCompositions.Find(
            static composition => composition.Tag.Value.Contains("Scenery", StringComparison.Ordinal));
        var probes = _stageCompositions.Select(static composition => composition.Probe);
        return scenery?.Probe ?? probes.FirstOrDefault(static probe => probe is not null);
    }

    private void CoverView()
    {
        if (CoreServices.Get<ILoadingScreensService>() is not { } screens)
        {
            _transition?.Show();
            _isProbeTransitionLoading = true;
            return;
        }
        screens.LoadingScreenShown += OnTransitionLoadingScreenShown;
        try
        {
            screens.ShowScreen();
        }
        catch
        {
            // ShowScreen fails if a loading screen is already open, for example for an earlier transition. Unsubscribe,
            // so that the failed call has no effect.
            screens.LoadingScreenShown -= OnTransitionLoadingScreenShown;
            throw;
        }
    }

    protected virtual void OnTransitionLoadingScreenShown(ILoadingScreensService service, ILoadingScreen? loadingScreen)
    {
        service.LoadingScreenShown -= OnTransitionLoadingScreenShown;
        _isProbeTransitionLoading = true;
    }

    private void UpdateTransition()
    {
        if (!_isProbeTransitionLoading) return;
        if (!_transitionProbe!.Status.IsLoaded && Clock.UnscaledTime < _transitionDeadline) return;
        (_isProbeTransitionLoading, _transitionDeadline) = (false, null);
        RaiseTransitionLoadComplete(_transitionProbe.Transform.Position);
        if (_transitionDeadline is not null) return;              // the callback has started another transition
        if (CoreServices.Get<ILoadingScreensService>() is { } screens)
        {
            screens.LoadingScreenHidden += OnTransitionLoadingScreenHidden;
            screens.HideScreen();
        }
        else StartTask(UncoverView());
    }

    /// <summary>Catches exceptions, because the loading screen has to be hidden in any case.</summary>
    private void RaiseTransitionLoadComplete(Vector3 position) => Guard.Run(OnTransitionLoadComplete, position, this);

    /// <summary>
    /// Called when the objects at the destination of the transition have been loaded, while the view is still covered.
    /// </summary>
    protected virtual void OnTransitionLoadComplete(Vector3 position)
    {
        var callback = _onTransitionLocationLoaded;
        _onTransitionLocationLoaded = null;
        Guard.Raise(callback);
    }

    protected virtual void OnTransitionLoadingScreenHidden(
        ILoadingScreensService service, ILoadingScreen? loadingScreen)
    {
        service.LoadingScreenHidden -= OnTransitionLoadingScreenHidden;
        EndTransition();
    }

    private IEnumerator UncoverView()
    {
        yield return null;
        EndTransition();
    }

    /// <summary>Hides the still image that has covered the view, and disables the probe.</summary>
    /// <remarks>Does nothing if another transition has already started.</remarks>
    private void EndTransition()
    {
        if (_transitionDeadline is not null) return;
        _transition?.Hide();
        _transitionProbe?.Object.SetActive(false);
    }

    private void CancelTransition()
    {
        _onTransitionLocationLoaded = null;
        _isProbeTransitionLoading = false;
        _transition?.Hide();
        if (CoreServices.Get<ILoadingScreensService>() is not { } screens) return;
        screens.LoadingScreenShown -= OnTransitionLoadingScreenShown;
        screens.LoadingScreenHidden -= OnTransitionLoadingScreenHidden;
        if (_transitionDeadline is not null) screens.HideScreen();
    }
}
