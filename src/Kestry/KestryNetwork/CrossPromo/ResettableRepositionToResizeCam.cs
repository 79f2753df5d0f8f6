using Kestry.UI.Components;

namespace Kestry.CrossPromo;

/// <summary>
/// Multiplies the size of the camera's view by <see cref="Scaler"/>. This compensates for a scaled parent, so that the object keeps its position on the
/// screen.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public sealed class ResettableRepositionToResizeCam : RepositionToResizeCam
{
    [Authored] public Vector2 Scaler { get; set; } = Vector2.One;

    protected override Vector2 VisibleSize(Camera camera) => base.VisibleSize(camera) * Scaler;
}
