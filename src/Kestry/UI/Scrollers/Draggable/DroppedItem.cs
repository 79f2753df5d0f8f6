using Kestry.TouchInput;

namespace Kestry.UI.Scrollers.Draggable;

/// <summary>
/// An object that was created when the player dragged an item out of a tray and released it in the scene. It can be
/// moved, rotated and scaled.
/// </summary>
public class DroppedItem : Component
{
    [Authored] public TouchPriority TouchPriority { get; set; } = TouchPriority.High;
    [Authored] public AudioClip? SfxTouchBegin { get; set; }
    [Authored] public AudioClip? SfxTouchEnd { get; set; }
    [Authored] public string ItemId { get; set; } = "";

    /// <summary>Returns false if the item cannot be loaded.</summary>
    /// <remarks>If there is no template for its ID, also destroys this object.</remarks>
    public bool LoadDropItem(string itemId)
    {
        ItemId = itemId;
        if (ScrollItemAssetManager.Instance is not { } assets)
        {
            Log.Error("A ScrollItemAssetManager must be present in the scene to support the ScrollItemController", this);
            return false;
        }
        if (assets.LoadDropItem(itemId) is not { } drop)
        {
            Objects.Destroy(Object);
            return false;
        }
        CopyColliderFrom(drop);
        drop.Transform.SetParent(Transform, keepWorld: false);
        drop.Transform.LocalPosition = Vector3.Zero;

        var transformable =
            Object.InChildren<TransformableController>(inactive: true) ?? Object.Add<TransformableController>();
        transformable.SfxTouchBegin = SfxTouchBegin;
        transformable.SfxTouchEnd = SfxTouchEnd;
        transformable.TouchPriority = TouchPriority;
        transformable.UpdateTouchHandlerProperties();
        return true;
    }

    public bool LoadDropItem(string itemId, Dictionary<string, string>? parameters)
    {
        if (!LoadDropItem(itemId)) return false;
        LoadParameters(parameters);
        return true;
    }

    /// <summary>Additional data to save with the item. Null if there is none.</summary>
    public virtual Dictionary<string, string>? GetParameters() => null;
    public virtual void LoadParameters(Dictionary<string, string>? parameters) { }

    private void CopyColliderFrom(SceneObject drop)
    {
        var scale = drop.Transform.LocalScale;
        if (drop.InChildren<PolygonCollider2D>(inactive: true) is { } polygon)
        {
            var own = Object.Add<PolygonCollider2D>();
            (own.Points, own.Offset) = ([.. polygon.Points], polygon.Offset);
        }
        else if (drop.InChildren<Collider2D>(inactive: true) is { } flat)
        {
            var own = Object.Add<BoxCollider2D>();
            own.Size = flat is BoxCollider2D box ? box.Size * scale.XY() : flat.Bounds.Size.XY();
            own.Offset = flat.Offset;
        }
        else if (drop.InChildren<Collider>(inactive: true) is { } solid)
        {
            var own = Object.Add<BoxCollider>();
            var box = solid as BoxCollider;
            own.Size = box is null ? solid.Bounds.Size : box.Size * scale;
            own.Center = box is null ? solid.Bounds.Center - drop.Transform.Position : box.Center;
        }
        else Log.Error("DroppedItem has no Collider !", this);
    }
}
