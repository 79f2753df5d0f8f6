using System.Runtime.InteropServices;

namespace Engine;

/// <summary>Triangles of one canvas that share a texture and a material, in the canvas's own space.</summary>
internal sealed class CanvasBatch
{
    private Material? drawn, original;
    private int originalVersion;

    public VertexList Triangles { get; } = new();
    /// <summary>What each graphic in it covers.</summary>
    public List<Rect> Places { get; } = [];
    public Texture? Texture { get; private set; }
    public Material? Material { get; private set; }
    public Texture? Mask { get; private set; }

    public void Begin(Texture? texture, Material? material, Texture? mask)
    {
        (Texture, Material, Mask) = (texture, material, mask);
        Triangles.Clear();
        Places.Clear();
    }

    /// <summary>Several pictures may share a material of their own, each with its own texture in it.</summary>
    public Material Drawn
    {
        get
        {
            if (drawn is null || !ReferenceEquals(original, Material) || Material is not null && Material.Version != originalVersion)
            {
                drawn = Material?.Copy() ?? new Material();
                (original, originalVersion) = (Material, Material?.Version ?? 0);
            }
            if (Material is null)
            {
                var shader = Mask is null ? Shader.Flat : Shader.MaskedWidget;
                if (drawn.Shader != shader) drawn.Shader = shader;
                if (Mask is not null && !ReferenceEquals(drawn.Get<Texture>("_MaskTex"), Mask)) drawn.Set("_MaskTex", Mask);
            }
            if (!ReferenceEquals(drawn.MainTexture, Texture)) drawn.MainTexture = Texture;
            return drawn;
        }
    }
}

/// <summary>
/// What a canvas shows: the graphics below it in the order of the tree, gathered into as few batches as their overlaps allow. A frame in which
/// nothing changes costs one look at each graphic.
/// </summary>
internal sealed class CanvasPicture(Canvas canvas)
{
    /// <summary>A graphic joins an earlier batch only past so many others: looking farther costs more than it saves.</summary>
    private const int FarthestLook = 12, MostTries = 4;

    private readonly List<Graphic> graphics = [];
    private readonly List<CanvasBatch> batches = [];        // the first ones are in use, the others wait
    private readonly Clipper clipper = new();
    private float pixelsPerUnit;
    private int used, lettersRound;
    private bool hasChanged;

    public bool IsOrderStale { get; set; } = true;

    public bool IsEmpty => used == 0;

