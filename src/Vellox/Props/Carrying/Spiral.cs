namespace Kestry.Vellox.Props;

/// <summary>Offsets on rings around a point, from the inside to the outside.</summary>
/// <remarks>Ends with the first offset that is at least maxRadius long.</remarks>
/// <param name="step">Distance between two rings.</param>
public struct Spiral(float step, float maxRadius)
{
    private readonly float _step = step;
    private float _radius = step, _angle;
    private bool _hasEnded;

    public bool Next(out Vector2 offset)
    {
        if (_angle > 2 * MathF.PI) (_angle, _radius) = (0, _radius + _step);
        var (sin, cos) = MathF.SinCos(_angle);
        offset = new Vector2(sin, cos) * _radius;
        _angle += _step / (2 * MathF.PI * _radius);
        if (_hasEnded) return false;
        _hasEnded = _radius >= maxRadius;
        return true;
    }
}
