using Kestry.UI.Components;

namespace Kestry.CrossPromo;

/// <summary>Keeps its position even if a parent is scaled: multiplies the visible size of the camera by <see cref="Scaler"/>.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class ResettableRepositionToResizeCam : RepositionToResizeCam
{
    [Authored] public Vector2 Scaler { get; set; } = Vector2.One;

    protected override Vector2 VisibleSize(Camera camera) => base.VisibleSize(camera) * Scaler;
}
