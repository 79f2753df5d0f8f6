using Kestry.Cameras;
using Kestry.Core;
using Kestry.LoadingScreens;
using Kestry.Proxies.Probes;
using Kestry.Tagging;

namespace Kestry.Theatre;

// From one part of the stage to another: a probe of its own loads the other part, while a loading screen or a still picture covers the view.
public partial class Stage
{
    private readonly TaggedGameObjectLocator _locator = new();
    private StageChangeTransition? _transition;
    private ProxyCullingGroupProbe? _transitionProbe;
    private bool _isProbeTransitionLoading;
    private double? _transitionEnd;                          // none while nobody is on the way
    private Action? _onTransitionLocationLoaded;

    /// <summary>Whose picture covers the transition.</summary>
    public virtual Camera? StageTransitionCamera => CameraManager.IsInstanceNull ? null : CameraManager.Instance.MainCamera;

    private void PrepareTransition()
    {
        var cameras = CameraManager.Instance;
        if (StageTransitionCamera is not { } shown || !cameras.RegisteredKeys.Contains("GUICamera") || cameras.GUICamera is not { } cover) return;
        var renderer = cover.Get<CameraRenderTextureRenderer>() ?? cover.Object.Add<CameraRenderTextureRenderer>();
        renderer.Enabled = false;
        _transition = new StageChangeTransition(shown, renderer, 24);
    }

    public virtual void Transition(Tag positionTag, Action? onTransitionLocationLoaded, bool isPositionOffset)
    {
        if (_locator.GetNearest(positionTag, Transform.Position) is { } there) Transition(there.Transform.Position, onTransitionLocationLoaded, isPositionOffset);
        else Log.Warning($"{Name}: nothing is tagged \"{positionTag}\"; nobody goes there");
    }

    public virtual void Transition(Vector3 position, Action? onTransitionLocationLoaded, bool isPositionOffset)
    {
        var pending = _onTransitionLocationLoaded;
        _onTransitionLocationLoaded = onTransitionLocationLoaded;
        try
        {
            Transition(position, isPositionOffset);
        }
        catch
        {
            _onTransitionLocationLoaded = pending;           // of the one that is under way
            throw;
        }
    }

    public virtual void Transition(Vector3 position, bool isPositionOffset)
    {
        if (_transitionProbe == null)
        {
            if (FindDefaultProbe() is not { } defaultProbe)
            {
                Arrive(isPositionOffset ? Transform.Position + position : position);
                return;
            }
            _transitionProbe = Objects.Copy(defaultProbe.Object, defaultProbe.Transform.Position, defaultProbe.Transform.Rotation, Transform).Need<ProxyCullingGroupProbe>();
        }
        Cover();
        _transitionEnd = Clock.UnscaledTime + LongestLoading;
        _transitionProbe.Transform.Position = isPositionOffset ? _transitionProbe.Transform.Position + position : position;
        _transitionProbe.Object.SetActive(false);            // what it knows is about the place before
        _transitionProbe.Object.SetActive(true);
    }

    /// <summary>The scenery's, else the first one.</summary>
    private ProxyCullingGroupProbe? FindDefaultProbe() =>
        _stageCompositions.Find(static composition => composition.Tag.Value.Contains("Scenery", StringComparison.Ordinal))?.Probe
        ?? _stageCompositions.Select(static composition => composition.Probe).FirstOrDefault(static probe => probe is not null);

    private void Cover()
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
            // Another journey is under way, maybe one within this stage: this one leaves nothing behind that could meddle with it.
            screens.LoadingScreenShown -= OnTransitionLoadingScreenShown;
            throw;
        }
    }

    protected virtual void OnTransitionLoadingScreenShown(ILoadingScreensService service, ILoadingScreen? loadingScreen)
    {
        service.LoadingScreenShown -= OnTransitionLoadingScreenShown;
        _isProbeTransitionLoading = true;
    }

    private void FollowTransition()
    {
        if (!_isProbeTransitionLoading || !_transitionProbe!.Status.IsLoaded && Clock.UnscaledTime < _transitionEnd) return;
        (_isProbeTransitionLoading, _transitionEnd) = (false, null);
        Arrive(_transitionProbe.Transform.Position);
        if (_transitionEnd is not null) return;              // whoever has arrived goes on at once
        if (CoreServices.Get<ILoadingScreensService>() is { } screens)
        {
            screens.LoadingScreenHidden += OnTransitionLoadingScreenHidden;
            screens.HideScreen();
        }
        else StartTask(Uncover());
    }

    /// <summary>The screen must leave, whatever comes of it.</summary>
    private void Arrive(Vector3 position) => Guard.Run(OnTransitionLoadComplete, position, this);

    /// <summary>Everything stands there, and the view is still covered.</summary>
    protected virtual void OnTransitionLoadComplete(Vector3 position)
    {
        var arrived = _onTransitionLocationLoaded;
        _onTransitionLocationLoaded = null;
        Guard.Raise(arrived);
    }

    protected virtual void OnTransitionLoadingScreenHidden(ILoadingScreensService service, ILoadingScreen? loadingScreen)
    {
        service.LoadingScreenHidden -= OnTransitionLoadingScreenHidden;
        EndTransition();
    }

    private IEnumerator Uncover()
    {
        yield return null;
        EndTransition();
    }

    /// <summary>Unless the next one has begun meanwhile.</summary>
    private void EndTransition()
    {
        if (_transitionEnd is not null) return;
        _transition?.Hide();
        _transitionProbe?.Object.SetActive(false);
    }

    private void AbandonTransition()
    {
        _onTransitionLocationLoaded = null;
        _isProbeTransitionLoading = false;
        _transition?.Hide();
        if (CoreServices.Get<ILoadingScreensService>() is not { } screens) return;
        screens.LoadingScreenShown -= OnTransitionLoadingScreenShown;
        screens.LoadingScreenHidden -= OnTransitionLoadingScreenHidden;
        if (_transitionEnd is not null) screens.HideScreen();
    }
}
