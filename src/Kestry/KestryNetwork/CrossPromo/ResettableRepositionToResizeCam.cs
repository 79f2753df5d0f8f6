using Kestry.UI.Components;

namespace Kestry.CrossPromo;

/// <summary>
/// Keeps an object at its position on the screen even if its parent is scaled. For this, <see cref="Scaler"/> has to be
/// the inverse of the parent's scale.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public sealed class ResettableRepositionToResizeCam : RepositionToResizeCam
{
    [Authored] public Vector2 Scaler { get; set; } = Vector2.One;

    protected override Vector2 VisibleSize(Camera camera) => base.VisibleSize(camera) * Scaler;
}
