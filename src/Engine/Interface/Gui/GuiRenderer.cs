using System.Runtime.InteropServices;

namespace Engine;

/// <summary>Draws the developer windows in front of everything else.</summary>
internal sealed class GuiRenderer : Renderer
{
    private readonly List<Batch> _batches = [];
    private readonly BatchMesh _mesh;
    private int _batchCount;

    public GuiRenderer() => _mesh = new BatchMesh(this);

    public override bool IsOverlay => true;
    public override Mesh? DrawnMesh => _mesh.Drawn;

    public void Clear() => _batchCount = 0;

    /// <summary>Adds a rectangle, cut off at the clipping rectangle.</summary>
    /// <remarks>Unlike in <see cref="Gui"/>, the y axis points up.</remarks>
    public void Add(Rect rect, Rect uv, Texture? texture, Color32 color, Rect clip)
    {
        var (min, max) = (Vector2.Max(rect.Min, clip.Min), Vector2.Min(rect.Max, clip.Max));
        if (max.X <= min.X || max.Y <= min.Y || rect.Width <= 0 || rect.Height <= 0) return;
        if (_batchCount == 0 || !ReferenceEquals(_batches[_batchCount - 1].Texture, texture))
        {
            if (_batchCount == _batches.Count) _batches.Add(new Batch());
            _batches[_batchCount++].Begin(texture, null, null);
        }
        Vector2 from = (min - rect.Min) / rect.Size, to = (max - rect.Min) / rect.Size;
        var visibleUv = Rect.Between(uv.Min + uv.Size * from, uv.Min + uv.Size * to);
        _batches[_batchCount - 1].Triangles.AddQuad(Rect.Between(min, max), visibleUv, color);
    }

    public void Fill() => _mesh.Fill(CollectionsMarshal.AsSpan(_batches)[.._batchCount]);
}
