namespace Kestry.Vellox.Minigames.FlightShow;

/// <summary>A figure as it lies in a gift: the friend flies along its line, once.</summary>
public sealed class FlownFigure : Component
{
    private const float LookAhead = 0.01f;                  // parts of the whole line

    [Authored] private MoveDefinition? _move = null;
    [Authored] private Transform? _friend = null;
    /// <summary>Seconds until she begins, and from there to the end.</summary>
    [Authored] private float _delay = 0, _duration = 1;

    private float _time;

    protected override void OnStart() => _friend?.Object.InChildren<Animator>()?.SetTrigger("TakeOffTrigger");

    protected override void Update()
    {
        if (_friend == null || _move?.MoveSplineDefinition.Spline is not { } line) return;
        _time += Clock.Delta;
        float at = Math.Clamp((_time - _delay) / _duration, 0, 1 - LookAhead);
        var (here, next) = (line.GetPoint(at), line.GetPoint(at + LookAhead));
        _friend.LocalPosition = here.Position;
        _friend.LocalRotation = Maths.Look(next.Position - here.Position, here.Normal);
    }
}
