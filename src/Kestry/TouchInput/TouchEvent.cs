namespace Kestry.TouchInput;

/// <summary>State of a touch, or of the mouse, in one frame. Positions are in screen pixels.</summary>
public readonly record struct TouchEvent(
    int FingerId, Vector2 Position, Vector2 DeltaPosition, float DeltaTime, int TapCount, TouchPhase Phase);

/// <summary>
/// A touchable object under a touch. If there are several, a new touch is offered to them one by one, in the order in
/// which this struct sorts them.
/// </summary>
public struct TouchHit(
    Transform colliderTransform, float distance, int fingerId, TouchPriority priority, Camera? camera = null)
    : IComparable<TouchHit>
{
    public readonly Transform ColliderTransform = colliderTransform;
    public readonly float Distance = distance;
    /// <summary>The camera whose ray hit the object. Null if that camera draws into a texture.</summary>
    public readonly Camera? Camera = camera;
    public int FingerId { get; set; } = fingerId;
    public TouchPriority TouchPriority { get; set; } = priority;

    /// <summary>Sorts by priority, then by camera. Hits of the same camera are sorted by distance.</summary>
    public readonly int CompareTo(TouchHit other) =>
        TouchPriority != other.TouchPriority ? TouchPriority.CompareTo(other.TouchPriority)
        // A hit of the camera that is drawn on top comes first, because the distances of different cameras can't be
        // compared.
        : Camera != other.Camera ? Camera.IsOver(other.Camera, Camera) ? 1 : -1
        : Distance.CompareTo(other.Distance);

    public override readonly string ToString() => $"[sTouchHit: CT={ColliderTransform}, D={Distance}, FId={FingerId}]";
}
