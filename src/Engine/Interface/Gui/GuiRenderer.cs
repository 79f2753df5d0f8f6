using System.Runtime.InteropServices;

namespace Engine;

/// <summary>Draws the developer's windows over everything else.</summary>
internal sealed class GuiRenderer : Renderer
{
    private readonly List<Batch> batches = [];
    private readonly BatchMesh mesh;
    private int used;

    public GuiRenderer() => mesh = new BatchMesh(this);

    public override bool IsOverlay => true;
    public override Mesh? DrawnMesh => mesh.Drawn;

    public void Clear() => used = 0;

    /// <summary>Rectangles have y up here, and are cut to the part of the screen that may be drawn on.</summary>
    public void Add(Rect place, Rect uv, Texture? texture, Color32 color, Rect clip)
    {
        var (min, max) = (Vector2.Max(place.Min, clip.Min), Vector2.Min(place.Max, clip.Max));
        if (max.X <= min.X || max.Y <= min.Y || place.Width <= 0 || place.Height <= 0) return;
        if (used == 0 || !ReferenceEquals(batches[used - 1].Texture, texture))
        {
            if (used == batches.Count) batches.Add(new Batch());
            batches[used++].Begin(texture, null, null);
        }
        Vector2 from = (min - place.Min) / place.Size, to = (max - place.Min) / place.Size;
        batches[used - 1].Triangles.AddQuad(Rect.Between(min, max), Rect.Between(uv.Min + uv.Size * from, uv.Min + uv.Size * to), color);
    }

    public void Fill() => mesh.Fill(CollectionsMarshal.AsSpan(batches)[..used]);
}
