using System.Xml.Linq;

namespace Kestry.Flow;

/// <summary>The flow graph: all screens and the actions that lead from each of them.</summary>
public sealed class FlowManagerXMLData
{
    public Dictionary<string, ViewNode> Views { get; } = [];
    public Dictionary<string, ActionNode> FlowActions { get; } = [];

    /// <summary>Puts the documents of all rooms together. One that cannot be read leaves no graph at all: half of one would lead into nowhere.</summary>
    internal static FlowManagerXMLData Load(string path)
    {
        try
        {
            var roots = Files.At(path).Where(static file => file.Kind == ".xml").Select(Read).ToArray();
            if (roots.Length == 0) throw new FileNotFoundException($"there is no \"{path}\"");
            var data = new FlowManagerXMLData();
            foreach (var root in roots) GraphSettings.Read(root);
            foreach (var element in roots.Elements("action")) data.Add(new ActionNode(element));
            data.AddViews([.. roots.Elements("view")]);
            return data;
        }
        catch (Exception e)
        {
            Log.Error($"The flow graph cannot be read, so no screen can be shown: {e.Message}");
            return new();
        }
    }

    private static XElement Read(ContentFile file)
    {
        try
        {
            return XDocument.Parse(file.ReadText()).Root!;
        }
        catch (System.Xml.XmlException e)
        {
            throw new InvalidDataException($"{file}: {e.Message}", e);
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
                Log.Error("There are remaining views to be added, however no more views can be qualified. Fix your inheritance hierarchies!");
                return;
            }
    }

    private bool TryAdd(XElement element)
    {
        ViewNode? baseView = null;
        if (element.Text("base") is { } name && !Views.TryGetValue(name, out baseView)) return false;
        var view = new ViewNode(element, baseView);
        if (Views.TryAdd(view.Key, view)) return true;
        Log.Warning($"A view with the key {view.Key} already exists");
        return false;
    }
}
