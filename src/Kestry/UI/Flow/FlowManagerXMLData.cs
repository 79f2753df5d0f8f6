using System.Xml.Linq;

namespace Kestry.Flow;

/// <summary>The flow graph: all views, and the actions that lead from one to another.</summary>
public sealed class FlowManagerXMLData
{
    public Dictionary<string, ViewNode> Views { get; } = [];
    /// <summary>The actions that can be triggered in every view. Each view can also have actions of its own.</summary>
    public Dictionary<string, ActionNode> FlowActions { get; } = [];

    /// <summary>Merges the flow graphs of all content folders.</summary>
    /// <remarks>If a file can't be read, only its own views are missing.</remarks>
    internal static FlowManagerXMLData Load(string path)
    {
        var roots = Files.At(path).Where(static file => file.Kind == ".xml").Select(Read).OfType<XElement>().ToArray();
        if (roots.Length == 0) Log.Error($"There is no flow graph \"{path}\", so no view can be shown");
        var data = new FlowManagerXMLData();
        foreach (var root in roots) Attempt(root, () => GraphSettings.Read(root));
        foreach (var element in roots.SelectMany(static root => root.All("action")))
            Attempt(element, () => data.Add(new ActionNode(element)));
        data.AddViews([.. roots.SelectMany(static root => root.All("view"))]);
        foreach (var root in roots) FlowXml.WarnAboutUnread(root);
        return data;
    }

    private static XElement? Read(ContentFile file)
    {
        try
        {
            var root = XDocument.Parse(file.ReadText()).Root!;
            root.AddAnnotation(file);
            return root;
        }
        catch (Exception e) when (e is System.Xml.XmlException or IOException)
        {
            Log.Error($"{file} cannot be read, so its views are missing: {e.Message}");
            return null;
        }
    }

    private static void Attempt(XElement element, Action read)
    {
        try
        {
            read();
        }
        catch (Exception e)
        {
            Log.Error($"{element.Describe()}: {e.Message}; the element is ignored");
            FlowXml.MarkAsRead(element);
        }
    }

    private void Add(ActionNode action)
    {
        if (!FlowActions.TryAdd(action.Key!, action))
            Log.Info($"An action with the key {action.Key} already exists in the FlowManager");
    }

    /// <summary>
    /// Adds each view after its base view, which may be defined further down or in another content folder.
    /// </summary>
    private void AddViews(List<XElement> pending)
    {
        while (pending.Count > 0)
            if (pending.RemoveAll(TryAdd) == 0)
            {
                var unresolved = pending.Select(element =>
                {
                    var baseKey = element.Text("base")!;
                    return $"{element.Describe()} has the base \"{baseKey}\"{Spelling.Hint(baseKey, Views.Keys)}";
                });
                Log.Error($"There are remaining views to be added, however no more views can be qualified. Fix your inheritance hierarchies! {string.Join(", ", unresolved)}");
                pending.ForEach(FlowXml.MarkAsRead);
                return;
            }
    }

    private bool TryAdd(XElement element)
    {
        ViewNode? baseView = null;
        if (element.Text("base") is { } name && !Views.TryGetValue(name, out baseView)) return false;
        Attempt(element, () =>
        {
            var view = new ViewNode(element, baseView);
            if (!Views.TryAdd(view.Key, view))
                Log.Warning($"{element.Describe()}: another view has the same key; only the first one is used");
        });
        return true;
    }
}
