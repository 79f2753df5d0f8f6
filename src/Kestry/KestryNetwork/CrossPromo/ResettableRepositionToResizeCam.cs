using Kestry.UI.Components;

namespace Kestry.CrossPromo;

/// <summary>
/// Keeps the position of an object on the screen even if its parent is scaled. For this purpose, the size of the camera's view is multiplied by
/// <see cref="Scaler"/>.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public sealed class ResettableRepositionToResizeCam : RepositionToResizeCam
{
    [Authored] public Vector2 Scaler { get; set; } = Vector2.One;

    protected override Vector2 VisibleSize(Camera camera) => base.VisibleSize(camera) * Scaler;
}
