namespace Kestry.Vellox.Minigames.FlightShow;

/// <summary>
/// Shows an aerobatic figure that the player has found in a gift: the character flies once along the spline of the
/// figure.
/// </summary>
public sealed class FlownFigure : Component
{
    private const float LookAhead = 0.01f;                  // as a fraction of the whole spline

    [Authored] private MoveDefinition? _move = null;
    [Authored] private Transform? _friend = null;            // the character
    /// <summary>
    /// Seconds until the character begins to fly the figure, and the duration of the flight in seconds.
    /// </summary>
    [Authored] private float _delay = 0, _duration = 1;

    private float _time;

    protected override void OnStart() => _friend?.Object.InChildren<Animator>()?.SetTrigger("TakeOffTrigger");

    protected override void Update()
    {
        if (_friend == null || _move?.MoveSplineDefinition.Spline is not { } spline) return;
        _time += Clock.Delta;
        float ratio = Math.Clamp((_time - _delay) / _duration, 0, 1 - LookAhead);
        var (point, next) = (spline.GetPoint(ratio), spline.GetPoint(ratio + LookAhead));
        _friend.LocalPosition = point.Position;
        _friend.LocalRotation = Maths.Look(next.Position - point.Position, point.Normal);
    }
}
