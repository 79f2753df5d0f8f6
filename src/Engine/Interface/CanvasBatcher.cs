using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// Merges the graphics below a canvas into as few batches as possible, without changing which graphic is on top.
/// </summary>
/// <remarks>
/// If no graphic has changed since the last frame, the batches are reused, and only one check per graphic is necessary.
/// </remarks>
internal sealed class CanvasBatcher(Canvas canvas)
{
    // MaxSearchedBatches: a graphic can only join one of the last batches, because searching more would cost more time
    // than it saves.
    // MaxAttempts: how often the batches are built if the glyph atlas changes each time.
    private const int MaxSearchedBatches = 12, MaxAttempts = 4;

    private readonly List<Graphic> _graphics = [];
    private readonly List<Batch> _batches = [];       // the first _batchCount are in use, the others are kept for reuse
    private readonly Clipper _clipper = new();
    private readonly BatchMesh _mesh = new(canvas);
    private float _pixelsPerUnit;
    private int _batchCount, _atlasVersion;
    private bool _hasChanged;

    public bool IsOrderStale { get; set; } = true;

    public Mesh? Mesh => _mesh.Drawn;

    /// <summary>All enabled graphics in drawing order: the last one is on top.</summary>
    public IReadOnlyList<Graphic> Graphics
    {
        get
        {
            if (IsOrderStale) Collect();
            return _graphics;
        }
    }

    public void MarkChanged() => _hasChanged = true;

    public void Update()
    {
        if (IsOrderStale) Collect();
        UpdateTextResolution();
        DetectMovement();
        if (!_hasChanged) return;
        BuildBatches();
        // Rasterizing text can clear and enlarge the glyph atlas. The texture coordinates of all text are then wrong,
        // so the batches have to be built again.
        for (int attempt = 1; _atlasVersion != GlyphAtlas.Shared.Version; attempt++)
        {
            if (attempt == MaxAttempts)
            {
                Log.WarnOnce("glyph atlas: too many different characters and font sizes on the screen; some characters are drawn incorrectly");
                break;
            }
            UpdateTextResolution();
            BuildBatches();
        }
        _mesh.Fill(CollectionsMarshal.AsSpan(_batches)[.._batchCount]);
        _hasChanged = false;
    }

    // ---- Collecting graphics ----

    private void Collect()
    {
        IsOrderStale = false;
        _hasChanged = true;
        _graphics.Clear();
        // A nested canvas inherits the alpha and the clipping of the canvas around it.
        var above = canvas.Transform.Parent;
        Collect(canvas.Transform, CanvasGroup.Above(above).Alpha, above?.Object.InParents<ClippingArea>());
    }

    private void Collect(Transform transform, float alpha, ClippingArea? clip)
    {
        if (!transform.Object.ActiveInHierarchy) return;
        var components = transform.Object.Components;
        ClippingArea? ownClip = null;
        for (int i = 0; i < components.Count; i++)
        {
            if (!components[i].Enabled || components[i].IsGone) continue;
            if (components[i] is Canvas other && other != canvas) return; // a nested canvas draws its own children
            if (components[i] is CanvasGroup group) alpha *= group.Alpha;
            else if (components[i] is ClippingArea area) ownClip = area;
        }
        for (int i = 0; i < components.Count; i++)
        {
            if (components[i] is not Graphic graphic || !graphic.IsActiveAndEnabled) continue;
            graphic.GroupAlpha = alpha;
            graphic.Clip = clip;
            if (ownClip is not Mask { ShowPicture: false }) _graphics.Add(graphic);
        }
        if (ownClip is not null) ownClip.Outer = clip;
        for (int i = 0; i < transform.ChildCount; i++) Collect(transform.Child(i), alpha, ownClip ?? clip);
    }

    // ---- Detecting changes ----

    /// <summary>Rebuilds all text if its size on the screen has changed, or if the glyph atlas was cleared.</summary>
    private void UpdateTextResolution()
    {
        float newPixelsPerUnit = canvas.PixelsPerUnit;
        int newVersion = GlyphAtlas.Shared.Version;
        if (newPixelsPerUnit == _pixelsPerUnit && newVersion == _atlasVersion) return;
        (_pixelsPerUnit, _atlasVersion) = (newPixelsPerUnit, newVersion);
        foreach (var graphic in _graphics)
            if (graphic.HasText) graphic.MarkDirty();
    }

    /// <summary>
    /// Detects graphics that move. Text is only aligned to whole pixels while it doesn't move, so it is drawn again
    /// when it has stopped.
    /// </summary>
    private void DetectMovement()
    {
        // When the whole canvas moves, the versions of its graphics increase, too. This movement needs no new mesh, so
        // subtract the version of the canvas.
        int canvasVersion = canvas.Transform.Version;
        foreach (var graphic in CollectionsMarshal.AsSpan(_graphics))
        {
            int version = graphic.Transform.Version - canvasVersion;
            bool isMoving = version != graphic.DrawnVersion;
            if (isMoving || graphic.HasMoved && graphic.HasText) _hasChanged = true;
            graphic.HasMoved = isMoving;
            graphic.DrawnVersion = version;
        }
    }

