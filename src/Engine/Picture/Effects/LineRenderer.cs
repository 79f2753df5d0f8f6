namespace Engine;

/// <summary>A band along a list of points. Its flat side always faces the camera, and its ends are round.</summary>
public class LineRenderer : Renderer
{
    private const int CapRows = 4;                          // rows of vertices that form the round cap at each end

    private static readonly Material s_plain = new(Shader.Flat) { Name = "Line" };

    private readonly Mesh _mesh = new() { Name = "Line", PartEnds = [0] };
    private Vector3[] _points = [];
    private bool _hasChanged = true;

    public LineRenderer() => SharedMaterials = [s_plain];

    /// <summary>Put this between two points to interrupt the line there.</summary>
    public static Vector3 Gap { get; } = new(float.NaN);

    /// <summary>Width at the first point, in metres.</summary>
    [Authored] public float StartWidth { get; set { field = value; _hasChanged = true; } } = 0.1f;
    [Authored] public float EndWidth { get; set { field = value; _hasChanged = true; } } = 0.1f;
    [Authored] public Color StartColor { get; set { field = value; _hasChanged = true; } } = Color.White;
    [Authored] public Color EndColor { get; set { field = value; _hasChanged = true; } } = Color.White;
    /// <summary>Whether the points are in world space. Otherwise they move with the object.</summary>
    [Authored] public bool UsesWorldSpace { get; set; } = true;
    [Authored] private Vector3[] linePoints { get => _points[..PointCount]; set => SetPoints(value); }

    public int PointCount
    {
        get;
        set
        {
            if (_points.Length < value) Array.Resize(ref _points, Math.Max(value, _points.Length * 3 / 2));
            field = value;
            _hasChanged = true;
        }
    }

    public Vector3 GetPoint(int i) => _points[i];
    public void SetPoint(int i, Vector3 point)
    {
        _points[i] = point;
        _hasChanged = true;
    }

    public void SetPoints(ReadOnlySpan<Vector3> all)
    {
        PointCount = all.Length;
        all.CopyTo(_points);
    }

    // ---- Drawing ----

    internal override Facing Facing => Facing.Band;
    internal override bool IsInWorldSpace => UsesWorldSpace;

    public override Mesh? DrawnMesh
    {
        get
        {
            if (PointCount < 2) return null;
            if (_hasChanged) Build();
            return _mesh;
        }
    }

    private bool IsGap(int i) => float.IsNaN(_points[i].X);

    /// <summary>Creates two vertices for each point.</summary>
    /// <remarks>The shader moves them apart, at right angles to the line and to the view direction.</remarks>
    private void Build()
    {
        _hasChanged = false;
        Reserve();
        var box = new Box(_points[0], Vector3.Zero);
        int rows = 0;
        for (int i = 0; i < PointCount; i++)
        {
            if (IsGap(i)) continue;
            bool isStart = i == 0 || IsGap(i - 1), isEnd = i == PointCount - 1 || IsGap(i + 1);
            var direction = (_points[isEnd ? i : i + 1] - _points[isStart ? i : i - 1]).Normalized();
            if (isStart && isEnd) direction = Vector3.UnitX;     // a dot
            // The outermost rows of the caps have no width. So nothing is visible between them and the next part.
            int first = isStart ? -CapRows : 0, last = isEnd ? CapRows : 0;
            for (int beyond = first; beyond <= last; beyond++) SetRow(rows++, i, direction, beyond);
            box = box.Including(_points[i]);
        }
        _mesh.PartEnds[0] = (rows - 1) * 6;
        _mesh.Apply();
        _mesh.Bounds = box with { Size = box.Size + new Vector3(Math.Max(StartWidth, EndWidth)) };
    }

    private void Reserve()
    {
        int parts = 1;
        for (int i = 0; i < PointCount; i++)
            if (IsGap(i)) parts++;
        if (_mesh.Vertices.Length >= (PointCount + 2 * CapRows * parts) * 2) return;
        int capacity = (_points.Length + 2 * CapRows * parts) * 2;
        _mesh.Vertices = new Vector3[capacity];
        _mesh.Normals = new Vector3[capacity];
        _mesh.Colors = new Color32[capacity];
        _mesh.Uv = new Vector2[capacity];
        _mesh.Uv2 = new Vector2[capacity];
        var triangles = new int[(capacity / 2 - 1) * 6];
        ReadOnlySpan<int> corners = [0, 1, 3, 0, 3, 2];
        for (int i = 0; i < triangles.Length; i++) triangles[i] = i / 6 * 2 + corners[i % 6];
        _mesh.Triangles = triangles;
    }

    /// <param name="beyond">The number of the row in the cap: negative before the line, positive behind it.</param>
    private void SetRow(int row, int point, Vector3 direction, int beyond)
    {
        float progress = point / (PointCount - 1f);
        float halfWidth = Maths.Lerp(StartWidth, EndWidth, progress) / 2;
        float angle = beyond * MathF.PI / 2 / CapRows;
        var position = _points[point] + direction * (halfWidth * MathF.Sin(angle));
        halfWidth *= MathF.Cos(angle);
        Color32 color = Color.Lerp(StartColor, EndColor, progress);
        for (int side = 0; side < 2; side++)
        {
            int corner = row * 2 + side;
            (_mesh.Vertices[corner], _mesh.Normals[corner], _mesh.Colors[corner]) = (position, direction, color);
            (_mesh.Uv[corner], _mesh.Uv2[corner]) = (new(progress, side), new(side == 0 ? -halfWidth : halfWidth, 0));
        }
    }
}

/// <summary>A band along the path of a moving object. Each part of it disappears after a while.</summary>
public sealed class TrailRenderer : LineRenderer
{
    private readonly List<(Vector3 Point, Deadline End)> _path = [];

    /// <summary>Seconds until a point disappears.</summary>
    [Authored] public float Lifetime { get; set; } = 1;
    /// <summary>The trail gets a new point whenever the object has moved this far, in metres.</summary>
    [Authored] public float Spacing { get; set; } = 0.1f;
    [Authored] public bool IsEmitting { get; set; } = true;

    public void Clear()
    {
        _path.Clear();
        PointCount = 0;
    }

    protected internal override void OnDisabled()
    {
        base.OnDisabled();
        Clear();
    }

    protected internal override void LateUpdate()
    {
        var position = Transform.VisualPosition;
        int expiredCount = 0;
        while (expiredCount < _path.Count && _path[expiredCount].End.HasPassed) expiredCount++;
        _path.RemoveRange(0, expiredCount);
        if (IsEmitting && (_path.Count == 0 || Vector3.Distance(_path[^1].Point, position) >= Spacing))
            _path.Add((position, Deadline.In(Lifetime, Clock.UsesUnscaledTime)));
        // The trail ends at the current position of the object, even if the object has not moved far enough for a new
        // stored point.
        bool hasMoved = IsEmitting && _path.Count > 0 && _path[^1].Point != position;
        PointCount = _path.Count + (hasMoved ? 1 : 0);
        for (int i = 0; i < _path.Count; i++) SetPoint(i, _path[i].Point);
        if (hasMoved) SetPoint(_path.Count, position);
    }
}
