using Kestry.TouchInput;

namespace Kestry.Tracing;

/// <summary>
/// Lets the player trace a path with a finger, from point to point. The object needs a collider wherever the player may
/// touch.
/// </summary>
/// <remarks>
/// If the player lifts the finger or leaves the path, this counts as a failure. The traced line stays, and the player
/// can continue near its end.
/// </remarks>
public sealed class TracingHandler : Component, ITouchable
{
    private const float JumpSeconds = 0.7f;
    // Nearer points are merged, because tracing needs a direction from each point to the next.
    private const float MinPointDistance = 1e-5f;

    /// <summary>Maximum distance between a touch and the next point of the path, in world units.</summary>
    [Authored] private float _traceFailureRange = 10;
    [Authored] private TouchPriority _touchPriority = TouchPriority.Medium;
    [Authored] private Transform? _cursor = null;

    private ITracingVisual? _tracingVisual;
    private TouchableComponent? _touchableComponent;
    private Camera? _camera;
    // ID of the touch that is tracing the path, or null; all others are ignored.
    private int? _touchId;
    private Tween? _jump;
    private readonly List<Vector3> _pointsReached = [];
    private readonly List<Vector3> _pointsToTrace = [];

    /// <summary>Raised for each point that is reached.</summary>
    public event Action<TracingHandler>? Advanced;
    /// <summary>
    /// Raised when the cursor hops, because a touch has left the path, or is too far from the end of the line.
    /// </summary>
    public event Action<TracingHandler>? Refused;
    /// <summary>Raised when the whole path has been traced.</summary>
    public event Action<TracingHandler>? Completed;

    public int FailureCount { get; set; }
    public bool IsTracingCompleted => _pointsReached.Count > 0 && _pointsReached.Count == _pointsToTrace.Count;

    public void PrepareForTracing(IEnumerable<Vector3> points, ITracingVisual tracingVisual, Camera tracingCamera)
    {
        ArgumentNullException.ThrowIfNull(tracingVisual);
        ArgumentNullException.ThrowIfNull(tracingCamera);
        Vector3[] path = [.. points];
        if (path.Length == 0) throw new ArgumentException("Points to trace collection cannot be empty");
        StartTouchHandling();
        (_tracingVisual, _camera) = (tracingVisual, tracingCamera);
        FailureCount = 0;
        _pointsToTrace.Clear();
        foreach (var point in path) AddPathTo(point);
        ResetPointsReached();
        _cursor?.Object.SetActive(true);
    }

    /// <summary>Adds a straight line to the path.</summary>
    private void AddPathTo(Vector3 point)
    {
        var start = _pointsToTrace.Count > 0 ? _pointsToTrace[^1] : point;
        float length = Vector3.Distance(start, point);
        if (_pointsToTrace.Count > 0 && length < MinPointDistance) return;
        // Divide the line into short steps, because a finger only reaches a point of the path if it is near this point.
        int steps = _traceFailureRange > 0 ? (int)(length * 2 / _traceFailureRange) + 1 : 1;
        for (int i = 1; i <= steps; i++) _pointsToTrace.Add(Vector3.Lerp(start, point, i / (float)steps));
    }

    public void ResetTracing()
    {
        _pointsReached.Clear();
        _pointsToTrace.Clear();
        _cursor?.Object.SetActive(false);
        _tracingVisual?.ResetTracingVisual();
    }

    protected override void OnDestroyed()
    {
        Advanced = Refused = Completed = null;
        _jump?.Kill();
        _camera = null;
        _pointsReached.Clear();
        _pointsToTrace.Clear();
        _tracingVisual?.ResetTracingVisual();
        _tracingVisual = null;
        StopTouchHandling();
    }

    // ---- Touches ----

    private void StartTouchHandling()
    {
        if (_touchableComponent is not null) return;
        _touchableComponent = new(this, swallowsTouches: true) { TouchHandler = { HandleMultipleTouch = true } };
        _touchableComponent.RegisterTouchComponent(_touchPriority);
    }

