using System.Xml.Linq;

namespace Kestry.Flow;

/// <summary>The flow graph: all screens and the actions that lead from each of them.</summary>
public sealed class FlowManagerXMLData
{
    public Dictionary<string, ViewNode> Views { get; } = [];
    public Dictionary<string, ActionNode> FlowActions { get; } = [];

    /// <summary>Puts the documents of all rooms together. The screens of one that cannot be read are closed; all others stay.</summary>
    internal static FlowManagerXMLData Load(string path)
    {
        var roots = Files.At(path).Where(static file => file.Kind == ".xml").Select(Read).OfType<XElement>().ToArray();
        if (roots.Length == 0) Log.Error($"There is no flow graph \"{path}\", so no screen can be shown");
        var data = new FlowManagerXMLData();
        foreach (var root in roots) Attempt(root, () => GraphSettings.Read(root));
        foreach (var element in roots.SelectMany(static root => root.All("action"))) Attempt(element, () => data.Add(new ActionNode(element)));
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
            Log.Error($"{file} cannot be read, so its screens stay closed: {e.Message}");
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
            Log.Error($"{element.Describe()}: {e.Message}; the flow graph goes without it");
            FlowXml.MarkAsRead(element);
        }
    }

    private void Add(ActionNode action)
    {
        if (!FlowActions.TryAdd(action.Key!, action)) Log.Info($"An action with the key {action.Key} already exists in the FlowManager");
    }

    /// <summary>A view may inherit from one that stands further down, or in another room: it waits until that one is there.</summary>
    private void AddViews(List<XElement> pending)
    {
        while (pending.Count > 0)
            if (pending.RemoveAll(TryAdd) == 0)
            {
                var lacking = pending.Select(element => $"{element.Describe()} has the base \"{element.Text("base")}\"{Spelling.Hint(element.Text("base")!, Views.Keys)}");
                Log.Error($"There are remaining views to be added, however no more views can be qualified. Fix your inheritance hierarchies! {string.Join(", ", lacking)}");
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
            if (!Views.TryAdd(view.Key, view)) Log.Warning($"{element.Describe()}: another view has this key, too; the first one counts");
        });
        return true;
    }
}
