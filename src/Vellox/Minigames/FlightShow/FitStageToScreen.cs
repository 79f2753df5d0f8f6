namespace Kestry.Vellox.Minigames.FlightShow;

/// <summary>On a camera before a stage: where the screen is too narrow for the stage it sees more, above and below, too.</summary>
public sealed class FitStageToScreen : Component
{
    /// <summary>What must be seen of the stage, and how far away it is. In metres.</summary>
    [Authored] private float _width = 1, _distance = 1;

    private Camera _camera = null!;
    private float _fieldOfView;

    protected override void OnWake()
    {
        _camera = Object.Need<Camera>();
        _fieldOfView = _camera.FieldOfView;
    }

    protected override void Update() =>
        _camera.FieldOfView = Math.Max(_fieldOfView, 2 * MathF.Atan(_width / 2 / _distance / _camera.Aspect) / Maths.ToRadians);
}
