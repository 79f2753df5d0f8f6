namespace Kestry.TouchInput;

/// <summary>What a finger, or the mouse, does in one frame; points are pixels of the screen.</summary>
public readonly record struct TouchEvent(int FingerId, Vector2 Position, Vector2 DeltaPosition, float DeltaTime, int TapCount, TouchPhase Phase);

/// <summary>A finger over the collider of somebody who wants to be touched. Sorted, the first in line comes first.</summary>
public struct TouchHit(Transform colliderTransform, float distance, int fingerId, TouchPriority priority, Camera? camera = null) : IComparable<TouchHit>
{
    public readonly Transform ColliderTransform = colliderTransform;
    public readonly float Distance = distance;
    /// <summary>Who sees it under the finger.</summary>
    public readonly Camera? Camera = camera;
    public int FingerId { get; set; } = fingerId;
    public TouchPriority TouchPriority { get; set; } = priority;

    /// <summary>Each camera has its own measure, so of two the one that is drawn over the other comes first.</summary>
    public readonly int CompareTo(TouchHit other) =>
        TouchPriority != other.TouchPriority ? TouchPriority.CompareTo(other.TouchPriority)
        : Camera != other.Camera ? Camera.IsOver(other.Camera, Camera) ? 1 : -1
        : Distance.CompareTo(other.Distance);

    public override readonly string ToString() => $"[sTouchHit: CT={ColliderTransform}, D={Distance}, FId={FingerId}]";
}
