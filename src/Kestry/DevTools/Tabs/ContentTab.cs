namespace Kestry.Debugging.Dashboard;

/// <summary>Base class of tabs with a template for their content.</summary>
public abstract class ContentTab : SerializableTab
{
    private Handle<SceneObject>? _content;

    protected abstract string ContentTemplateUri { get; }

    public override void LoadElements(LayoutRect targetParent) =>
        _content ??= Engine.Content.Instantiate(ContentTemplateUri, targetParent).WhenLoaded(OnInstantiated);

    /// <summary>Destroys the content. If it is still loading, this cancels it.</summary>
    public override void UnloadElements()
    {
        _content?.Release();
        _content = null;
    }

    /// <summary>Called when the content has been created. Override this to initialize it.</summary>
    protected virtual void ContentInstantiated(SceneObject createdObject) { }

    private void OnInstantiated(SceneObject createdObject)
    {
        try
        {
            ContentInstantiated(createdObject);
        }
        catch
        {
            // Prevents the tab from showing content that is only partly initialized.
            UnloadElements();
            throw;
        }
    }
}
