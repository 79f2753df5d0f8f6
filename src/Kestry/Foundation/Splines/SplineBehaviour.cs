namespace Kestry.Splines;

/// <summary>A curve in a scene.</summary>
/// <remarks>If it is relative, its points are stored in local space, but returned in world space.</remarks>
public sealed class SplineBehaviour : Component, ISpline<SplinePoint>
{
    [Authored] private bool _isRelative = false;
    [Authored] private Spline? _spline = null;

    public Spline? Spline { get => _spline; set => _spline = value; }

    public int ControlPointCount => _spline?.ControlPointCount ?? 0;
    public IReadOnlyList<SplinePoint>? ControlPoints => _spline?.ControlPoints;
    public SplinePointDistanceFunction<SplinePoint>? DistanceFunction => _spline?.DistanceFunction;

    public SplinePoint GetControlPoint(int index)
    {
        Splines.Spline.CheckIndex(index, ControlPointCount);
        return ToWorld(_spline!.GetControlPoint(index));
    }

    public SplinePoint GetPoint(float ratio) => _spline is null ? default : ToWorld(_spline.GetPoint(ratio));

    public void SetControlPoint(int index, SplinePoint point)
    {
        Splines.Spline.CheckIndex(index, ControlPointCount);
        if (_isRelative) point.Position = Transform.ToLocal(point.Position);
        _spline!.SetControlPoint(index, point);
    }

    /// <summary>
    /// Replaces all points. Unlike <see cref="SetControlPoint"/>, does not convert them from world space.
    /// </summary>
    /// <remarks>If the curve is relative to its object, the points must already be in local space.</remarks>
    public void SetControlPoints(IEnumerable<SplinePoint> points)
    {
        ArgumentNullException.ThrowIfNull(points);
        _spline?.SetControlPoints(points);
    }

    private SplinePoint ToWorld(SplinePoint point)
    {
        if (_isRelative) point.Position = Transform.ToWorld(point.Position);
        return point;
    }
}
