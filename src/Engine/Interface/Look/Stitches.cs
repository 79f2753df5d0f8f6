namespace Engine;

/// <summary>Draws a running stitch along the edge of its rectangle.</summary>
/// <remarks>The stitches are spaced evenly, so that none is cut off at any size.</remarks>
public class Stitches : Graphic
{
    // UI units between two stitches of the drawn seam, before the distance is adjusted to the length of the edge.
    private const float StitchDistance = 17;

    [Authored] public virtual Sprite? Dash { get; set => Change(ref field, value); }
    /// <summary>
    /// Distance between the edge of the rectangle and the dashed line that is drawn inside it and looks like a seam.
    /// </summary>
    [Authored] public virtual float Inset { get; set => Change(ref field, value); } = 8;
    /// <summary>Radius of the corners. A large value makes the outline round.</summary>
    [Authored] public virtual float Radius { get; set => Change(ref field, value); } = 20;
    /// <summary>Scales each stitch as a whole: its length as well as its thickness.</summary>
    [Authored] public virtual float Thickness { get; set => Change(ref field, value); } = 1;

    public override Texture? Texture => Dash?.Texture;

    private void Change<T>(ref T current, T value)
    {
        current = value;
        MarkDirty();
    }

    public override void BuildMesh(VertexList into) => AddSeam(into, Color, Thickness);

    protected void AddSeam(VertexList into, Color color, float thickness)
    {
        if (Dash is not { Texture: { } texture } dash) return;
        var rect = Rect.Rect;
        var half = rect.Size / 2 - new Vector2(Inset);
        if (half.X <= 0 || half.Y <= 0) return;
        float radius = Math.Clamp(Radius, 0, Math.Min(half.X, half.Y));
        var straight = half - new Vector2(radius);
        float arc = radius * MathF.PI / 2, perimeter = 4 * arc + 4 * (straight.X + straight.Y);
        int count = Math.Clamp((int)MathF.Round(perimeter / StitchDistance), 4, 500);
        var size = dash.Rect.Size / dash.PixelsPerUnit / 2 * thickness;
        var textureSize = new Vector2(texture.Width, texture.Height);
        var uv = Engine.Rect.Between(dash.Rect.Min / textureSize, dash.Rect.Max / textureSize);
        for (int i = 0; i < count; i++)
        {
            var (position, direction) = PointAt((i + 0.5f) * perimeter / count);
            position += rect.Center;
            var (x, y) = (direction * size.X, new Vector2(-direction.Y, direction.X) * size.Y);
            int first = into.Count;
            into.Add(new Vertex(new(position - x - y, 0), color, uv.Min));
            into.Add(new Vertex(new(position - x + y, 0), color, new(uv.XMin, uv.YMax)));
            into.Add(new Vertex(new(position + x + y, 0), color, uv.Max));
            into.Add(new Vertex(new(position + x - y, 0), color, new(uv.XMax, uv.YMin)));
            into.AddTriangle(first, first + 1, first + 2);
            into.AddTriangle(first, first + 2, first + 3);
        }

        // Returns the point and the direction at a distance along the outline, clockwise. Each pass of the loop handles
        // one edge and the corner after it.
        (Vector2 Position, Vector2 Direction) PointAt(float distance)
        {
            var side = straight;
            Vector2 forwards = Vector2.UnitX, outwards = Vector2.UnitY;
            // Distance 0 is the point a quarter of the outline after the middle of the upper left corner.
            distance += side.X + arc / 2 + side.Y;
            for (int quarter = 0; ; quarter = (quarter + 1) % 4)
            {
                bool isHorizontal = quarter % 2 == 0;
                float edge = 2 * (isHorizontal ? straight.X : straight.Y);
                float reach = isHorizontal ? straight.Y : straight.X;
                if (distance <= edge) return (forwards * (distance - edge / 2) + outwards * (reach + radius), forwards);
                distance -= edge;
                if (distance <= arc)
                {
                    float angle = distance / Math.Max(radius, 1e-3f);
                    var (sin, cos) = MathF.SinCos(angle);
                    var point = forwards * (edge / 2 + radius * sin) + outwards * (reach + radius * cos);
                    return (point, forwards * cos - outwards * sin);
                }
                distance -= arc;
                (forwards, outwards) = (-outwards, forwards);
            }
        }
    }
}
