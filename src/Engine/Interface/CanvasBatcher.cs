using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// What a canvas shows: the graphics below it in the order of the tree, gathered into as few batches as their overlaps allow. A frame in which
/// nothing changes costs one look at each graphic.
/// </summary>
internal sealed class CanvasBatcher(Canvas canvas)
{
    /// <summary>A graphic joins an earlier batch only past so many others: looking farther costs more than it saves.</summary>
    private const int FarthestLook = 12, MostTries = 4;

    private readonly List<Graphic> graphics = [];
    private readonly List<Batch> batches = [];        // the first ones are in use, the others wait
    private readonly Clipper clipper = new();
    private readonly BatchMesh mesh = new(canvas);
    private float pixelsPerUnit;
    private int used, lettersRound;
    private bool hasChanged;

    public bool IsOrderStale { get; set; } = true;

    public Mesh? Mesh => mesh.Drawn;

    /// <summary>In the order of drawing: the last one lies on top.</summary>
    public IReadOnlyList<Graphic> Graphics
    {
        get
        {
            if (IsOrderStale) Collect();
            return graphics;
        }
    }

    public void MarkChanged() => hasChanged = true;

    public void Update()
    {
        if (IsOrderStale) Collect();
        WatchLetters();
        WatchPlaces();
        if (!hasChanged) return;
        Gather();
        // The atlas may begin anew under way, with more room: earlier letters lie elsewhere then.
        for (int tries = 1; lettersRound != GlyphAtlas.Shared.Version; tries++)
        {
            if (tries == MostTries)
            {
                Log.WarnOnce("there are more letters on the screen than fit into their atlas; some are wrong");
                break;
            }
            WatchLetters();
            Gather();
        }
        mesh.Fill(CollectionsMarshal.AsSpan(batches)[..used]);
        hasChanged = false;
    }

    // ---- What is in it ----

    private void Collect()
    {
        IsOrderStale = false;
        hasChanged = true;
        graphics.Clear();
        // One canvas in another shares its fading and its masks.
        var above = canvas.Transform.Parent;
        Collect(canvas.Transform, CanvasGroup.Above(above).Alpha, above?.Object.InParents<ClippingArea>());
    }

    private void Collect(Transform at, float alpha, ClippingArea? clip)
    {
        if (!at.Object.ActiveInHierarchy) return;
        var parts = at.Object.Components;
        ClippingArea? own = null;
        for (int i = 0; i < parts.Count; i++)
        {
            if (!parts[i].Enabled || parts[i].IsGone) continue;
            if (parts[i] is Canvas other && other != canvas) return;    // draws what is below it by itself
            if (parts[i] is CanvasGroup group) alpha *= group.Alpha;
            else if (parts[i] is ClippingArea area) own = area;
        }
        for (int i = 0; i < parts.Count; i++)
        {
            if (parts[i] is not Graphic graphic || !graphic.IsActiveAndEnabled) continue;
            graphic.GroupAlpha = alpha;
            graphic.Clip = clip;
            if (own is not Mask { ShowPicture: false }) graphics.Add(graphic);
        }
        if (own is not null) own.Outer = clip;
        for (int i = 0; i < at.ChildCount; i++) Collect(at.Child(i), alpha, own ?? clip);
    }

    // ---- What has changed ----

    private void WatchLetters()
    {
        float now = canvas.PixelsPerUnit;
        int round = GlyphAtlas.Shared.Version;
        if (now == pixelsPerUnit && round == lettersRound) return;
        (pixelsPerUnit, lettersRound) = (now, round);
        foreach (var graphic in graphics)
            if (graphic.HasText) graphic.MarkDirty();
    }

    /// <summary>Whoever moved in the last frame and rests now is drawn once more, on whole pixels.</summary>
    private void WatchPlaces()
    {
        // A move of the whole canvas counts for all that is in it alike, and changes nothing here.
        int whole = canvas.Transform.Version;
        foreach (var graphic in CollectionsMarshal.AsSpan(graphics))
        {
            int version = graphic.Transform.Version - whole;
            bool moves = version != graphic.DrawnVersion;
            if (moves || graphic.HasMoved && graphic.HasText) hasChanged = true;
            graphic.HasMoved = moves;
            graphic.DrawnVersion = version;
        }
    }

