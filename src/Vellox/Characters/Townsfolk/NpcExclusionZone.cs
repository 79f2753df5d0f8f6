namespace Kestry.Vellox.Trotlings;

/// <summary>Who only strolls keeps away from here: somebody has something to say, or a trail leads by.</summary>
public sealed class NpcExclusionZone : Component
{
    private static readonly List<NpcExclusionZone> all = [];

    /// <summary>Metres: from whoever speaks to beyond the friend who listens.</summary>
    [Authored] public float Radius { get; set; } = 3.6f;

    static NpcExclusionZone() => Statics.Resetting += all.Clear;

    protected override void OnEnabled() => all.Add(this);
    protected override void OnDisabled() => all.Remove(this);

    /// <summary>The first one that reaches as far as that.</summary>
    public static NpcExclusionZone? At(Vector3 spot)
    {
        foreach (var place in all)
            if (place.Covers(spot)) return place;
        return null;
    }

    /// <summary>Somebody who stands in one may walk out of it.</summary>
    public static bool IsCrossedBy(NavigationPath way)
    {
        foreach (var place in all)
            for (int i = 1; i < way.Corners.Count; i++)
                if (!place.Covers(way.Corners[0]) && place.Covers(Nearest(way.Corners[i - 1], way.Corners[i], place.Transform.Position))) return true;
        return false;
    }

    private bool Covers(Vector3 spot) => (spot - Transform.Position).WithY(0).LengthSquared() < Radius * Radius;

    private static Vector3 Nearest(Vector3 from, Vector3 to, Vector3 point)
    {
        var way = to - from;
        return from + way * Math.Clamp(Vector3.Dot(point - from, way) / Math.Max(way.LengthSquared(), 1e-6f), 0, 1);
    }
}
