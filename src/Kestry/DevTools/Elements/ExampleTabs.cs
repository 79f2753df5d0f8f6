namespace Kestry.Debugging.Dashboard;

/// <summary>Example of a tab that adds UI elements to its own template.</summary>
public sealed class ExampleContentTab : ContentTab, IScrollableContent, IAutoLayoutContent
{
    private readonly List<IContentElement> _elements = [];

    public override string ContentName => "Example Content";
    public override bool DisplayInDashboard => false;
    public ScrollContentType ScrollContentType => ScrollContentType.Simple;
    public IReadOnlyList<IContentElement> Elements => _elements;
    protected override string ContentTemplateUri => "com.kestry.debugging.dashboard/Example/ExampleContent.prefab";

    protected override void ContentInstantiated(SceneObject createdObject)
    {
        if (createdObject.Get<ExampleContentLayout>()?.ContentParent is { } parent)
            ExampleElements.Load(_elements, parent);
    }

    public override void UnloadElements()
    {
        ExampleElements.Unload(_elements);
        base.UnloadElements();
    }
}

public sealed class ExampleContentLayout : Component
{
    [Authored] private LayoutRect? _contentParent = null;

    public LayoutRect? ContentParent => _contentParent;
}

/// <summary>Example of a tab that has no template, and no data to save.</summary>
public sealed class ExampleElementTab : IContent, IScrollableContent, IAutoLayoutContent
{
    private readonly List<IContentElement> _elements = [];

    public string ContentName => "Example Content Elements";
    public int TabIndex { get; set; } = -1;
    public bool DisplayInDashboard => false;
    public ScrollContentType ScrollContentType => ScrollContentType.VerticalLayoutGroup;
    public IReadOnlyList<IContentElement> Elements => _elements;

    public void LoadElements(LayoutRect targetParent) => ExampleElements.Load(_elements, targetParent);
    public void UnloadElements() => ExampleElements.Unload(_elements);
    public void Save() { }
    public void Load() { }
}

internal static class ExampleElements
{
    public static void Load(List<IContentElement> into, Transform parent)
    {
        into.Add(new InputContentElement { PlaceholderText = "This is an example of InputContentElement..." });
        into.Add(new TextContentElement { Text = "This is an example of TextContentElement" });
        into.Add(new ButtonContentElement { Text = "This is an example of ButtonContentElement" });
        foreach (var element in into) element.LoadElement(parent);
    }

    public static void Unload(List<IContentElement> elements)
    {
        foreach (var element in elements) element.UnloadElement();
        elements.Clear();
    }
}
