namespace Kestry.TouchInput;

/// <summary>What a finger, or the mouse, does in one frame; points are pixels of the screen.</summary>
public readonly record struct TouchEvent(int FingerId, Vector2 Position, Vector2 DeltaPosition, float DeltaTime, int TapCount, TouchPhase Phase);

/// <summary>Who is offered a new finger first. Whatever stands nearer to the child comes before what lies behind it.</summary>
public enum TouchPriority
{
    /// <summary>Nothing else may have the finger: buttons with a direction, a question that has to be answered.</summary>
    Critical,
    Interface1, Interface2, Interface3,
    /// <summary>What is being furnished with: the brush.</summary>
    Interface4,
    Interface5,
    /// <summary>Sliders and switches in the world, and what keeps touches from the things behind it.</summary>
    Interface6,
    /// <summary>Friends, things to carry, people to talk to.</summary>
    High,
    High2,
    /// <summary>Lines that are traced.</summary>
    Medium,
    /// <summary>What can be painted.</summary>
    Low,
    Low2,
    /// <summary>The ground, to which the friend walks.</summary>
    Lowest
}

/// <summary>A finger over the collider of somebody who wants to be touched. Sorted, the first in line comes first.</summary>
public struct TouchHit(Transform colliderTransform, float distance, int fingerId, TouchPriority priority) : IComparable<TouchHit>
{
    public readonly Transform ColliderTransform = colliderTransform;
    public readonly float Distance = distance;
    public int FingerId { get; set; } = fingerId;
    public TouchPriority TouchPriority { get; set; } = priority;

    public readonly int CompareTo(TouchHit other) =>
        TouchPriority != other.TouchPriority ? TouchPriority.CompareTo(other.TouchPriority) : Distance.CompareTo(other.Distance);

    public override readonly string ToString() => $"[sTouchHit: CT={ColliderTransform}, D={Distance}, FId={FingerId}]";
}
