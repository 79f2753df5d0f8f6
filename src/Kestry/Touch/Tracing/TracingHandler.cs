using Kestry.TouchInput;

namespace Kestry.Tracing;

/// <summary>
/// A child traces a path with a finger, from point to point. Who strays too far or lifts the finger has failed once, but the line stays: whichever
/// finger comes near its end goes on from there, and one that looks for it elsewhere sees the cursor hop. While one traces, whatever else lies on the
/// screen, such as the palm, does not count. The handler's object needs a collider where the finger may come down.
/// </summary>
public sealed class TracingHandler : Component, ITouchable
{
    private const float HopDuration = 0.7f;
    private const float Apart = 1e-5f;                       // nearer points are one: between them no finger could go on

    [Authored] private float _traceFailureRange = 10;
    [Authored] private TouchPriority _touchPriority = TouchPriority.Medium;
    [Authored] private Transform? _cursor = null;

    private ITracingVisual? _tracingVisual;
    private TouchableComponent? _touchableComponent;
    private Camera? _camera;
    private int? _finger;                                    // that traces
    private Tween? _hop;
    private readonly List<Vector3> _pointsReached = [];
    private readonly List<Vector3> _pointsToTrace = [];

    /// <summary>The line has grown.</summary>
    public event Action<TracingHandler>? Advanced;
    /// <summary>The whole path was traced.</summary>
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
        foreach (var point in path) AddWayTo(point);
        ResetPointsReached();
        _cursor?.Object.SetActive(true);
    }

    /// <summary>A finger only goes on to what is near: whoever gives the corners alone means the lines between them.</summary>
    private void AddWayTo(Vector3 point)
    {
        var from = _pointsToTrace.Count > 0 ? _pointsToTrace[^1] : point;
        float way = Vector3.Distance(from, point);
        if (_pointsToTrace.Count > 0 && way < Apart) return;
        int steps = _traceFailureRange > 0 ? (int)(way * 2 / _traceFailureRange) + 1 : 1;
        for (int i = 1; i <= steps; i++) _pointsToTrace.Add(Vector3.Lerp(from, point, i / (float)steps));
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
        Advanced = Completed = null;
        _hop?.Kill();
        _camera = null;
        _pointsReached.Clear();
        _pointsToTrace.Clear();
        _tracingVisual?.ResetTracingVisual();
        _tracingVisual = null;
        StopTouchHandling();
    }

    // ---- The finger ----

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
        TryTracePoint(touch);
        return true;
    }

    public void OnTouchMoved(TouchEvent touch) => TryTracePoint(touch);

    public void OnTouchEnded(TouchEvent touch)
    {
        if (touch.FingerId == _finger) Fail();
    }

    private void TryTracePoint(TouchEvent touch)
    {
        if (_finger is { } tracing && tracing != touch.FingerId) return;
        if (_pointsToTrace.Count == 1)                       // a dot, as on an i: it is there when it is touched
        {
            if (Vector3.Distance(_pointsToTrace[0], _camera!.PointUnder(touch.Position, _pointsToTrace[0])) < _traceFailureRange) Complete();
            else Hop();
            return;
        }
        // A quick finger passes several points between two frames.
        while (_pointsReached.Count > 0 && _pointsReached.Count < _pointsToTrace.Count)
        {
            var next = _pointsToTrace[_pointsReached.Count];
            var finger = _camera!.PointUnder(touch.Position, next);      // the camera may look at the path from above
            if (Vector3.Distance(next, finger) >= _traceFailureRange)
            {
                if (_finger is not null) Fail();
                else Hop();
                return;
            }
            if (Vector3.Dot(next - finger, next - _pointsReached[^1]) >= 0 && !CutsCorner(finger)) return;
            _finger = touch.FingerId;
            _pointsReached.Add(next);
            RefreshVisuals();
            Guard.Tell(Advanced, this);
            if (!IsTracingCompleted) continue;
            Complete();
            return;
        }
    }

    private void Complete()
    {
        StopTouchHandling();
        Guard.Tell(Completed, this);
    }

    /// <summary>Small fingers turn before the tip: they are nearer to what comes soon after it than to the tip itself.</summary>
    private bool CutsCorner(Vector3 finger)
    {
        int next = _pointsReached.Count;
        float far = Vector3.Distance(_pointsToTrace[next], finger), ahead = 0;
        for (int i = next + 1; i < _pointsToTrace.Count && ahead < _traceFailureRange; i++)
        {
            if (Vector3.Distance(_pointsToTrace[i], finger) < far) return true;
            ahead += Vector3.Distance(_pointsToTrace[i - 1], _pointsToTrace[i]);
        }
        return false;
    }

    private void Fail()
    {
        _finger = null;
        FailureCount++;
        Hop();
    }

    /// <summary>Here it goes on.</summary>
    private void Hop()
    {
        if (_cursor == null || _hop is { IsAlive: true }) return;
        _hop = _cursor.JumpLocalTo(_cursor.LocalPosition, _traceFailureRange / 3, 2, HopDuration);
    }

    private void ResetPointsReached()
    {
        _finger = null;
        _pointsReached.Clear();
        _tracingVisual?.ResetTracingVisual();
        if (_pointsToTrace.Count > 0) _pointsReached.Add(_pointsToTrace[0]);
        RefreshVisuals();
    }

    private void RefreshVisuals()
    {
        _hop?.Kill();
        var place = _pointsReached.Count > 0 ? _pointsReached[^1] : Vector3.Zero;
        if (_cursor is { } cursor) cursor.Position = place with { Z = cursor.Position.Z };
        _tracingVisual?.SetTracingPoints(_pointsReached);
    }
}
