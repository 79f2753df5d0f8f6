namespace Kestry.Splines;

/// <summary>
/// <see cref="Zero"/> is not the degree 0, but that of the zero polynomial, which is -1 by convention.
/// </summary>
public enum PolynomialDegree
{
    Zero = -1, Constant, Linear, Quadratic, Cubic, Quartic, Quintic, Sextic, Septic, Octic, Nonic, Decic
}

/// <summary>A chain of Bézier curves of the same degree.</summary>
/// <remarks>Each curve begins at the last control point of the previous one.</remarks>
[Known, Serializable]
public sealed class BezierSpline : Spline
{
    [Authored] private PolynomialDegree _degree = PolynomialDegree.Constant;

    public BezierSpline() { }
    public BezierSpline(IEnumerable<SplinePoint> controlPoints) : base(controlPoints) { }
    public BezierSpline(IEnumerable<SplinePoint> controlPoints, PolynomialDegree degree) : base(controlPoints) =>
        _degree = degree;

    /// <summary>Has to be set: with the default value, the whole curve is a single point.</summary>
    public PolynomialDegree Degree { get => _degree; set => _degree = value; }

    public override SplinePoint GetPoint(float t)
    {
        int degree = (int)_degree;
        if (ControlPointCount <= degree) return default;
        int curves = GetCurveCount(ControlPointCount, _degree);
        float s = Math.Clamp(t, 0, 1) * curves;
        int curve = (int)s;
        float u = s - curve;
        int start = curve * degree;
        if (curves == 0) (start, u) = (0, 1);
        else if (curve >= curves) (start, u) = ((curves - 1) * degree, 1);
        return _degree switch
        {
            PolynomialDegree.Linear => new(GetPointLinear(At(start), At(start + 1), u)),
            PolynomialDegree.Quadratic => new(GetPointQuadratic(At(start), At(start + 1), At(start + 2), u)),
            PolynomialDegree.Cubic => new(GetPointCubic(At(start), At(start + 1), At(start + 2), At(start + 3), u)),
            _ => GetPoint(_controlPoints, start, degree, u)
        };

        Vector3 At(int index) => _controlPoints[index].Position;
    }

    public static int GetCurveCount(int controlPointCount, PolynomialDegree degree)
    {
        ArgumentOutOfRangeException.ThrowIfNegative(controlPointCount);
        return degree <= PolynomialDegree.Constant ? 0 : Math.Max(0, controlPointCount - 1) / (int)degree;
    }

    public static int Factorial(int n)
    {
        ArgumentOutOfRangeException.ThrowIfNegative(n);
        int product = 1;
        for (int i = 2; i <= n; i++) product *= i;
        return product;
    }

    public static Vector3 GetPointLinear(Vector3 p0, Vector3 p1, float t) => p0 * (1 - t) + p1 * t;

    public static Vector3 GetPointQuadratic(Vector3 p0, Vector3 p1, Vector3 p2, float t) =>
        p1 + (p0 - p1) * ((1 - t) * (1 - t)) + (p2 - p1) * (t * t);

    public static Vector3 GetPointCubic(Vector3 p0, Vector3 p1, Vector3 p2, Vector3 p3, float t)
    {
        float r = 1 - t;
        return p0 * (r * r * r) + p1 * (3 * r * r * t) + p2 * (3 * r * t * t) + p3 * (t * t * t);
    }

    public static SplinePoint GetPoint(IReadOnlyList<SplinePoint> controlPoints, int startIndex, int n, float t)
    {
        ArgumentNullException.ThrowIfNull(controlPoints);
        if (startIndex >= controlPoints.Count - n) throw new ArgumentOutOfRangeException(nameof(startIndex));
        var sum = Vector3.Zero;
        for (int k = 0; k <= n; k++)
        {
            int coefficient = Factorial(n) / (Factorial(k) * Factorial(n - k));
            float weight = coefficient * MathF.Pow(t, k) * MathF.Pow(1 - t, n - k);
            sum += controlPoints[startIndex + k].Position * weight;
        }
        return new(sum);
    }
}
