namespace Kestry.Vellox.Minigames.FlightShow;

/// <summary>
/// Widens the camera's field of view on narrow screens, so that the theatre stage stays visible over its whole width.
/// </summary>
public sealed class FitStageToScreen : Component
{
    /// <summary>Width of the theatre stage, and its distance from the camera. In metres.</summary>
    [Authored] private float _width = 1, _distance = 1;

    private Camera _camera = null!;
    private float _fieldOfView;

    protected override void OnWake()
    {
        _camera = Object.Need<Camera>();
        _fieldOfView = _camera.FieldOfView;
    }

    protected override void Update()
    {
        float radians = 2 * MathF.Atan(_width / 2 / _distance / _camera.Aspect);
        _camera.FieldOfView = Math.Max(_fieldOfView, radians / Maths.ToRadians);
    }
}
