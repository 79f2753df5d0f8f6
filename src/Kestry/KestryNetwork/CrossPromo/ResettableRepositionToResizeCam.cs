using Kestry.UI.Components;

namespace Kestry.CrossPromo;

/// <summary>Keeps its place also on something that is scaled itself: its screen is larger or smaller by as much.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public sealed class ResettableRepositionToResizeCam : RepositionToResizeCam
{
    [Authored] public Vector2 Scaler { get; set; } = Vector2.One;

    protected override Vector2 VisibleSize(Camera camera) => base.VisibleSize(camera) * Scaler;
}
