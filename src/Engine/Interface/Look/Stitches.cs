namespace Engine;

/// <summary>A running stitch along the edge of its rectangle. The stitches share out the way evenly, so that none is cut, whatever the size.</summary>
public class Stitches : Graphic
{
    private const float Usual = 17;                         // from one stitch to the next

    [Authored] public virtual Sprite? Dash { get; set => Change(ref field, value); }
    /// <summary>How far within the edge it runs.</summary>
    [Authored] public virtual float Inset { get; set => Change(ref field, value); } = 8;
    /// <summary>Of the corners; a large one makes a round piece.</summary>
    [Authored] public virtual float Radius { get; set => Change(ref field, value); } = 20;
    [Authored] public virtual float Thickness { get; set => Change(ref field, value); } = 1;

    public override Texture? Texture => Dash?.Texture;

    private void Change<T>(ref T part, T to)
    {
        part = to;
        MarkDirty();
    }

    public override void BuildMesh(VertexList into)
    {
        if (Dash is not { Texture: { } texture } dash) return;
        var place = Rect.Rect;
        var half = place.Size / 2 - new Vector2(Inset);
        if (half.X <= 0 || half.Y <= 0) return;
        float radius = Math.Clamp(Radius, 0, Math.Min(half.X, half.Y));
        var straight = half - new Vector2(radius);
        float bend = radius * MathF.PI / 2, round = 4 * bend + 4 * (straight.X + straight.Y);
        int count = Math.Clamp((int)MathF.Round(round / Usual), 4, 500);
        var size = dash.Rect.Size / dash.PixelsPerUnit / 2 * Thickness;
        var whole = new Vector2(texture.Width, texture.Height);
        var uv = Engine.Rect.Between(dash.Rect.Min / whole, dash.Rect.Max / whole);
        for (int i = 0; i < count; i++)
        {
            var (at, along) = Walk((i + 0.5f) * round / count);
            at += place.Center;
            var (x, y) = (along * size.X, new Vector2(-along.Y, along.X) * size.Y);
            int first = into.Count;
            into.Add(new Vertex(new(at - x - y, 0), Color, uv.Min));
            into.Add(new Vertex(new(at - x + y, 0), Color, new(uv.XMin, uv.YMax)));
            into.Add(new Vertex(new(at + x + y, 0), Color, uv.Max));
            into.Add(new Vertex(new(at + x - y, 0), Color, new(uv.XMax, uv.YMin)));
            into.AddTriangle(first, first + 1, first + 2);
            into.AddTriangle(first, first + 2, first + 3);
        }

        // Clockwise from the middle of the upper edge, through one quarter after the other: each is the one before, turned.
        (Vector2 At, Vector2 Along) Walk(float way)
        {
            var side = straight;
            Vector2 forwards = Vector2.UnitX, outwards = Vector2.UnitY;
            way += side.X + bend / 2 + side.Y;                              // begins in the middle of the left edge's quarter
            for (int turn = 0; ; turn = (turn + 1) % 4)
            {
                float edge = 2 * (turn % 2 == 0 ? straight.X : straight.Y), reach = turn % 2 == 0 ? straight.Y : straight.X;
                if (way <= edge) return (forwards * (way - edge / 2) + outwards * (reach + radius), forwards);
                way -= edge;
                if (way <= bend)
                {
                    float angle = way / Math.Max(radius, 1e-3f);
                    var (sin, cos) = MathF.SinCos(angle);
                    return (forwards * (edge / 2 + radius * sin) + outwards * (reach + radius * cos), forwards * cos - outwards * sin);
                }
                way -= bend;
                (forwards, outwards) = (-outwards, forwards);
            }
        }
    }
}
