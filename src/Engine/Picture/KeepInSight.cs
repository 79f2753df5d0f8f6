namespace Engine;

/// <summary>On a camera: whatever stands before its target is open there, for eyes and for fingers.</summary>
public sealed class KeepInSight : Component
{
    private static readonly List<Renderer> parts = [];

    [Authored] public Transform? Target { get; set; }
    /// <summary>Of the target.</summary>
    [Authored] public Vector3 Center { get; set; }
    /// <summary>Of the hole, in metres.</summary>
    [Authored] public float Radius { get; set; } = 1;
    /// <summary>What opens. Ground should not.</summary>
    [Authored] public LayerMask Through { get; set; } = LayerMask.All;

    /// <summary>None while there is nobody to be seen.</summary>
    public SightCutout? Cutout => Target is { IsGone: false } target ? new(Transform.VisualPosition, target, target.ToWorld(Center), Radius, Through) : null;

    /// <summary>What a ray from the camera has met is open where it did.</summary>
    public bool IsCutAwayAt(Hit met)
    {
        if (Cutout is not { } hole) return false;
        met.Collider.Object.AllInChildren(parts);
        bool isOpen = false;
        foreach (var part in parts) isOpen |= hole.IsCutAwayAt(part, met.Point);
        parts.Clear();
        return isOpen;
    }
}
