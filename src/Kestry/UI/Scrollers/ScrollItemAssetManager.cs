namespace Kestry.UI.Scrollers;

/// <summary>Makes what an item becomes when it is put into the scene. There is one in each scene that needs it.</summary>
public class ScrollItemAssetManager : Component
{
    /// <summary>The folder of the templates, each under its item's id.</summary>
    [Authored] public string TemplatePath = "";
    [Authored] public bool UseDefaultLoadDropItem = true;

    static ScrollItemAssetManager() => Statics.Resetting += static () => Instance = null;

    public static ScrollItemAssetManager? Instance { get => IsMissing(field) ? null : field; private set; }

    protected override void OnWake() => Instance = this;

    public virtual SceneObject? LoadDropItem(string itemId)
    {
        if (!UseDefaultLoadDropItem)
        {
            OnLoadDropItem(itemId, out var made);
            return made;
        }
        if (TemplatePath.Length == 0 || string.IsNullOrEmpty(itemId)) return null;
        return Resources.Load<SceneObject>($"{TemplatePath}/{itemId}") is { } template ? Objects.Copy(template) : null;
    }

    protected virtual void OnLoadDropItem(string itemId, out SceneObject? dropItem) => dropItem = null;
}
