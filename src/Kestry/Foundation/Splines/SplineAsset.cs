namespace Kestry.Splines;

/// <summary>A curve that is stored in a settings file.</summary>
public abstract class SplineAsset : SettingsAsset, ISpline<SplinePoint>
{
    public abstract int ControlPointCount { get; }
    public abstract IReadOnlyList<SplinePoint>? ControlPoints { get; }
    public abstract SplinePointDistanceFunction<SplinePoint>? DistanceFunction { get; }
    public abstract SplinePoint GetControlPoint(int index);
    public abstract SplinePoint GetPoint(float ratio);
    public abstract void SetControlPoint(int index, SplinePoint point);
    public abstract void SetControlPoints(IEnumerable<SplinePoint> points);
}

/// <summary>If <see cref="Spline"/> is null, the asset has no points and ignores new ones.</summary>
public abstract class SplineAsset<TSpline> : SplineAsset where TSpline : Spline, new()
{
    [Authored] private TSpline? _spline = new();

    public Spline? Spline
    {
        get => _spline;
        set => _spline = value as TSpline;
    }

    public override int ControlPointCount => _spline?.ControlPointCount ?? 0;
    public override IReadOnlyList<SplinePoint>? ControlPoints => _spline?.ControlPoints;
    public override SplinePointDistanceFunction<SplinePoint>? DistanceFunction => _spline?.DistanceFunction;
    public override SplinePoint GetPoint(float ratio) => _spline?.GetPoint(ratio) ?? default;

    public override SplinePoint GetControlPoint(int index)
    {
        Splines.Spline.CheckIndex(index, ControlPointCount);
        return _spline!.GetControlPoint(index);
    }

    public override void SetControlPoint(int index, SplinePoint point)
    {
        Splines.Spline.CheckIndex(index, ControlPointCount);
        _spline!.SetControlPoint(index, point);
    }

    public override void SetControlPoints(IEnumerable<SplinePoint> points)
    {
        ArgumentNullException.ThrowIfNull(points);
        _spline?.SetControlPoints(points);
    }
}

public sealed class BezierSplineAsset : SplineAsset<BezierSpline>;

public sealed class CatmullRomSplineAsset : SplineAsset<CatmullRomSpline>;
