namespace Engine;

/// <summary>A band through points of the world that turns its flat side to whoever looks. Its ends are round.</summary>
public class LineRenderer : Renderer
{
    private const int EndRows = 4;                          // of corners, beyond the first point and beyond the last

    private static readonly Material plain = new(Shader.Flat) { Name = "Line" };

    private readonly Mesh mesh = new() { Name = "Line", PartEnds = [0] };
    private Vector3[] points = [];
    private bool hasChanged = true;

    public LineRenderer() => SharedMaterials = [plain];

    /// <summary>At its beginning and its end.</summary>
    [Authored] public float StartWidth { get; set { field = value; hasChanged = true; } } = 0.1f;
    [Authored] public float EndWidth { get; set { field = value; hasChanged = true; } } = 0.1f;
    [Authored] public Color StartColor { get; set { field = value; hasChanged = true; } } = Color.White;
    [Authored] public Color EndColor { get; set { field = value; hasChanged = true; } } = Color.White;
    /// <summary>The points are the world's, or they move with the object.</summary>
    [Authored] public bool UsesWorldSpace { get; set; } = true;
    [Authored] private Vector3[] linePoints { get => points[..PointCount]; set => SetPoints(value); }

    public int PointCount
    {
        get;
        set
        {
            if (points.Length < value) Array.Resize(ref points, Math.Max(value, points.Length * 3 / 2));
            field = value;
            hasChanged = true;
        }
    }

    public Vector3 GetPoint(int i) => points[i];
    public void SetPoint(int i, Vector3 point)
    {
        points[i] = point;
        hasChanged = true;
    }

    public void SetPoints(ReadOnlySpan<Vector3> all)
    {
        PointCount = all.Length;
        all.CopyTo(points);
    }

    // ---- What is drawn ----

    internal override Facing Facing => Facing.Band;
    internal override bool IsInWorldSpace => UsesWorldSpace;

    public override Mesh? DrawnMesh
    {
        get
        {
            if (PointCount < 2) return null;
            if (hasChanged) Build();
            return mesh;
        }
    }

    /// <summary>Two corners at each point; the shader moves them apart, across to the way and to the view.</summary>
    private void Build()
    {
        hasChanged = false;
        int rows = PointCount + 2 * EndRows;
        if (mesh.Vertices.Length < rows * 2)
        {
            int room = (points.Length + 2 * EndRows) * 2;
            (mesh.Vertices, mesh.Normals, mesh.Colors, mesh.Uv, mesh.Uv2) = (new Vector3[room], new Vector3[room], new Color32[room], new Vector2[room], new Vector2[room]);
            var triangles = new int[(room / 2 - 1) * 6];
            for (int i = 0, corner = 0; i < triangles.Length; i += 6, corner += 2)
                (triangles[i], triangles[i + 1], triangles[i + 2], triangles[i + 3], triangles[i + 4], triangles[i + 5]) = (corner, corner + 1, corner + 3, corner, corner + 3, corner + 2);
            mesh.Triangles = triangles;
        }
        var box = new Box(points[0], Vector3.Zero);
        for (int row = 0; row < rows; row++)
        {
            int i = Math.Clamp(row - EndRows, 0, PointCount - 1), beyond = row - EndRows - i;
            float part = i / (PointCount - 1f), half = Maths.Lerp(StartWidth, EndWidth, part) / 2, turn = beyond * MathF.PI / 2 / EndRows;
            var way = (points[Math.Min(i + 1, PointCount - 1)] - points[Math.Max(i - 1, 0)]).Normalized();
            var place = points[i] + way * (half * MathF.Sin(turn));
            half *= MathF.Cos(turn);
            Color32 color = Color.Lerp(StartColor, EndColor, part);
            for (int side = 0; side < 2; side++)
            {
                int corner = row * 2 + side;
                (mesh.Vertices[corner], mesh.Normals[corner], mesh.Colors[corner]) = (place, way, color);
                (mesh.Uv[corner], mesh.Uv2[corner]) = (new(part, side), new(side == 0 ? -half : half, 0));
            }
            box = box.Including(points[i]);
        }
        mesh.PartEnds[0] = (rows - 1) * 6;
        mesh.Apply();
        mesh.Bounds = box with { Size = box.Size + new Vector3(Math.Max(StartWidth, EndWidth)) };
    }
}

/// <summary>The way that an object has come, as a band that fades behind it.</summary>
public sealed class TrailRenderer : LineRenderer
{
    private readonly List<(Vector3 Point, Deadline End)> way = [];

    /// <summary>Seconds that a point of it lasts.</summary>
    [Authored] public float Lifetime { get; set; } = 1;
    /// <summary>Metres between two points.</summary>
    [Authored] public float Spacing { get; set; } = 0.1f;
    [Authored] public bool IsEmitting { get; set; } = true;

    public void Clear()
    {
        way.Clear();
        PointCount = 0;
    }

    protected internal override void OnDisabled()
    {
        base.OnDisabled();
        Clear();
    }

    protected internal override void LateUpdate()
    {
        var here = Transform.VisualPosition;
        int old = 0;
        while (old < way.Count && way[old].End.HasPassed) old++;
        way.RemoveRange(0, old);
        if (IsEmitting && (way.Count == 0 || Vector3.Distance(way[^1].Point, here) >= Spacing)) way.Add((here, Deadline.In(Lifetime, Clock.UsesUnscaledTime)));
        // Its end, which lies where the object is now, comes last.
        bool isAhead = IsEmitting && way.Count > 0 && way[^1].Point != here;
        PointCount = way.Count + (isAhead ? 1 : 0);
        for (int i = 0; i < way.Count; i++) SetPoint(i, way[i].Point);
        if (isAhead) SetPoint(way.Count, here);
    }
}
