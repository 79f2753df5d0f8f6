using System.Xml.Linq;

namespace Kestry.Flow;

/// <summary>An action of the flow graph, which leads from one view to another.</summary>
public sealed class ActionNode
{
    public static class Keys
    {
        public const string Action = "ACTION";
        public const string Key = "key";
        public const string View = "view";
        public const string Loading = "loading";
        public const string Popup = "popup";
        public const string Reload = "reload";
        public const string Reposition = "reposition";
        public const string Overlay = "overlay";
        public const string Queue = "queue";
        public const string UnstackAllPopup = "unstackAllPopup";
        public const string UnstackPreviousPopup = "unstackPreviousPopup";
    }

    public static class Defaults
    {
        public const bool Loading = false;
        public const bool Popup = false;
        public const bool Reload = false;
        public const bool Reposition = true;
        public const bool Overlay = true;
        public const bool Queue = false;
        public const bool UnstackAllPopup = false;
        public const bool UnstackPreviousPopup = false;
    }

    private readonly FlowParameters _parameters;

    public ActionNode(
        string? key,
        string? view,
        bool loading = Defaults.Loading,
        bool popup = Defaults.Popup,
        bool reload = Defaults.Reload,
        bool reposition = Defaults.Reposition,
        bool overlay = Defaults.Overlay,
        bool unstackAllPopup = Defaults.UnstackAllPopup,
        bool unstackPreviousPopup = Defaults.UnstackPreviousPopup,
        bool queue = Defaults.Queue)
    {
        Key = key;
        View = view;
        Loading = loading;
        Popup = popup;
        Reload = reload;
        Reposition = reposition;
        Overlay = overlay;
        UnstackAllPopup = unstackAllPopup;
        UnstackPreviousPopup = unstackPreviousPopup;
        Queue = queue;
        _parameters = new("action", key);
        AddParameter(Keys.Action, key);
    }

    public ActionNode(XElement element) : this(
        element.RequiredText(Keys.Key),
        element.Text(Keys.View),
        element.Flag(Keys.Loading, Defaults.Loading),
        element.Flag(Keys.Popup, Defaults.Popup),
        element.Flag(Keys.Reload, Defaults.Reload),
        element.Flag(Keys.Reposition, Defaults.Reposition),
        element.Flag(Keys.Overlay, Defaults.Overlay),
        element.Flag(Keys.UnstackAllPopup, Defaults.UnstackAllPopup),
        element.Flag(Keys.UnstackPreviousPopup, Defaults.UnstackPreviousPopup),
        element.Flag(Keys.Queue, Defaults.Queue)) =>
        _parameters.Add(element);

    public string? Key { get; }
    /// <summary>Key of the target view. Null closes the top view.</summary>
    public string? View { get; private set; }
    /// <summary>
    /// If true, a loading screen is shown, and the old views are unloaded before the next one is loaded.
    /// </summary>
    public bool Loading { get; }
    /// <summary>If true, the view opens on top of the others instead of replacing them.</summary>
    public bool Popup { get; }
    /// <summary>If true, the view is loaded again even if it is already open.</summary>
    public bool Reload { get; }
    /// <summary>If true, the view is centred, and popups are moved in front of the other views.</summary>
    /// <remarks>If false, it keeps the position from its scene.</remarks>
    public bool Reposition { get; }
    /// <summary>If true, everything behind the popup is dimmed.</summary>
    public bool Overlay { get; }
    /// <summary>If true, the action waits while another one is running, instead of being dropped.</summary>
    public bool Queue { get; }
    /// <summary>
    /// If true, a popup replaces all views except the lowest one. If <see cref="View"/> is null, all views except the
    /// lowest one close.
    /// </summary>
    /// <remarks>
    /// A new view that isn't a popup replaces all views anyway. With this setting, the old views play their closing
    /// transitions.
    /// </remarks>
    public bool UnstackAllPopup { get; }
    /// <summary>If true, a popup replaces the top view instead of covering it, unless this is the only view.</summary>
    public bool UnstackPreviousPopup { get; }
    public Dictionary<string, object?> Parameters => _parameters.Table;

    /// <summary>Returns a copy of this action with a different target view.</summary>
    internal ActionNode WithView(string? view)
    {
        var copy = (ActionNode)MemberwiseClone();
        copy.View = view;
        return copy;
    }

    public void AddParameter(string key, object? value) => _parameters.Add(key, value);
    public object? GetParameter(string key) => Parameters.GetValueOrDefault(key);
}
