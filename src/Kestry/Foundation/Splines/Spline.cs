namespace Kestry.Splines;

public struct SplinePoint(Vector3 position, Vector3 normal = default, Vector3 tangent = default)
{
    [Authored] private Vector3 _position = position;
    [Authored] private Vector3 _normal = normal;
    [Authored] private Vector3 _tangent = tangent;

    public Vector3 Position { readonly get => _position; set => _position = value; }
    public Vector3 Normal { readonly get => _normal; set => _normal = value; }
    public Vector3 Tangent { readonly get => _tangent; set => _tangent = value; }
}

public delegate float SplinePointDistanceFunction<TPoint>(TPoint p0, TPoint p1);

public interface ISpline<TPoint>
{
    int ControlPointCount { get; }
    IReadOnlyList<TPoint>? ControlPoints { get; }
    SplinePointDistanceFunction<TPoint>? DistanceFunction { get; }
    TPoint GetControlPoint(int index);
    /// <summary>Returns the point at <paramref name="t"/>, from 0 (start) to 1 (end).</summary>
    /// <remarks>Equal steps of t can cover different distances.</remarks>
    TPoint GetPoint(float t);
    void SetControlPoint(int index, TPoint point);
    void SetControlPoints(IEnumerable<TPoint> points);
}

/// <summary>A smooth curve that is defined by control points. It does not have to pass through them.</summary>
public abstract class Spline : ISpline<SplinePoint>
{
    private static readonly SplinePointDistanceFunction<SplinePoint> s_distanceFunction = GetDistance;

    [Authored] protected List<SplinePoint> _controlPoints = [];

    protected Spline() { }
    protected Spline(IEnumerable<SplinePoint> controlPoints) => Fill(controlPoints, nameof(controlPoints));

    public virtual int ControlPointCount => _controlPoints?.Count ?? 0;
    public virtual IReadOnlyList<SplinePoint> ControlPoints => _controlPoints.AsReadOnly();
    public virtual SplinePointDistanceFunction<SplinePoint> DistanceFunction => s_distanceFunction;

    public virtual SplinePoint GetControlPoint(int index)
    {
        CheckIndex(index, ControlPointCount);
        return _controlPoints[index];
    }

    public virtual void SetControlPoint(int index, SplinePoint point)
    {
        CheckIndex(index, ControlPointCount);
        _controlPoints[index] = point;
    }

    public virtual void SetControlPoints(IEnumerable<SplinePoint> points) => Fill(points, nameof(points));

    public abstract SplinePoint GetPoint(float t);

    public static float GetDistance(SplinePoint a, SplinePoint b) => Vector3.Distance(a.Position, b.Position);

    internal static void CheckIndex(int index, int count)
    {
        if (index < 0 || index >= count) throw new ArgumentOutOfRangeException(nameof(index));
    }

    private void Fill(IEnumerable<SplinePoint> points, string name)
    {
        ArgumentNullException.ThrowIfNull(points, name);
        // Copied first, because the caller may have passed _controlPoints itself.
        SplinePoint[] all = [.. points];
        _controlPoints.Clear();
        _controlPoints.AddRange(all);
    }
}
