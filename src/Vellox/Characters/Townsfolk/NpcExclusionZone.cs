namespace Kestry.Vellox.Trotlings;

/// <summary>
/// An area that wandering NPCs avoid, because a quest giver stands there or a trail leads through it.
/// </summary>
public sealed class NpcExclusionZone : Component
{
    private static readonly List<NpcExclusionZone> s_all = [];

    static NpcExclusionZone() => Statics.Resetting += s_all.Clear;

    /// <summary>
    /// Other NPCs stay at least this far away, in metres. The default leaves enough space for a quest giver and the
    /// player character that listens to it.
    /// </summary>
    [Authored] public float Radius { get; set; } = 3.6f;

    protected override void OnEnabled() => s_all.Add(this);
    protected override void OnDisabled() => s_all.Remove(this);

    /// <summary>Returns the first zone that contains a position. Null if there is none.</summary>
    public static NpcExclusionZone? At(Vector3 position)
    {
        foreach (var zone in s_all)
            if (zone.Covers(position)) return zone;
        return null;
    }

    /// <summary>Returns whether a path leads into a zone.</summary>
    /// <remarks>Ignores zones that contain the start of the path, so that an NPC can walk out of them.</remarks>
    public static bool IsCrossedBy(NavigationPath path)
    {
        if (path.Corners.Count == 0) return false;
        foreach (var zone in s_all)
        {
            if (zone.Covers(path.Corners[0])) continue;
            for (int i = 1; i < path.Corners.Count; i++)
            {
                var nearest = Nearest(path.Corners[i - 1], path.Corners[i], zone.Transform.Position);
                if (zone.Covers(nearest)) return true;
            }
        }
        return false;
    }

    private bool Covers(Vector3 position) => (position - Transform.Position).WithY(0).LengthSquared() < Radius * Radius;

    private static Vector3 Nearest(Vector3 from, Vector3 to, Vector3 point)
    {
        var line = to - from;
        return from + line * Math.Clamp(Vector3.Dot(point - from, line) / Math.Max(line.LengthSquared(), 1e-6f), 0, 1);
    }
}
