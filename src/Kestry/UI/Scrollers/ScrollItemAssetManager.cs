namespace Kestry.UI.Scrollers;

/// <summary>Creates an object in the scene for an item that is dropped there.</summary>
/// <remarks>Each scene in which items can be dropped needs this component once.</remarks>
public class ScrollItemAssetManager : Component
{
    /// <summary>Folder of the templates, which are named after the item IDs.</summary>
    [Authored] public string TemplatePath = "";
    [Authored] public bool UseDefaultLoadDropItem = true;

    static ScrollItemAssetManager() => Statics.Resetting += static () => Instance = null;

    public static ScrollItemAssetManager? Instance { get => field.OrNull(); private set; }

    protected override void OnWake() => Instance = this;

    public virtual SceneObject? LoadDropItem(string itemId)
    {
        if (!UseDefaultLoadDropItem)
        {
            OnLoadDropItem(itemId, out var dropItem);
            return dropItem;
        }
        if (TemplatePath.Length == 0 || string.IsNullOrEmpty(itemId)) return null;
        return Resources.Load<SceneObject>($"{TemplatePath}/{itemId}") is { } template ? Objects.Copy(template) : null;
    }

    protected virtual void OnLoadDropItem(string itemId, out SceneObject? dropItem) => dropItem = null;
}