    public void StopTouchHandling()
    {
        _touchableComponent?.UnregisterTouchComponent();
        _touchableComponent = null;
        if (_cursor != null) _cursor.Object.SetActive(false);
    }

    public bool OnTouchBegan(TouchEvent touch)
    {
        Input.AllowSkips(touch.FingerId);
        TryTracePoint(touch);
        return true;
    }

    public void OnTouchMoved(TouchEvent touch) => TryTracePoint(touch);

    public void OnTouchEnded(TouchEvent touch)
    {
        if (touch.FingerId != _touchId) return;
        if (touch.Phase == TouchPhase.Canceled) _touchId = null;           // not the player's mistake
        else Fail();
    }

    private void TryTracePoint(TouchEvent touch)
    {
        if (_touchId is { } current && current != touch.FingerId) return;
        // A single dot, like that of the letter i, only has to be touched.
        if (_pointsToTrace.Count == 1)
        {
            if (Vector3.Distance(_pointsToTrace[0], _camera!.PointUnder(touch.Position, _pointsToTrace[0])) < _traceFailureRange) Complete();
            else JumpCursor();
            return;
        }
        // A fast touch passes several points within a frame.
        while (_pointsReached.Count > 0 && _pointsReached.Count < _pointsToTrace.Count)
        {
            var next = _pointsToTrace[_pointsReached.Count];
            // Find the position under the finger that is as far from the camera as the next point. This distance can be
            // different for each point of the path.
            var touchPosition = _camera!.PointUnder(touch.Position, next);
            if (Vector3.Distance(next, touchPosition) >= _traceFailureRange)
            {
                if (_touchId is not null) Fail();
                else JumpCursor();
                return;
            }
            // The next point is reached when the touch has passed it, or has cut the corner there.
            if (Vector3.Dot(next - touchPosition, next - _pointsReached[^1]) >= 0 && !CutsCorner(touchPosition)) return;
            _touchId = touch.FingerId;
            _pointsReached.Add(next);
            RefreshVisuals();
            Guard.Raise(Advanced, this);
            if (!IsTracingCompleted) continue;
            Complete();
            return;
        }
    }

    private void Complete()
    {
        StopTouchHandling();
        Guard.Raise(Completed, this);
    }

    /// <summary>
    /// Returns whether the touch takes a shortcut: it is nearer to a later point of the path than to the next one.
    /// Small children often turn before they reach a corner.
    /// </summary>
    private bool CutsCorner(Vector3 touchPosition)
    {
        int next = _pointsReached.Count;
        float distance = Vector3.Distance(_pointsToTrace[next], touchPosition), ahead = 0;
        for (int i = next + 1; i < _pointsToTrace.Count && ahead < _traceFailureRange; i++)
        {
            if (Vector3.Distance(_pointsToTrace[i], touchPosition) < distance) return true;
            ahead += Vector3.Distance(_pointsToTrace[i - 1], _pointsToTrace[i]);
        }
        return false;
    }

    private void Fail()
    {
        _touchId = null;
        FailureCount++;
        JumpCursor();
    }

    /// <summary>Makes the cursor hop on the spot, to show the player where to continue the line.</summary>
    private void JumpCursor()
    {
        if (_cursor == null || _jump is { IsAlive: true }) return;
        _jump = _cursor.JumpLocalTo(_cursor.LocalPosition, _traceFailureRange / 3, 2, JumpSeconds);
        Guard.Raise(Refused, this);
    }

    private void ResetPointsReached()
    {
        _touchId = null;
        _pointsReached.Clear();
        _tracingVisual?.ResetTracingVisual();
        if (_pointsToTrace.Count > 0) _pointsReached.Add(_pointsToTrace[0]);
        RefreshVisuals();
    }

    private void RefreshVisuals()
    {
        _jump?.Kill();
        var position = _pointsReached.Count > 0 ? _pointsReached[^1] : Vector3.Zero;
        if (_cursor is { } cursor) cursor.Position = position with { Z = cursor.Position.Z };
        _tracingVisual?.SetTracingPoints(_pointsReached);
    }
}
