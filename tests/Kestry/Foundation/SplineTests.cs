using Kestry.Serialization.Json;
using Kestry.Splines;
using Kestry.Splines.Extensions;

namespace Kestry.Tests;

/// <summary>
/// The game places checkpoints, shimmers and flight paths with these splines, so their results must never change.
/// </summary>
public sealed class SplineTests
{
    // Control points at x = 0, 1, 2, ... and y = 0, 1, 3, 6, ...
    private static IEnumerable<SplinePoint> Points(int count) =>
        Enumerable.Range(0, count).Select(i => new SplinePoint(new(i, i * (i + 1) / 2, 0)));

    [Theory]
    [InlineData(PolynomialDegree.Cubic, 7, 0.5f, 3, 6), InlineData(PolynomialDegree.Cubic, 7, 1, 6, 21), InlineData(PolynomialDegree.Cubic, 6, 1, 3, 6), InlineData(PolynomialDegree.Cubic, 3, 0.5f, 0, 0)]
    [InlineData(PolynomialDegree.Quadratic, 3, 0.5f, 1, 1.25f), InlineData(PolynomialDegree.Linear, 3, 0.75f, 1.5f, 2), InlineData(PolynomialDegree.Linear, 1, 0.5f, 0, 0)]
    [InlineData(PolynomialDegree.Quartic, 5, 0.5f, 2, 3.5f), InlineData(PolynomialDegree.Constant, 3, 0.7f, 0, 0), InlineData(PolynomialDegree.Zero, 3, 0.7f, 0, 0)]
    public void BezierSpline_calculates_the_expected_points_for_each_polynomial_degree(
        PolynomialDegree degree, int count, float t, float x, float y)
    {
        var position = new BezierSpline(Points(count), degree).GetPoint(t).Position;
        Assert.Equal((x, y), (position.X, position.Y), Near);
    }

    [Theory]
    [InlineData(2, 0, 0, 0), InlineData(2, 0.25f, 0.5005f, 0.5005f), InlineData(2, 0.5f, 1, 1), InlineData(2, 1, 1, 1)]
    [InlineData(4, 0.25f, 1, 1), InlineData(4, 0.375f, 1.5f, 1.875f), InlineData(4, 0.5f, 2.002f, 3.0049f), InlineData(4, 0.76f, 3, 6), InlineData(1, 0.5f, 0, 0)]
    public void Open_Catmull_Rom_spline_reaches_its_last_point_early_and_stays_there(
        int count, float t, float x, float y)
    {
        var position = new CatmullRomSpline(Points(count)).GetPoint(t).Position;
        Assert.Equal((x, y), (position.X, position.Y), Near);
    }

    [Theory, InlineData(PolynomialDegree.Cubic), InlineData(null)]
    public void Spline_returns_the_same_points_after_serialization(PolynomialDegree? degree)
    {
        Spline curve = degree is { } power
            ? new BezierSpline(Points(4), power)
            : new CatmullRomSpline(Points(4)) { UseControlPointNormal = true };
        var serializer = new JsonSerializer();
        var restored = serializer.FromBytes<Spline>(serializer.ToBytes(curve))!;
        Assert.Equal(curve.GetPoint(0.4f), restored.GetPoint(0.4f));
    }

    [Fact]
    public void CalculateArcLength_excludes_the_end_of_the_curve_and_Map_inverts_it()
    {
        var line = new BezierSpline([new(default), new(new(100, 0, 0))], PolynomialDegree.Linear);
        Assert.Equal(98, line.CalculateArcLength(), 0.001f);
        Assert.Equal([0, 25, 50, 75, 100], line.CalculateArcLengths(4));
        Assert.Equal([0, 50], line.Rasterize(2)!.Select(point => point.Position.X));
        Assert.Null(new BezierSpline().Rasterize(2));
        Assert.Equal(0.5f, ISplineExtensions.Map([0, 1, 2, 3], 0.5f));
        Assert.Equal(1 / 3f, ISplineExtensions.Map([0, 1, 1, 2], 0.5f));
    }

    private static bool Near((float, float) a, (float, float) b) =>
        MathF.Abs(a.Item1 - b.Item1) + MathF.Abs(a.Item2 - b.Item2) < 0.001f;
}
