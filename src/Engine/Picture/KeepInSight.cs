namespace Engine;

/// <summary>
/// Keeps a target visible to the camera on the same object. If other objects hide the target, these objects become transparent in front of it and let touches
/// through.
/// </summary>
public sealed class KeepInSight : Component
{
    private static readonly List<Renderer> renderers = [];

    [Authored] public Transform? Target { get; set; }
    /// <summary>The point that must stay visible, in the target's local space.</summary>
    [Authored] public Vector3 Center { get; set; }
    /// <summary>Radius of the hole that is cut into objects in front of the target, in metres.</summary>
    [Authored] public float Radius { get; set; } = 1;
    /// <summary>Layers whose objects may become transparent where they hide the target. They should not include the ground.</summary>
    [Authored] public LayerMask Layers { get; set; } = LayerMask.All;

    /// <summary>Determines what is currently cut away in front of the target. Null without a target.</summary>
    public SightCutout? Cutout => Target is { IsGone: false } target ? new(Transform.VisualPosition, target, target.ToWorld(Center), Radius, Layers) : null;

    /// <summary>
    /// Objects become transparent where they hide the target. Returns whether this is the case at the point where a ray from the camera has hit an object.
    /// </summary>
    public bool IsCutAwayAt(Hit hit)
    {
        if (Cutout is not { } cutout) return false;
        hit.Collider.Object.AllInChildren(renderers);
        bool isCutAway = false;
        foreach (var renderer in renderers) isCutAway |= cutout.IsCutAwayAt(renderer, hit.Point);
        renderers.Clear();
        return isCutAway;
    }
}
