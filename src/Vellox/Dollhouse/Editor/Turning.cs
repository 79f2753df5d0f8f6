namespace Kestry.Vellox.Dollhouse.UI;

/// <summary>Rotates its object at a constant speed.</summary>
public sealed class AutoRotator : Component
{
    /// <summary>Degrees per second around the local axes.</summary>
    [Authored] private float _xRotation = 0, _yRotation = 0, _zRotation = 0;

    protected override void Update() =>
        Transform.LocalRotation *= Maths.FromEuler(new Vector3(_xRotation, _yRotation, _zRotation) * Clock.Delta);
}

/// <summary>Keeps an image upright on a tile that is rotated.</summary>
public sealed class TextureOrienter : Component
{
    /// <param name="tileRotation">
    /// How far the tile has just been rotated, in degrees. The image is rotated back by the same angles.
    /// </param>
    public void MaintainOrientation(Vector3 tileRotation) => Transform.LocalEuler -= tileRotation;
}
