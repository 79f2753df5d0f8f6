namespace Engine;

/// <summary>On a camera: whatever stands before its target is open there, a soft round hole leads the eye to it.</summary>
public sealed class KeepInSight : Component
{
    [Authored] public Transform? Target { get; set; }
    /// <summary>Of the target.</summary>
    [Authored] public Vector3 Center { get; set; }
    /// <summary>Of the hole, in metres.</summary>
    [Authored] public float Radius { get; set; } = 1;
    /// <summary>What opens. Ground should not.</summary>
    [Authored] public LayerMask Through { get; set; } = LayerMask.All;
}
