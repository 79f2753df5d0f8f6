using Kestry.Core;
using Kestry.Vellox.Markers;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Cameras;

/// <summary>
/// Who only watches for a while sees the friend from nearer by, as long as nobody is lost from view who has something to say. With the next touch
/// the whole view is there again.
/// </summary>
public sealed class CloserLook : Component
{
    /// <summary>Parts of the picture that are kept free around somebody, and metres up to the sign over the head.</summary>
    private const float Margin = 0.06f, SignHeight = 2.2f;
    private const float SecondsBetweenLooks = 1;            // while somebody at the edge keeps the view where it is

    [Authored] private float _idleDelay = 12;
    /// <summary>How much of the distance is left.</summary>
    [Authored] private float _nearest = 0.72f;
    /// <summary>Seconds on the way there, and back.</summary>
    [Authored] private float _thereDuration = 6, _backDuration = 0.9f;

    private readonly List<Transform> _askers = [];
    private CameraBrain? _brain;
    private Camera? _camera;
    private Framing? _framing;
    private float _idle, _nearness;
    private double _nextLook;

    protected override void OnWake() => (_brain, _camera) = (Get<CameraBrain>(), Get<Camera>());
    protected override void OnDisabled() => LetGo();

    protected override void Update()
    {
        _idle = Input.IsTouched ? 0 : _idle + Clock.Delta;
        // Who is being shown around needs the whole view: what to tap may lie at its edge.
        bool isWatching = _idle >= _idleDelay && CoreServices.Get<IStageTutorial>() is not { IsRunning: true };
        if (!isWatching && _nearness == 0) return;
        if (!ReferenceEquals(_brain?.Live?.Framing, _framing))
        {
            LetGo();
            _framing = _brain?.Live?.Framing;
        }
        if (_nearness == 0 && Clock.Time >= _nextLook) FindAskers();
        if (!isWatching) _nearness = Math.Max(0, _nearness - Clock.Delta / _backDuration);
        else if (AreAskersWellInView()) _nearness = Math.Min(1, _nearness + Clock.Delta / _thereDuration);
        _framing?.Part = 1 + (_nearest - 1) * Ease.InOutSine.At(_nearness);
    }

    /// <summary>Also who is seen only in part: from nearer by there would be less.</summary>
    private void FindAskers()
    {
        _nextLook = Clock.Time + SecondsBetweenLooks;
        _askers.Clear();
        foreach (var asker in Objects.FindActive<IApproachTarget>())
            if (asker is not Marker && asker.Goal is { } goal && IsInView(goal.Position, margin: 0)) _askers.Add(goal);
    }

    private bool AreAskersWellInView()
    {
        foreach (var asker in _askers)
            if (asker != null && IsAtEdge(asker.Position)) return false;
        return true;
    }

    /// <summary>Whom the friend has left behind does not count.</summary>
    private bool IsAtEdge(Vector3 place) => IsInView(place, margin: 0) && !(IsInView(place, Margin) && IsInView(place + new Vector3(0, SignHeight, 0), Margin));

    private bool IsInView(Vector3 point, float margin) => _camera!.WorldToViewport(point) is { Z: > 0 } seen && Math.Min(seen.X, seen.Y) > margin && Math.Max(seen.X, seen.Y) < 1 - margin;

    private void LetGo() => _framing?.Part = 1;
}
