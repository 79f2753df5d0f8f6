namespace Kestry.Splines;

/// <summary>A curve through all of its control points, open or closed.</summary>
[Known, Serializable]
public sealed class CatmullRomSpline : Spline
{
    [Authored] private bool _isClosed = false;
    [Authored] private bool _useControlPointNormal = false;

    public CatmullRomSpline() { }
    public CatmullRomSpline(IEnumerable<SplinePoint> controlPoints) : base(controlPoints) { }

    /// <summary>Whether normals are interpolated between the control points.</summary>
    /// <remarks>If not, they are perpendicular to the curve, in the XY plane.</remarks>
    public bool UseControlPointNormal { get => _useControlPointNormal; set => _useControlPointNormal = value; }

    /// <summary>
    /// An open curve reaches its last point before <paramref name="t"/> is 1, and stays there. Authored paths and
    /// speeds depend on that.
    /// </summary>
    public override SplinePoint GetPoint(float t)
    {
        int n = ControlPointCount;
        if (n < (_isClosed ? 3 : 2)) return default;
        t = Math.Clamp(t, 0, 1);
        float s = t * n;
        int index = (int)MathF.Floor(s), last = _isClosed ? n - 1 : n - 2;
        float fraction = s - index;
        if (index >= last) (index, fraction) = (last, Math.Clamp(t * 1.001f * n - last, 0, 1));

        var from = _controlPoints[index];
        var to = _controlPoints[(index + 1) % n];
        var before = index > 0 ? _controlPoints[index - 1] : _isClosed ? _controlPoints[n - 1] : from;
        var after = _isClosed || index < n - 2 ? _controlPoints[(index + 2) % n] : to;
        Vector3 p1 = from.Position, p2 = to.Position;
        Vector3 m0 = (p2 - before.Position) * 0.5f, m1 = (after.Position - p1) * 0.5f;
        var normal = _useControlPointNormal
            ? Vector3.Lerp(from.Normal.Normalized(), to.Normal.Normalized(), Math.Clamp(fraction, 0, 1))
            : GetNormal(p1, p2, m0, m1, fraction);
        return new(GetPoint(p1, p2, m0, m1, fraction), normal, GetTangent(p1, p2, m0, m1, fraction));
    }

    /// <summary>Returns a point of the cubic Hermite curve from p0 to p1.</summary>
    /// <remarks>The tangents at its ends are m0 and m1.</remarks>
    public static Vector3 GetPoint(Vector3 p0, Vector3 p1, Vector3 m0, Vector3 m1, float t)
    {
        float t2 = t * t, t3 = t2 * t;
        return (2 * t3 - 3 * t2 + 1) * p0 + (t3 - 2 * t2 + t) * m0 + (3 * t2 - 2 * t3) * p1 + (t3 - t2) * m1;
    }

    public static Vector3 GetTangent(Vector3 p0, Vector3 p1, Vector3 m0, Vector3 m1, float t)
    {
        float t2 = t * t;
        var slope = (6 * t2 - 6 * t) * p0 + (3 * t2 - 4 * t + 1) * m0 + (6 * t - 6 * t2) * p1 + (3 * t2 - 2 * t) * m1;
        return slope.Normalized();
    }

    public static Vector3 GetNormal(Vector3 p0, Vector3 p1, Vector3 m0, Vector3 m1, float t) =>
        GetTangent(p0, p1, m0, m1, t) is var tangent ? new(-tangent.Y, tangent.X, 0) : default;
}
