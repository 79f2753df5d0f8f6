using Kestry.Vellox.Markers;

namespace Kestry.Vellox.Props;

/// <summary>
/// Lets the collider of this object surround the <see cref="IApproachTarget.Body"/> of an object that can be collected.
/// </summary>
/// <remarks>
/// Most of these objects hover. A touch beside the collider would send the character to the ground behind them.
/// </remarks>
public sealed class BodyCollider : Component
{
    private const float Margin = 0.1f;                       // metres around the body

    private Renderer? _body;

    protected override void OnStart()
    {
        _body = Object.InParents<IApproachTarget>()?.Body;
        if (_body?.DrawnMesh is not { } mesh || Get<CapsuleCollider>() is not { } collider) return;
        var size = mesh.Bounds.Size * _body.Transform.WorldScale + new Vector3(2 * Margin);
        collider.Center = Vector3.Zero;
        collider.Radius = Math.Max(size.X, size.Z) / 2;      // the body may rotate
        collider.Height = Math.Max(size.Y, 2 * collider.Radius);
        // Objects on this layer don't fade when they hide the character.
        _body.Object.Layer = Object.Layer;
    }

    protected override void Update()
    {
        if (_body?.DrawnMesh is { } mesh) Transform.Position = _body.Transform.ToWorld(mesh.Bounds.Center);
    }
}
