namespace Kestry.TouchInput;

/// <summary>Accepts or refuses touches on an object, and receives their events.</summary>
public interface ITouchHandler
{
    /// <summary>Called for a new touch. Return true to claim it until it ends.</summary>
    bool FingerBegin(TouchEvent touch);
    void FingerCancel(TouchEvent touch);
    void FingerEnd(TouchEvent touch);
    void FingerMove(TouchEvent touch);
    /// <summary>The object whose colliders receive the touches.</summary>
    SceneObject? Owner { get; }
}

/// <summary>
/// How an object handles touches: its priority, which touches it accepts, and those that it has claimed.
/// </summary>
[Known]
public sealed class TouchHandler
{
    public const TouchPriority DefaultPriority = TouchPriority.Lowest;
    public const TouchPriority HighestPriority = TouchPriority.Critical;

    // See ExpectMoreTaps.
    private const double ExpectationTime = 5;                // seconds
    // Relative to the height of the screen
    private const float MaxTapDistance = 0.03f;
    private const float MaxStrayDistance = 0.08f;            // of a tap on a control beside the object

    private Vector2 _expectedPosition;                       // on the screen
    private double _expectationEnd;                          // unscaled time

    /// <summary>
    /// If true, a touch that this handler has claimed is not offered to other handlers, such as those of objects behind
    /// it.
    /// </summary>
    [Authored] public bool SwallowsTouches { get; set; }
    [Authored] public bool IsEnabled { get; set; } = true;
    /// <summary>Whether the handler accepts a touch while there are others on the screen.</summary>
    /// <remarks>See also <see cref="TouchManager.HasSeveralPlayers"/>.</remarks>
    [Authored] public bool HandleMultipleTouch { get; set; }
    /// <summary>Whether a new touch cancels those that the handler has claimed before.</summary>
    /// <remarks>Requires <see cref="HandleMultipleTouch"/>.</remarks>
    [Authored] public bool ShouldCancelPreviousTouches { get; set; }
    [Authored] public TouchPriority Priority { get; set; } = DefaultPriority;
    /// <summary>Which of the touches that have begun on the object it keeps.</summary>
    /// <remarks>
    /// It loses all others. They are then offered to handlers of low priority, such as that of the ground, as if they
    /// had just begun. But <see cref="ClaimedTouches"/> tells these handlers where the touches really began.
    /// </remarks>
    [Authored] public KeptTouches Keeps { get; set; }
    public ITouchHandler? Delegate { get; set; }
    /// <summary>Null to use the camera whose ray hit the object.</summary>
    public Camera? AssignedCamera { get; set; }
    /// <summary>
    /// The camera that converts positions between the screen and the scene. Another camera would give wrong positions,
    /// because each has its own scale.
    /// </summary>
    /// <remarks>
    /// If <see cref="AssignedCamera"/> is null, this is the camera whose ray hit the object last, or the main camera
    /// before the first touch.
    /// </remarks>
    public Camera? EventCamera
    {
        get
        {
            if (AssignedCamera != null) return AssignedCamera;
            return field != null ? field : Camera.Main;
        }
        internal set;
    }

    /// <summary>
    /// The touches that the handler has claimed, by ID. Each value is the state of the touch when it began or, if it
    /// rubs the object, when it was last there.
    /// </summary>
    public Dictionary<int, TouchEvent> ClaimedTouches { get; } = [];

    public SceneObject? Owner => Delegate?.Owner;

    /// <summary>Projects a touch onto the vertical plane that contains the owner.</summary>
    /// <remarks>Null if the camera doesn't see the plane at this point.</remarks>
    public Vector3? PointUnder(TouchEvent touch) =>
        Owner is { } owner ? EventCamera?.PointOnPlane(touch.Position, owner.Transform.Position.Z) : null;

    public bool TouchBegan(TouchEvent touch)
    {
        if (!IsEnabled || Delegate is null) return false;
        if (!HandleMultipleTouch && !HasSeveralPlayers && !IsFirst(touch.FingerId)) return false;
        if (HandleMultipleTouch && ShouldCancelPreviousTouches) CancelPreviousTouches(touch);
        return Delegate.FingerBegin(touch);
    }

    /// <summary>
    /// Lets the object receive all taps close to this one for the next 5 seconds, even if they miss it.
    /// </summary>
    /// <remarks>
    /// Children who drum on a toy often miss it, and a bell swings away from the finger. Objects that the taps do hit
    /// come first. This ends when a touch reaches the ground, or another object of low priority.
    /// </remarks>
    public void ExpectMoreTaps(TouchEvent touch)
    {
        _expectedPosition = touch.Position;
        _expectationEnd = Clock.UnscaledTime + ExpectationTime;
    }

    internal void ExpectNoMoreTaps() => _expectationEnd = 0;

    /// <summary>Returns whether the object expects a tap at the position of this touch.</summary>
    public bool Expects(TouchEvent touch) => ExpectsTaps(touch.Position, MaxTapDistance);
    internal bool ExpectsTapsNear(Vector2 position) => ExpectsTaps(position, MaxStrayDistance);

    private bool ExpectsTaps(Vector2 position, float maxDistance) =>
        Clock.UnscaledTime < _expectationEnd
        && Vector2.Distance(position, _expectedPosition) < maxDistance * Display.Main.RenderingSize.Y;

    public void TouchMoved(TouchEvent touch) => Delegate?.FingerMove(touch);
    public void TouchEnded(TouchEvent touch) => Delegate?.FingerEnd(touch);
    public void TouchCanceled(TouchEvent touch) => Delegate?.FingerCancel(touch);

    public void CancelAllTouches() => Cancel(except: null);
    public void CancelPreviousTouches(TouchEvent current) => Cancel(current.FingerId);

    public override string ToString()
    {
        var owner = Owner == null ? "NULL" : Owner.Name;
        float depth = Owner == null ? float.NaN : Owner.Transform.Position.Z;
        return $"[TouchHandler: priority={Priority}, owner={owner}, depth={depth}]";
    }

    /// <summary>Returns whether a new touch counts as the only one on the screen.</summary>
    /// <remarks>Ignores touches that end in this frame.</remarks>
    private static bool IsFirst(int touchId)
    {
        if (Input.TouchCount < 2) return true;
        // True once the loop has reached the given touch; the list is sorted by time, so the touches that follow began
        // later.
        bool isPassed = false;
        for (int i = 0; i < Input.TouchCount; i++)
        {
            var other = Input.GetTouch(i);
            if (other.Id == touchId)
            {
                isPassed = true;
                continue;
            }
            if (other.Phase is TouchPhase.Moved or TouchPhase.Stationary) return false;
            // Several touches can begin in the same frame, for example if a whole hand touches the screen. Only the
            // first of them is accepted.
            if (other.Phase == TouchPhase.Began && !isPassed) return false;
        }
        return true;
    }

    private static bool HasSeveralPlayers => !TouchManager.IsInstanceNull && TouchManager.Instance.HasSeveralPlayers;

    private void Cancel(int? except)
    {
        foreach (int touchId in ClaimedTouches.Keys.ToArray())
            if (touchId != except && ClaimedTouches.Remove(touchId, out var claimed))
                TouchCanceled(claimed with { Phase = TouchPhase.Canceled });
        ClaimedTouches.Clear();
    }
}
