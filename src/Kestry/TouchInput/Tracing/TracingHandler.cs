using Kestry.TouchInput;

namespace Kestry.Tracing;

/// <summary>
/// Lets the player trace a path with a finger, from point to point. The object needs a collider wherever the player may
/// touch.
/// </summary>
/// <remarks>
/// If the player lifts the finger or leaves the path, this counts as a failure. The traced line stays, and the player
/// can continue it at the cursor.
/// </remarks>
public sealed class TracingHandler : Component, ITouchable
{
    // Seconds
    private const float JumpDuration = 0.7f;
    private const float DemonstrationDuration = 3;

    /// <summary>Maximum distance between a touch and the path, in world units.</summary>
    [Authored] private float _traceFailureRange = 10;
    [Authored] private TouchPriority _touchPriority = TouchPriority.Medium;
    [Authored] private Transform? _cursor = null;
    /// <summary>A pointing hand, for example. Only visible during <see cref="DemonstratePath"/>.</summary>
    [Authored] private Transform? _pointer = null;
    /// <summary>
    /// If true, the line follows the finger from anywhere and in both directions, also in several parts. Once nine
    /// tenths of the path have been traced, lifting the finger completes it.
    /// </summary>
    /// <remarks>Leave this false if the direction matters, as in letters.</remarks>
    [Authored] private bool _acceptsAnyDirection = false;

    private ITracingVisual? _tracingVisual;
    private TouchableComponent? _touchableComponent;
    private TracedPath? _path;
    private readonly List<Vector3> _line = [];
    // ID of the touch that is tracing the path, or null; all others are ignored.
    private int? _touchId;
    private Tween? _jump, _demonstration;

    /// <summary>Raised when the line has grown.</summary>
    public event Action<TracingHandler>? Advanced;
    /// <summary>
    /// Raised when the cursor hops, because a touch has left the path, or is too far from the end of the line.
    /// </summary>
    public event Action<TracingHandler>? Refused;
    /// <summary>Raised when the whole path has been traced.</summary>
    public event Action<TracingHandler>? Completed;

    public int FailureCount { get; set; }
    public bool IsTracingCompleted => _path is { IsComplete: true } or { IsGoodEnough: true };

    public void PrepareForTracing(IEnumerable<Vector3> points, ITracingVisual tracingVisual, Camera tracingCamera)
    {
        ArgumentNullException.ThrowIfNull(tracingVisual);
        ArgumentNullException.ThrowIfNull(tracingCamera);
        _path = _acceptsAnyDirection
            ? new FreePath(points, _traceFailureRange, tracingCamera)
            : new OrderedPath(points, _traceFailureRange, tracingCamera);
        StartTouchHandling();
        _tracingVisual = tracingVisual;
        _touchId = null;
        FailureCount = 0;
        _tracingVisual.ResetTracingVisual();
        RefreshVisuals();
        _cursor?.Object.SetActive(true);
    }

    public void ResetTracing()
    {
        _path = null;
        _cursor?.Object.SetActive(false);
        HidePointer();
        _tracingVisual?.ResetTracingVisual();
    }

    protected override void OnDestroyed()
    {
        Advanced = Refused = Completed = null;
        _jump?.Kill();
        _path = null;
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
        HidePointer();
    }

    public bool OnTouchBegan(TouchEvent touch)
    {
        Input.AllowSkips(touch.FingerId);
        Trace(touch);
        return true;
    }

    public void OnTouchMoved(TouchEvent touch) => Trace(touch);

    public void OnTouchEnded(TouchEvent touch)
    {
        if (_touchableComponent is null || _path is null) return;
        if (_touchId is { } current && current != touch.FingerId) return;
        var positionBefore = _path.Position;
        _path.Lift(touch.FingerId);
        if (_path.Position != positionBefore) RefreshVisuals();
        if (_path.IsGoodEnough) Complete();
        else if (touch.Phase == TouchPhase.Canceled) _touchId = null;      // not the player's mistake
        else if (_touchId is not null) Fail();
    }

    private void Trace(TouchEvent touch)
    {
        if (_touchableComponent is not { } touchable || _path is not { } path) return;
        // A single dot, like that of the letter i, only has to be touched.
        if (path.IsDot)
        {
            if (path.GetDistance(touch.Position, 0) < _traceFailureRange) Complete();
            else JumpCursor();
            return;
        }
        var touches = touchable.TouchHandler.ClaimedTouches;
        var start = touches.GetValueOrDefault(touch.FingerId, touch).Position;
        if (_acceptsAnyDirection && _touchId != touch.FingerId)
        {
            if (IsTap(start, touch.Position)) return;
            // Until a touch traces the path, its start moves along: the line begins where the finger comes into range.
            touches[touch.FingerId] = touch;
        }
        if (_touchId is { } current && current != touch.FingerId) return;
        var positionBefore = path.Position;
        int reachedBefore = path.ReachedCount;
        bool isInRange = path.Follow(touch.FingerId, start, touch.Position);
        bool hasGrown = path.ReachedCount > reachedBefore;
        if (hasGrown || path.Position != positionBefore)
        {
            _touchId = touch.FingerId;
            HidePointer();
            RefreshVisuals();
        }
        if (hasGrown) Guard.Raise(Advanced, this);
        if (_path != path) return;                           // a handler has reset the path or begun another
        if (path.IsComplete || !isInRange && path.IsGoodEnough) Complete();
        else if (!isInRange && _touchId is not null) Fail();
        else if (!isInRange) JumpCursor();
    }

    private static bool IsTap(Vector2 start, Vector2 position) => !TapLimits.HasDrifted(start, position);

    private void Complete()
    {
        StopTouchHandling();
        _path?.Complete();
        RefreshVisuals();
        Guard.Raise(Completed, this);
    }

    private void Fail()
    {
        _touchId = null;
        FailureCount++;
        JumpCursor();
    }

    // ---- Visuals ----

    /// <summary>Makes the cursor hop on the spot, to show the player where to continue the line.</summary>
    private void JumpCursor()
    {
        if (_cursor == null || _jump is { IsAlive: true }) return;
        _jump = _cursor.JumpLocalTo(_cursor.LocalPosition, _traceFailureRange / 3, 2, JumpDuration);
        Guard.Raise(Refused, this);
    }

    /// <summary>Moves the pointer along the path, to show the player how to begin or continue the line.</summary>
    /// <returns>Null if there is no path or no pointer.</returns>
    public Tween? DemonstratePath()
    {
        if (_path is null || _pointer == null) return null;
        if (_demonstration is { IsAlive: true }) return _demonstration;
        float z = _pointer.Position.Z;
        var nextPart = _path.GetNextPart().ConvertAll(point => point with { Z = z });
        _pointer.Position = nextPart[0];
        _pointer.Object.SetActive(true);
        _demonstration = _pointer.MoveAlong(nextPart, DemonstrationDuration).Ease(Ease.InOutSine);
        return _demonstration.OnComplete(HidePointer);
    }

    private void HidePointer()
    {
        _demonstration?.Kill();
        if (_pointer != null) _pointer.Object.SetActive(false);
    }

    private void RefreshVisuals()
    {
        if (_path is null) return;
        _jump?.Kill();
        if (_cursor is { } cursor) cursor.Position = _path.Position with { Z = cursor.Position.Z };
        _path.GetLine(_line);
        // The visual doesn't update earlier points.
        if (_acceptsAnyDirection) _tracingVisual?.ResetTracingVisual();
        _tracingVisual?.SetTracingPoints(_line);
    }
}
