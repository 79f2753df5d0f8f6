namespace Kestry.Vellox.Dollhouse.UI;

/// <summary>Never stops turning.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public sealed class AutoRotator : Component
{
    /// <summary>Degrees a second about its own axes.</summary>
    [Authored] private float _xRotation = 0, _yRotation = 0, _zRotation = 0;

    protected override void Update() => Transform.LocalRotation *= Maths.FromEuler(new Vector3(_xRotation, _yRotation, _zRotation) * Clock.Delta);
}

/// <summary>Stays upright on a card that lies askew.</summary>
public sealed class TextureOrienter : Component
{
    /// <param name="originalAngle">By which the card was turned, in degrees.</param>
    public void MaintainOrientation(Vector3 originalAngle) => Transform.LocalEuler -= originalAngle;
}
