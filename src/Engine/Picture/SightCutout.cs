namespace Engine;

/// <summary>What is left of a drawn thing that stands before somebody.</summary>
/// <param name="Opacity">Of all of it.</param>
/// <param name="HasHole">And there is a hole in that.</param>
public readonly record struct OccluderVisibility(float Opacity, bool HasHole)
{
    public static readonly OccluderVisibility Full = new(1, false);
}

/// <summary>
/// The way from the eye to whom it is to be kept in sight, and what becomes of all that stands in it. A wall, a roof or a crown has a soft round hole; but a
/// lamp, a pole or a trunk goes with all that it carries, or that would hang in the air. People stay: nobody sees through anybody.
/// </summary>
public readonly record struct SightCutout(Vector3 Eye, Transform Target, Vector3 Center, float Radius, LayerMask Through)
{
    private const float Thin = 0.7f;                         // metres; a hole would only break it apart
    private const float Before = 0.5f;                       // what is no nearer than this stands beside her
    private const float Widest = 1.6f, Slender = 1.8f;       // is what stands on a foot, and so many times as high
    private const float Highest = 4;                         // is what it carries, and goes with it from before her, too

    private static readonly List<MeshRenderer> parts = [];

    public OccluderVisibility Of(Renderer drawn, in Box bounds)
    {
        if (drawn is not MeshRenderer || !Through.Has(drawn.Object.Layer) || !IsInWay(bounds, Highest) || drawn.Transform.IsChildOf(Target)) return OccluderVisibility.Full;      // what she carries is to be seen, too
        float left = 1;
        if (drawn.Object.InParents<Collider>() is { } thing)
        {
            if (thing.Object.InChildren<SkinnedRenderer>() is not null) return OccluderVisibility.Full;           // somebody's hat
            if (FootOf(thing) is { } foot) left = ShareLeft(foot);
        }
        return new(left, bounds.Size is not { X: < Thin, Z: < Thin } && IsInWay(bounds, Radius));
    }

    /// <summary>Whether eyes and fingers get through it there.</summary>
    public bool IsCutAwayAt(Renderer drawn, Vector3 at) => Of(drawn, drawn.WorldBounds) is var opening && (opening.Opacity < 0.5f || opening.HasHole && IsInHole(at));

    // ---- A hole ----

    /// <summary>The box, as wide around as the hole, and the line of sight.</summary>
    /// <param name="above">And below it.</param>
    private bool IsInWay(in Box bounds, float above)
    {
        var way = Center - Eye;
        float far = way.Length();
        way /= far;
        Vector3 half = bounds.Size / 2 + new Vector3(Radius, above, Radius), a = (bounds.Center - half - Eye) / way, b = (bounds.Center + half - Eye) / way;
        Vector3 first = Vector3.Min(a, b), last = Vector3.Max(a, b);
        float from = Math.Max(first.X, Math.Max(first.Y, first.Z)), to = Math.Min(last.X, Math.Min(last.Y, last.Z));
        return from < to && to > 0 && from < far - Before;
    }

    /// <summary>Where more than half is gone. "toy.fs" draws the same hole.</summary>
    private bool IsInHole(Vector3 at)
    {
        Vector3 way = Center - Eye, sight = at - Eye;
        float share = Vector3.Dot(sight, way) / way.LengthSquared();
        return share > 0 && (1 - share) * way.Length() > 0.85f && Vector3.Distance(sight / share, way) < Radius * 0.86f;
    }

    // ---- What stands on a foot ----

    /// <summary>What one bumps into tells. It may carry something that is met by itself.</summary>
    private static Collider? FootOf(Collider thing)
    {
        for (var t = thing.Transform; t is not null; t = t.Parent)
            if (t.Object.Get<Collider>() is { Bounds.Size: var size } foot && Math.Max(size.X, size.Z) is var wide && wide < Widest && size.Y > wide * Slender) return foot;
        return null;
    }

    /// <summary>All parts of it go and come alike, as softly as she walks past.</summary>
    private float ShareLeft(Collider foot)
    {
        Vector3 way = Center - Eye, stem = foot.Bounds.Center;
        float share = Vector2.Dot((stem - Eye).ToGround(), way.ToGround()) / way.ToGround().LengthSquared();
        var passes = Eye + way * share;
        float aside = Vector2.Distance(passes.ToGround(), stem.ToGround()), before = (1 - share) * way.Length();
        if (aside >= Radius) return 1;
        float above = passes.Y - TopOf(foot);
        return Math.Max(Softly(0.55f, Radius, Math.Max(aside, above + 0.3f)), 1 - Softly(0.15f, 0.35f, before));
    }

    private static float TopOf(Collider foot)
    {
        foot.Object.AllInChildren(parts);
        float top = 0;
        foreach (var part in parts) top = Math.Max(top, part.WorldBounds.Max.Y);
        parts.Clear();
        return top;
    }

    private static float Softly(float from, float to, float value) => Ease.InOutSine.At(Maths.InverseLerp(from, to, value));
}
