using System.Xml.Linq;

namespace Kestry.Flow;

/// <summary>
/// A view in the flow graph: the scene that contains it, its parameters, and the actions that can only be triggered
/// there.
/// </summary>
public sealed class ViewNode
{
    private const float DefaultOverlayOffset = 1;

    private readonly FlowParameters _parameters;

    public ViewNode(
        string key,
        string? name,
        float? overlayOffset,
        bool exitOnBack,
        string? contextName,
        bool trackTelemetry)
    {
        Key = key;
        Name = name;
        OverlayOffset = overlayOffset;
        ExitsOnBack = exitOnBack;
        ContextName = contextName;
        TrackTelemetry = trackTelemetry;
        _parameters = new("view", key);
    }

    public ViewNode(XElement element) : this(element, null) { }

    /// <summary>Reads a view from the flow graph.</summary>
    /// <remarks>If the element doesn't define a value, the view inherits it from the base view.</remarks>
    public ViewNode(XElement element, ViewNode? baseView)
    {
        Key = element.Text("key") ?? baseView?.Key ?? element.RequiredText("key");
        Name = element.Text("name") ?? baseView?.Name;
        DefaultAction = element.Text("defaultAction") ?? baseView?.DefaultAction;
        ExitsOnBack = element.Text("exitsOnBack") is { } exits ? exits == "true" : baseView?.ExitsOnBack ?? false;
        ContextName = element.Text("contextName") ?? element.Text("name") ?? baseView?.ContextName;
        // These three values are not inherited from the base view.
        TrackTelemetry = element.Flag("trackTelemetry", true);
        ClearActionQueue = element.Flag("clearActionQueue", false);
        OverlayOffset = element.Number("overlayOffset", DefaultOverlayOffset);

        _parameters = new("view", Key);
        _parameters.Add(element);
        foreach (var action in element.All("action")) AddAction(new ActionNode(action));
        // Actions and parameters that the view itself defines are not replaced by those of the base view.
        foreach (var action in baseView?.Actions.Values.ToArray() ?? []) AddAction(action);
        foreach (var (key, value) in baseView?.Parameters.ToArray() ?? []) AddParameter(key, value);
    }

    public string Key { get; }
    /// <summary>Name of the scene, and of the object in it that has the view component.</summary>
    public string? Name { get; }
    /// <summary>Key of the action that the back button triggers in this view.</summary>
    public string? DefaultAction { get; }
    /// <summary>Distance between this view and the overlay behind it, which dims all other views.</summary>
    public float? OverlayOffset { get; }
    /// <summary>
    /// If true, the back button asks whether to quit the app, instead of triggering the <see cref="DefaultAction"/>.
    /// </summary>
    public bool ExitsOnBack { get; set; }
    public bool TrackTelemetry { get; } = true;
    /// <summary>If true, actions that are still queued when this view has opened are dropped.</summary>
    public bool ClearActionQueue { get; }
    /// <summary>Name of the view in telemetry. In a flow graph, this is <see cref="Name"/> by default.</summary>
    public string? ContextName { get; }
    public Dictionary<string, object?> Parameters => _parameters.Table;
    public Dictionary<string, ActionNode> Actions { get; } = [];

    public void AddParameter(string key, object? value) => _parameters.Add(key, value);

    public void AddAction(ActionNode action)
    {
        if (!Actions.TryAdd(action.Key!, action))
            Log.Info($"An action with the key {action.Key} already exists in the view {Key}");
    }

    public object? GetParameter(string key) => Parameters.GetValueOrDefault(key);
    public ActionNode? GetAction(string key) => Actions.GetValueOrDefault(key);
}