    // ---- Building batches ----

    private void BuildBatches()
    {
        // Sprites have a transparent border of one pixel. Borders may overlap, so leave them out of the rectangles that
        // are checked for overlaps.
        var edge = new Vector2(1.5f / Math.Max(_pixelsPerUnit, 1e-3f));
        _batchCount = 0;
        _clipper.Begin(canvas);
        foreach (var graphic in CollectionsMarshal.AsSpan(_graphics))
        {
            var triangles = graphic.Mesh;
            var tint = graphic.Tint;
            float alpha = tint.A * graphic.GroupAlpha;
            if (triangles.Count == 0 || alpha <= 0) continue;
            var toCanvas = graphic.Transform.LocalToWorld * canvas.Transform.WorldToLocal;
            if (graphic.HasText && !graphic.HasMoved) SnapToPixels(ref toCanvas);
            var box = graphic.MeshBounds.Transformed(toCanvas);
            var rect = Rect.Between(box.Min.XY() + edge, box.Max.XY() - edge);
            var fit = _clipper.Compare(graphic.Clip, rect);
            if (fit == ClipFit.Outside) continue;
            var batch = FindBatch(graphic, rect);
            int first = batch.Triangles.Count;
            if (fit == ClipFit.Inside) Append(triangles, toCanvas, batch.Triangles);
            else _clipper.Append(triangles, toCanvas, batch.Triangles);
            ApplyTint(batch.Triangles.Vertices[first..], tint.WithAlpha(alpha));
        }
    }

    private void SnapToPixels(ref Matrix4x4 toCanvas)
    {
        if (Math.Abs(toCanvas.M11 - 1) > 1e-4f || Math.Abs(toCanvas.M12) > 1e-4f || _pixelsPerUnit <= 0) return;
        // Lower left corner of the canvas, aligned to screen pixels.
        var origin = canvas.Transform is LayoutRect rect ? rect.Rect.Position : Vector2.Zero;
        toCanvas.M41 = MathF.Round((toCanvas.M41 - origin.X) * _pixelsPerUnit) / _pixelsPerUnit + origin.X;
        toCanvas.M42 = MathF.Round((toCanvas.M42 - origin.Y) * _pixelsPerUnit) / _pixelsPerUnit + origin.Y;
    }

    /// <summary>
    /// Returns an existing batch that the graphic can join, or a new one. Later batches are drawn on top. So if the
    /// graphic overlaps a batch, it can't join an earlier one.
    /// </summary>
    private Batch FindBatch(Graphic graphic, Rect rect)
    {
        var (texture, material) = (graphic.Texture, graphic.Material);
        for (int i = _batchCount - 1; i >= Math.Max(0, _batchCount - MaxSearchedBatches); i--)
        {
            var candidate = _batches[i];
            if (candidate.IsDrawnWith(texture, material, _clipper.Shape))
            {
                candidate.Rects.Add(rect);
                return candidate;
            }
            if (Overlaps(candidate.Rects, rect)) break;
        }
        if (_batchCount == _batches.Count) _batches.Add(new Batch());
        var batch = _batches[_batchCount++];
        batch.Begin(texture, material, _clipper.Shape);
        batch.Rects.Add(rect);
        return batch;
    }

    private static bool Overlaps(List<Rect> rects, Rect rect)
    {
        foreach (var other in CollectionsMarshal.AsSpan(rects))
            if (other.Overlaps(rect)) return true;
        return false;
    }

    private static void Append(VertexList mesh, in Matrix4x4 toCanvas, VertexList into)
    {
        int first = into.Count;
        foreach (ref readonly var vertex in mesh.Vertices)
            into.Add(vertex with { Position = Vector3.Transform(vertex.Position, toCanvas) });
        var triangles = mesh.Triangles;
        for (int i = 0; i < triangles.Length; i += 3)
            into.AddTriangle(first + triangles[i], first + triangles[i + 1], first + triangles[i + 2]);
    }

    private static void ApplyTint(Span<Vertex> vertices, Color tint)
    {
        if (tint.Equals(Color.White)) return;
        foreach (ref var vertex in vertices)
        {
            var c = vertex.Color;
            vertex.Color = new Color32(
                Multiply(c.R, tint.R), Multiply(c.G, tint.G), Multiply(c.B, tint.B), Multiply(c.A, tint.A));
        }

        static byte Multiply(byte value, float factor) => (byte)Math.Clamp(value * factor + 0.5f, 0, 255);
    }
}
