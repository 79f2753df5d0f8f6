namespace Engine;

/// <summary>
/// Clips all child objects: outside the clipping area, their graphics are invisible and ignore pointers.
/// </summary>
public abstract class ClippingArea : Component
{
    /// <summary>The nearest clipping area above this one in the hierarchy.</summary>
    internal ClippingArea? Outer;

    protected internal override void OnEnabled() => Canvas.Reorder(Transform);
    protected internal override void OnDisabled() => Canvas.Reorder(Transform);

    /// <summary>
    /// Returns whether a world position is inside this clipping area and all clipping areas that contain it.
    /// </summary>
    internal bool Contains(Vector3 world)
    {
        for (var area = this; area is not null; area = area.Outer)
            if (area.Transform is LayoutRect rect && !area.IsInside(rect, rect.ToLocal(world).XY())) return false;
        return true;
    }

    protected virtual bool IsInside(LayoutRect rect, Vector2 point) => rect.Rect.Contains(point);
}

/// <summary>Clips all child objects to its rectangle.</summary>
public class RectMask : ClippingArea;

/// <summary>Clips all child objects to the shape of the image on the same object, with soft edges.</summary>
/// <remarks>
/// If masks are nested, only the innermost one clips to its shape. The others clip to their rectangles.
/// </remarks>
public class Mask : ClippingArea
{
    /// <summary>If false, the image that defines the shape of the mask is not drawn itself.</summary>
    [Authored]
    public virtual bool ShowPicture
    {
        get;
        set
        {
            field = value;
            if (HasOwner) Canvas.Reorder(Transform);
        }
    } = true;

    internal Image? Shape =>
        Object.Get<Image>() is { IsActiveAndEnabled: true, Texture: not null } image ? image : null;

    protected override bool IsInside(LayoutRect rect, Vector2 point)
    {
        if (!base.IsInside(rect, point)) return false;
        if (Shape is not { Texture: { } texture } shape) return true;
        var parts = shape.Mesh;
        for (int i = 0; i < parts.Count; i += 4)
        {
            var (low, high) = (parts[i], parts[i + 2]);
            var position = (point - low.Position.XY()) / (high.Position - low.Position).XY();
            if (position.X < 0 || position.Y < 0 || position.X > 1 || position.Y > 1) continue;
            var uv = low.UV + position * (high.UV - low.UV);
            return texture.IsOpaque(uv.X, uv.Y);
        }
        return false;
    }
}
