namespace Kestry.Characters;

/// <summary>Catches the touches that nobody else wants, with a collider right before the camera.</summary>
public sealed class CameraTouchHandler : Component
{
    [Authored] private Camera? _camera = null;
    [Authored] private BoxCollider? _collider = null;

    /// <summary>The camera sees another part of the world now.</summary>
    public void RefreshCollider()
    {
        if (_camera == null || _collider == null) return;
        float height = 2 * _camera!.Near * MathF.Tan(_camera.FieldOfView / 2 * Maths.ToRadians);
        _collider!.Transform.LocalPosition = Vector3.Zero;
        _collider.Center = new(0, 0, _camera.Near + 0.00001f);
        _collider.Size = new(height * _camera.Aspect, height, 0);
    }
}
