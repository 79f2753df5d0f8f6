namespace Kestry.Debugging.Dashboard;

/// <summary>A tab whose content is a template.</summary>
public abstract class ContentTab : SerializableTab
{
    private Handle<SceneObject>? _content;

    protected abstract string ContentTemplateUri { get; }

    public override void LoadElements(LayoutRect targetParent) => _content ??= Engine.Content.Instantiate(ContentTemplateUri, targetParent).WhenLoaded(OnInstantiated);

    /// <summary>Content that is still on its way never arrives.</summary>
    public override void UnloadElements()
    {
        _content?.Release();
        _content = null;
    }

    /// <summary>The content stands; what it shows comes from here.</summary>
    protected virtual void ContentInstantiated(SceneObject createdObject) { }

    private void OnInstantiated(SceneObject createdObject)
    {
        try
        {
            ContentInstantiated(createdObject);
        }
        catch
        {
            UnloadElements();                                // half of a tab helps nobody
            throw;
        }
    }
}
