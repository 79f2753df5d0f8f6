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

/// <summary>Cuts off what sticks out of the picture on the same object.</summary>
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

    internal Graphic? Shape => Object.Get<Graphic>() is { IsActiveAndEnabled: true } graphic ? graphic : null;
}
