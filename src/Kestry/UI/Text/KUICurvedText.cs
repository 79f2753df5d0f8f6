namespace Kestry.UI;

/// <summary>Text that follows a circle. The middle of the text is at the top of the circle.</summary>
public class KUICurvedText : KUIText
{
    // The radius of the circle is radius * scaleFactor, in canvas units. The text can fill wrapAngle degrees of the
    // circle.
    [Authored] public float radius = 0.5f, wrapAngle = 360, scaleFactor = 100;
    private float _radius = -1, _scaleFactor = -1, _circumference = -1;

    public float Circumference
    {
        get
        {
            if (radius == _radius && scaleFactor == _scaleFactor) return _circumference;
            (_radius, _scaleFactor) = (radius, scaleFactor);
            return _circumference = radius * MathF.Tau * scaleFactor;
        }
    }

    protected override void Update() => Rect.SetSize(0, Circumference * wrapAngle / 360);

    /// <summary>Bends the flat mesh: x becomes the position along the circle, and y the distance from it.</summary>
    public override void BuildMesh(VertexList into)
    {
        int first = into.Count;
        base.BuildMesh(into);
        float distance = radius * scaleFactor;
        foreach (ref var vertex in into.Vertices[first..])
        {
            var (sin, cos) = MathF.SinCos(vertex.Position.X / Circumference * MathF.Tau);
            float vertexRadius = vertex.Position.Y + distance;
            vertex.Position = new(sin * vertexRadius, cos * vertexRadius - distance, 0);
        }
    }
}
