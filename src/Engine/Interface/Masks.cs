namespace Engine;

/// <summary>Lets what lies below it be seen and touched only within its own shape.</summary>
public abstract class ClippingArea : Component
{
    /// <summary>The next one above it.</summary>
    internal ClippingArea? Outer;

    protected internal override void OnEnabled() => Canvas.Reorder(Transform);
    protected internal override void OnDisabled() => Canvas.Reorder(Transform);

    /// <summary>Whether a point of the world lies within it and all areas above.</summary>
    internal bool Contains(Vector3 world)
    {
        for (var area = this; area is not null; area = area.Outer)
            if (area.Transform is LayoutRect rect && !area.IsInside(rect, rect.ToLocal(world).XY())) return false;
        return true;
    }

    protected virtual bool IsInside(LayoutRect rect, Vector2 point) => rect.Rect.Contains(point);
}

/// <summary>Cuts off what sticks out of its rectangle.</summary>
public class RectMask : ClippingArea;

/// <summary>Cuts off what sticks out of the picture on the same object, softly along its edge. Of several around each other the innermost gives the shape.</summary>
public class Mask : ClippingArea
{
    /// <summary>The picture itself is drawn as well.</summary>
    [Authored] public virtual bool ShowPicture
    {
        get;
        set
        {
            field = value;
            if (HasOwner) Canvas.Reorder(Transform);
        }
    } = true;

    internal Image? Shape => Object.Get<Image>() is { IsActiveAndEnabled: true, Texture: not null } image ? image : null;

    protected override bool IsInside(LayoutRect rect, Vector2 point)
    {
        if (!base.IsInside(rect, point)) return false;
        if (Shape is not { Texture: { } texture } shape) return true;
        var parts = shape.Mesh;
        for (int i = 0; i < parts.Count; i += 4)
        {
            var (low, high) = (parts[i], parts[i + 2]);
            var at = (point - low.Position.XY()) / (high.Position - low.Position).XY();
            if (at.X < 0 || at.Y < 0 || at.X > 1 || at.Y > 1) continue;
            var uv = low.UV + at * (high.UV - low.UV);
            return texture.IsOpaque(uv.X, uv.Y);
        }
        return false;
    }
}