    // ---- Gathering ----

    private void Gather()
    {
        // Pictures have a clear pixel around them: neighbours that only share that do not lie on each other.
        var edge = new Vector2(1.5f / Math.Max(pixelsPerUnit, 1e-3f));
        used = 0;
        clipper.Begin(canvas);
        foreach (var graphic in CollectionsMarshal.AsSpan(graphics))
        {
            var triangles = graphic.Mesh;
            var tint = graphic.Tint;
            float alpha = tint.A * graphic.GroupAlpha;
            if (triangles.Count == 0 || alpha <= 0) continue;
            var toCanvas = graphic.Transform.LocalToWorld * canvas.Transform.WorldToLocal;
            if (graphic.HasText && !graphic.HasMoved) LayOnPixels(ref toCanvas);
            var box = graphic.MeshBounds.Transformed(toCanvas);
            var place = Rect.Between(box.Min.XY() + edge, box.Max.XY() - edge);
            var fit = clipper.Compare(graphic.Clip, place);
            if (fit == ClipFit.Outside) continue;
            var batch = FindBatch(graphic, place);
            int first = batch.Triangles.Count;
            if (fit == ClipFit.Inside) Append(triangles, toCanvas, batch.Triangles);
            else clipper.Append(triangles, toCanvas, batch.Triangles);
            Dye(batch.Triangles.Vertices[first..], tint.WithAlpha(alpha));
        }
    }

    private void LayOnPixels(ref Matrix4x4 toCanvas)
    {
        if (Math.Abs(toCanvas.M11 - 1) > 1e-4f || Math.Abs(toCanvas.M12) > 1e-4f || pixelsPerUnit <= 0) return;
        var origin = canvas.Transform is LayoutRect rect ? rect.Rect.Position : Vector2.Zero;   // its corner lies on the corner of a pixel
        toCanvas.M41 = MathF.Round((toCanvas.M41 - origin.X) * pixelsPerUnit) / pixelsPerUnit + origin.X;
        toCanvas.M42 = MathF.Round((toCanvas.M42 - origin.Y) * pixelsPerUnit) / pixelsPerUnit + origin.Y;
    }

    /// <summary>The last batch that it may join without being drawn below something that it lies on.</summary>
    private Batch FindBatch(Graphic graphic, Rect place)
    {
        var (texture, material) = (graphic.Texture, graphic.Material);
        for (int i = used - 1; i >= Math.Max(0, used - FarthestLook); i--)
        {
            var candidate = batches[i];
            if (ReferenceEquals(candidate.Texture, texture) && ReferenceEquals(candidate.Material, material) && ReferenceEquals(candidate.Mask, clipper.Shape))
            {
                candidate.Rects.Add(place);
                return candidate;
            }
            if (Overlaps(candidate.Rects, place)) break;
        }
        if (used == batches.Count) batches.Add(new Batch());
        var batch = batches[used++];
        batch.Begin(texture, material, clipper.Shape);
        batch.Rects.Add(place);
        return batch;
    }

    private static bool Overlaps(List<Rect> places, Rect place)
    {
        foreach (var other in CollectionsMarshal.AsSpan(places))
            if (other.Overlaps(place)) return true;
        return false;
    }

    private static void Append(VertexList mesh, in Matrix4x4 toCanvas, VertexList into)
    {
        int first = into.Count;
        foreach (ref readonly var vertex in mesh.Vertices) into.Add(vertex with { Position = Vector3.Transform(vertex.Position, toCanvas) });
        var triangles = mesh.Triangles;
        for (int i = 0; i < triangles.Length; i += 3) into.AddTriangle(first + triangles[i], first + triangles[i + 1], first + triangles[i + 2]);
    }

    private static void Dye(Span<Vertex> vertices, Color tint)
    {
        if (tint.Equals(Color.White)) return;
        foreach (ref var vertex in vertices)
        {
            var c = vertex.Color;
            vertex.Color = new Color32(Part(c.R, tint.R), Part(c.G, tint.G), Part(c.B, tint.B), Part(c.A, tint.A));
        }

        static byte Part(byte of, float by) => (byte)Math.Clamp(of * by + 0.5f, 0, 255);
    }
}