    /// <summary>All batches in the order of drawing, each a part of the mesh with a material of its own.</summary>
    public Mesh Mesh { get; } = new() { Name = "Canvas" };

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
        for (int tries = 1; lettersRound != GlyphAtlas.Shared.Round; tries++)
        {
            if (tries == MostTries)
            {
                Log.WarnOnce("there are more letters on the screen than fit into their atlas; some are wrong");
                break;
            }
            WatchLetters();
            Gather();
        }
        Fill();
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
        int round = GlyphAtlas.Shared.Round;
        if (now == pixelsPerUnit && round == lettersRound) return;
        (pixelsPerUnit, lettersRound) = (now, round);
        foreach (var graphic in graphics)
            if (graphic.HasLetters) graphic.MarkDirty();
    }

    /// <summary>Whoever moved in the last frame and rests now is drawn once more, on whole pixels.</summary>
    private void WatchPlaces()
    {
        // A move of the whole canvas counts for all that is in it alike, and changes nothing here.
        int whole = canvas.Transform.Version;
        foreach (var graphic in CollectionsMarshal.AsSpan(graphics))
        {
            int version = graphic.Transform.Version - whole;
            bool moves = version != graphic.SeenVersion;
            if (moves || graphic.HasMoved && graphic.HasLetters) hasChanged = true;
            graphic.HasMoved = moves;
            graphic.SeenVersion = version;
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
            var mesh = graphic.Mesh;
            var tint = graphic.Tint;
            float alpha = tint.A * graphic.GroupAlpha;
            if (mesh.Count == 0 || alpha <= 0) continue;
            var toCanvas = graphic.Transform.LocalToWorld * canvas.Transform.WorldToLocal;
            if (graphic.HasLetters && !graphic.HasMoved) LayOnPixels(ref toCanvas);
            var box = graphic.MeshBounds.Transformed(toCanvas);
            var place = Rect.Between(box.Min.XY() + edge, box.Max.XY() - edge);
            var fit = clipper.Compare(graphic.Clip, place);
            if (fit == ClipFit.Outside) continue;
            var batch = FindBatch(graphic, place);
            int first = batch.Triangles.Count;
            if (fit == ClipFit.Inside) Append(mesh, toCanvas, batch.Triangles);
            else clipper.Append(mesh, toCanvas, batch.Triangles);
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
    private CanvasBatch FindBatch(Graphic graphic, Rect place)
    {
        var (texture, material) = (graphic.Texture, graphic.Material);
        for (int i = used - 1; i >= Math.Max(0, used - FarthestLook); i--)
        {
            var candidate = batches[i];
            if (ReferenceEquals(candidate.Texture, texture) && ReferenceEquals(candidate.Material, material) && ReferenceEquals(candidate.Mask, clipper.Shape))
            {
                candidate.Places.Add(place);
                return candidate;
            }
            if (Overlaps(candidate.Places, place)) break;
        }
        if (used == batches.Count) batches.Add(new CanvasBatch());
        var batch = batches[used++];
        batch.Begin(texture, material, clipper.Shape);
        batch.Places.Add(place);
        return batch;
    }

    private static bool Overlaps(List<Rect> places, Rect place)
    {
        foreach (var other in CollectionsMarshal.AsSpan(places))
            if (other.Overlaps(place)) return true;
        return false;
    }

    /// <summary>The mesh keeps arrays that are larger than needed, so that a moving picture leaves no garbage; its parts end where the triangles do.</summary>
    private void Fill()
    {
        int vertices = 0, indices = 0;
        bool isMasked = false;
        foreach (var batch in CollectionsMarshal.AsSpan(batches)[..used])
        {
            isMasked |= batch.Mask is not null;
            vertices += batch.Triangles.Count;
            indices += batch.Triangles.TriangleCount * 3;
        }
        MakeRoom(vertices, indices, isMasked);
        var (places, colors, uv, masks, triangles) = (Mesh.Vertices, Mesh.Colors, Mesh.Uv, Mesh.Uv2, Mesh.Triangles);
        Vector3 min = new(float.MaxValue), max = new(float.MinValue);
        int vertex = 0, index = 0;
        for (int part = 0; part < used; part++)
        {
            int first = vertex;
            foreach (ref readonly var corner in batches[part].Triangles.Vertices)
            {
                (places[vertex], colors[vertex], uv[vertex]) = (corner.Position, corner.Color, corner.UV);
                if (masks.Length > 0) masks[vertex] = corner.MaskUV;
                min = Vector3.Min(min, corner.Position);
                max = Vector3.Max(max, corner.Position);
                vertex++;
            }
            foreach (int corner in batches[part].Triangles.Triangles) triangles[index++] = first + corner;
            Mesh.PartEnds[part] = index;
            canvas.SharedMaterials[part] = batches[part].Drawn;
        }
        Mesh.Apply();
        Mesh.Bounds = vertex == 0 ? default : Box.Between(min, max);
    }

    private void MakeRoom(int vertices, int indices, bool isMasked)
    {
        if (Mesh.Vertices.Length < vertices || Mesh.Vertices.Length > vertices * 4 + 256)
        {
            int room = vertices + vertices / 2;
            (Mesh.Vertices, Mesh.Colors, Mesh.Uv) = (new Vector3[room], new Color32[room], new Vector2[room]);
        }
        int maskRoom = isMasked ? Mesh.Vertices.Length : 0;
        if (Mesh.Uv2.Length != maskRoom) Mesh.Uv2 = new Vector2[maskRoom];
        if (Mesh.Triangles.Length < indices || Mesh.Triangles.Length > indices * 4 + 384) Mesh.Triangles = new int[indices + indices / 2];
        if (Mesh.PartEnds.Length != used) Mesh.PartEnds = new int[used];
        if (canvas.SharedMaterials.Length != used) canvas.SharedMaterials = new Material[used];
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
