namespace Engine;

/// <summary>The visibility of an object that may be between the camera and its target.</summary>
/// <param name="Opacity">Between 0 and 1. Below 1 if the whole object has to fade out, so that the player can see what is behind it.</param>
/// <param name="HasHole">Whether the object has a transparent hole around the line from the camera to the target.</param>
public readonly record struct OccluderVisibility(float Opacity, bool HasHole)
{
    public static readonly OccluderVisibility Full = new(1, false);
}

/// <summary>
/// The line of sight from the camera to a target. Determines how objects that block it become transparent. Walls, roofs and treetops get a soft round hole.
/// Objects on a stem, such as lamps, poles and trees, fade out as a whole, because a hole would leave parts of them hanging in the air. Characters stay
/// visible.
/// </summary>
public readonly record struct SightCutout(Vector3 Eye, Transform Target, Vector3 Center, float Radius, LayerMask Through)
{
    private const float MinHoleWidth = 0.7f;                // metres; narrower objects get no hole for the line of sight, because it would break them apart
    private const float MinTargetDistance = 0.5f;           // metres; an object this close to the target is beside it, and does not hide it
    // A collider counts as a stem if it is narrower than MaxStemWidth, in metres, and its height divided by its width is above MinStemSlenderness.
    private const float MaxStemWidth = 1.6f, MinStemSlenderness = 1.8f;
    // Metres. An object on a stem, such as the crown of a tree, fades together with the stem, even if it is up to this far above or below the line of sight.
    private const float StemVerticalMargin = 4;

    private static readonly List<MeshRenderer> renderers = [];

    public OccluderVisibility Of(Renderer renderer, in Box bounds)
    {
        // Whatever the target carries stays visible, too.
        if (renderer is not MeshRenderer || !Through.Has(renderer.Object.Layer) || !IntersectsSightline(bounds, StemVerticalMargin) || renderer.Transform.IsChildOf(Target)) return OccluderVisibility.Full;
        float opacity = 1;
        if (renderer.Object.InParents<Collider>() is { } collider)
        {
            if (collider.Object.InChildren<SkinnedRenderer>() is not null) return OccluderVisibility.Full;        // a character, or part of one, such as a hat
            if (FindStem(collider) is { } stem) opacity = StemOpacity(stem);
        }
        return new(opacity, bounds.Size is not { X: < MinHoleWidth, Z: < MinHoleWidth } && IntersectsSightline(bounds, Radius));
    }

    /// <summary>Returns whether a renderer is transparent at a world position, so that the player can see and touch what is behind it.</summary>
    public bool IsCutAwayAt(Renderer renderer, Vector3 position) => Of(renderer, renderer.WorldBounds) is var visibility && (visibility.Opacity < 0.5f || visibility.HasHole && IsInHole(position));

    // ---- Objects with a hole ----

    /// <summary>
    /// Returns whether the line of sight hits a box. Objects that hide the target get a hole around this line, so the box is first extended on all sides by the
    /// radius of the hole.
    /// </summary>
    /// <param name="verticalMargin">How far the box is extended upwards and downwards.</param>
    private bool IntersectsSightline(in Box bounds, float verticalMargin)
    {
        var direction = Center - Eye;
        float distance = direction.Length();
        direction /= distance;
        Vector3 half = bounds.Size / 2 + new Vector3(Radius, verticalMargin, Radius), a = (bounds.Center - half - Eye) / direction, b = (bounds.Center + half - Eye) / direction;
        Vector3 first = Vector3.Min(a, b), last = Vector3.Max(a, b);
        float from = Math.Max(first.X, Math.Max(first.Y, first.Z)), to = Math.Min(last.X, Math.Min(last.Y, last.Z));
        return from < to && to > 0 && from < distance - MinTargetDistance;
    }

    /// <summary>
    /// Objects that hide the target get a soft hole. Returns whether this hole is more than half transparent at a position. The shader "toy.fs" draws the same
    /// hole.
    /// </summary>
    private bool IsInHole(Vector3 position)
    {
        Vector3 sightline = Center - Eye, ray = position - Eye;
        float part = Vector3.Dot(ray, sightline) / sightline.LengthSquared();
        return part > 0 && (1 - part) * sightline.Length() > 0.85f && Vector3.Distance(ray / part, sightline) < Radius * 0.86f;
    }

    // ---- Objects on a stem ----

    /// <summary>
    /// Trees, lamps and poles have a stem with a slender collider. Returns the collider of the stem that an object belongs to, or null. Also searches the
    /// parents, because an object on a stem, such as a lampshade, can have its own collider.
    /// </summary>
    private static Collider? FindStem(Collider collider)
    {
        for (var t = collider.Transform; t is not null; t = t.Parent)
            if (t.Object.Get<Collider>() is { Bounds.Size: var size } stem && Math.Max(size.X, size.Z) is var width && width < MaxStemWidth && size.Y > width * MinStemSlenderness) return stem;
        return null;
    }

    /// <summary>
    /// Returns the opacity of a stem, such as a tree trunk or a lamp post, and of everything on it. All parts have the same opacity, which changes gradually
    /// while the target walks past.
    /// </summary>
    private float StemOpacity(Collider stem)
    {
        Vector3 sightline = Center - Eye, center = stem.Bounds.Center;
        float part = Vector2.Dot((center - Eye).ToGround(), sightline.ToGround()) / sightline.ToGround().LengthSquared();
        var nearest = Eye + sightline * part;
        float sideDistance = Vector2.Distance(nearest.ToGround(), center.ToGround()), targetDistance = (1 - part) * sightline.Length();
        if (sideDistance >= Radius) return 1;
        float heightAboveTop = nearest.Y - TopOf(stem);
        return Math.Max(SmoothStep(0.55f, Radius, Math.Max(sideDistance, heightAboveTop + 0.3f)), 1 - SmoothStep(0.15f, 0.35f, targetDistance));
    }

    private static float TopOf(Collider stem)
    {
        stem.Object.AllInChildren(renderers);
        float top = 0;
        foreach (var renderer in renderers) top = Math.Max(top, renderer.WorldBounds.Max.Y);
        renderers.Clear();
        return top;
    }

    private static float SmoothStep(float from, float to, float value) => Ease.InOutSine.At(Maths.InverseLerp(from, to, value));
}
