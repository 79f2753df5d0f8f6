namespace Desktop.Drawing;

/// <summary>The way from the eye to whom it is to be kept in sight. What stands in it is drawn with a hole.</summary>
internal readonly record struct Peephole(Vector3 Eye, Transform Whom, Vector3 Center, float Radius, LayerMask Through)
{
    private const float Thin = 0.7f;                         // posts hide nobody, and would only break apart
    private const float Before = 0.5f;                       // what is no nearer than this stands beside her

    public static Peephole? Of(Camera camera) =>
        camera.Get<KeepInSight>() is { Target: { IsGone: false } target } kept ? new(camera.Transform.Position, target, target.ToWorld(kept.Center), kept.Radius, kept.Through) : null;

    public bool Opens(Renderer renderer, in Box bounds)
    {
        if (renderer is SkinnedRenderer || !Through.Has(renderer.Object.Layer) || bounds.Size is { X: < Thin, Z: < Thin }) return false;
        var way = Center - Eye;
        float far = way.Length();
        way /= far;
        // The box, as wide around as the hole, and the line of sight.
        Vector3 half = bounds.Size / 2 + new Vector3(Radius), a = (bounds.Center - half - Eye) / way, b = (bounds.Center + half - Eye) / way;
        Vector3 first = Vector3.Min(a, b), last = Vector3.Max(a, b);
        float from = Math.Max(first.X, Math.Max(first.Y, first.Z)), to = Math.Min(last.X, Math.Min(last.Y, last.Z));
        return from < to && to > 0 && from < far - Before && !renderer.Transform.IsChildOf(Whom);      // what she carries is to be seen, too
    }
}
