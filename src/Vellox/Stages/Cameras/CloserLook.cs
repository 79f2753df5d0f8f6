using Kestry.Core;
using Kestry.Vellox.Markers;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Cameras;

/// <summary>Moves the camera closer to the player character when the player only watches for a while.</summary>
/// <remarks>
/// The camera does not move so close that quest givers, and other targets to which the player can send the character,
/// disappear from the screen. The next touch moves the camera back to its normal distance.
/// </remarks>
public sealed class CloserLook : Component
{
    /// <summary>
    /// Minimum distance between a target and the screen edges, as a fraction of the screen, and height of the marker
    /// above the target in metres.
    /// </summary>
    private const float Margin = 0.06f, MarkerHeight = 2.2f;
    // How often to search for targets that have to stay in view, while the camera is at its normal distance.
    private const float SecondsBetweenChecks = 1;

    [Authored] private float _idleDelay = 12;
    /// <summary>Minimum distance of the camera, as a fraction of the normal distance.</summary>
    [Authored] private float _nearest = 0.72f;
    /// <summary>Seconds that the camera needs to move closer to the character, and to move back.</summary>
    [Authored] private float _thereDuration = 6, _backDuration = 0.9f;

    private readonly List<Transform> _targets = [];
    private CameraBrain? _brain;
    private Camera? _camera;
    private Framing? _framing;
    private float _idleSeconds, _nearness;
    private double _nextCheckTime;

    protected override void OnWake() => (_brain, _camera) = (Get<CameraBrain>(), Get<Camera>());
    protected override void OnDisabled() => ResetDistance();

    protected override void Update()
    {
        _idleSeconds = Input.IsTouched ? 0 : _idleSeconds + Clock.Delta;
        // During a tutorial, the camera keeps its normal distance, because the object that the player has to tap may be
        // at the edge of the screen.
        bool isWatching = _idleSeconds >= _idleDelay && CoreServices.Get<IStageTutorial>() is not { IsRunning: true };
        if (!isWatching && _nearness == 0) return;
        if (!ReferenceEquals(_brain?.Live?.Framing, _framing))
        {
            ResetDistance();
            _framing = _brain?.Live?.Framing;
        }
        if (_nearness == 0 && Clock.Time >= _nextCheckTime) FindTargets();
        if (!isWatching) _nearness = Math.Max(0, _nearness - Clock.Delta / _backDuration);
        else if (AreTargetsInView()) _nearness = Math.Min(1, _nearness + Clock.Delta / _thereDuration);
        _framing?.OffsetScale = 1 + (_nearest - 1) * Ease.InOutSine.At(_nearness);
    }

    /// <summary>Finds the targets that have to stay in view while the camera moves closer.</summary>
    /// <remarks>
    /// Also finds targets at the edge of the screen that are only partly visible, because a closer camera would show
    /// even less of them.
    /// </remarks>
    private void FindTargets()
    {
        _nextCheckTime = Clock.Time + SecondsBetweenChecks;
        _targets.Clear();
        foreach (var target in Objects.FindActive<IApproachTarget>())
            if (target is not Marker && target.Goal is { } goal && IsInView(goal.Position, margin: 0))
                _targets.Add(goal);
    }

    private bool AreTargetsInView()
    {
        foreach (var target in _targets)
            if (target != null && IsAtEdge(target.Position)) return false;
        return true;
    }

    /// <summary>
    /// Returns whether a target is so close to the edge of the screen that it would disappear if the camera moved
    /// closer.
    /// </summary>
    /// <remarks>
    /// Returns false for targets that are already outside the screen, because the character has left them behind.
    /// </remarks>
    private bool IsAtEdge(Vector3 position)
    {
        if (!IsInView(position, margin: 0)) return false;
        return !IsInView(position, Margin) || !IsInView(position + new Vector3(0, MarkerHeight, 0), Margin);
    }

    private bool IsInView(Vector3 point, float margin)
    {
        if (_camera!.WorldToViewport(point) is not { Z: > 0 } viewport) return false;
        return Math.Min(viewport.X, viewport.Y) > margin && Math.Max(viewport.X, viewport.Y) < 1 - margin;
    }

    private void ResetDistance() => _framing?.OffsetScale = 1;
}
