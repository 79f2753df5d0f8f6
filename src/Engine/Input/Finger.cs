namespace Engine;

/// <summary>A point at which something touches the screen: a finger, or a part of the palm.</summary>
/// <remarks>
/// It stays the same finger if it leaves the screen for a moment, as dry fingers and those of a resting hand do. See
/// <see cref="LandAgain"/>.
/// </remarks>
internal sealed class Finger(int id, Vector2 position)
{
    // Seconds
    private const double RollTime = 0.1;                     // of the longest roll of a finger or palm that is lifted
    /// <summary>A finger that has not moved for longer has stopped.</summary>
    /// <remarks>Some screens report a new position only in every other frame.</remarks>
    private const double StopTime = 0.05;

    // Relative to the height of the screen
    private const float MinMovement = 0.05f;                 // a resting finger also trembles
    private const float SlideSpeed = 0.02f;                  // per second; a resting hand slowly slides away

    /// <summary>Follows the finger slowly, and is never more than <see cref="MinMovement"/> away.</summary>
    /// <remarks>So the distance between the two tells movements from trembling.</remarks>
    private Vector2 _restingPosition = position;
    private double _moveStartTime = Clock.UnscaledTime;      // of the latest movement

    /// <summary>The key in <see cref="InputDevices.Touches"/>. It changes when the finger lands again.</summary>
    public int Id { get; private set; } = id;
    public Vector2 Position { get; private set; } = position;
    public bool IsMoving { get; private set; }
    /// <summary>True if the finger has been moving for longer than one that only rolls while it is lifted.</summary>
    public bool IsMovingAway => IsMoving && Clock.UnscaledTime > _moveStartTime + RollTime;
    /// <summary>Where the finger was before it moved.</summary>
    public Vector2 Origin { get; private set; } = position;
    /// <summary>When the finger last moved noticeably, or when it landed.</summary>
    public double RestStart { get; private set; } = Clock.UnscaledTime;

    /// <summary>Null while the finger is on the screen.</summary>
    public double? LiftTime { get; private set; }
    public bool IsLifted => LiftTime is not null;
    /// <summary>False if the finger had stopped before it was lifted.</summary>
    /// <remarks>Then it was lifted on purpose, and the next finger that lands farther away is another one.</remarks>
    public bool WasLiftedMoving => LiftTime <= RestStart + StopTime;
    /// <summary>True if the system has taken over the touch, for example for a gesture of its own.</summary>
    public bool IsCanceled => LiftTime == double.NegativeInfinity;

    /// <summary>
    /// Returns whether the finger was lifted more than this many seconds ago. With 0, returns whether it is lifted now.
    /// Always true if it was cancelled.
    /// </summary>
    /// <remarks>
    /// Ignores the duration of the latest frame, because a finger that lands in this frame may have touched the screen
    /// at its beginning.
    /// </remarks>
    public bool HasLeftFor(double seconds) =>
        seconds == 0 ? IsLifted : Clock.UnscaledTime - Clock.UnscaledDelta > LiftTime + seconds;

    /// <summary>Returns whether the finger was moving towards a position when it was lifted.</summary>
    /// <remarks>After a swipe, it returns in the opposite direction.</remarks>
    public bool WasMovingTowards(Vector2 next) =>
        WasLiftedMoving && Vector2.Dot(next - Position, Position - _restingPosition) >= 0;

    /// <param name="distance">Relative to the height of the screen.</param>
    public bool IsNear(Vector2 other, float distance) =>
        Vector2.Distance(Position, other) < distance * Display.Main.RenderingSize.Y;

    /// <summary>Reads the position of the finger, or notices that it was lifted.</summary>
    public void Follow(InputDevices devices)
    {
        if (devices.Touches.TryGetValue(Id, out var next))
        {
            MoveTo(next);
            return;
        }
        if (devices.EndedTouches.TryGetValue(Id, out var end)) MoveTo(end.Position);
        LiftTime = end.Phase == TouchPhase.Canceled ? double.NegativeInfinity : Clock.UnscaledTime;
    }

    private void MoveTo(Vector2 next)
    {
        Position = next;
        float height = Display.Main.RenderingSize.Y, distance = Vector2.Distance(_restingPosition, next);
        // Some screens report a new position only in every other frame.
        bool wasMoving = IsMoving || Clock.UnscaledTime <= RestStart + RollTime;
        IsMoving = distance > MinMovement * height;
        if (IsMoving && !wasMoving) (Origin, _moveStartTime) = (_restingPosition, Clock.UnscaledTime);
        if (IsMoving) RestStart = Clock.UnscaledTime;
        float step = Math.Max(SlideSpeed * height * Clock.UnscaledDelta, distance - MinMovement * height);
        _restingPosition = step < distance ? Vector2.Lerp(_restingPosition, next, step / distance) : next;
    }

    /// <summary>Continues with a finger that has just landed, and turned out to be this one.</summary>
    public void LandAgain(Finger next)
    {
        (Id, LiftTime, IsMoving) = (next.Id, null, false);
        Position = Origin = _restingPosition = next.Position;
        RestStart = _moveStartTime = Clock.UnscaledTime;
    }
}
