using System.Xml.Linq;

namespace Kestry.Flow;

/// <summary>One way from screen to screen, as the flow graph describes it.</summary>
public sealed class ActionNode
{
    public static class Keys
    {
        public const string Action = "ACTION";
        public const string Key = "key", View = "view", Loading = "loading", Popup = "popup", Reload = "reload", Reposition = "reposition", Overlay = "overlay";
        public const string Queue = "queue", UnstackAllPopup = "unstackAllPopup", UnstackPreviousPopup = "unstackPreviousPopup";
    }

    public static class Defaults
    {
        public const bool Loading = false, Popup = false, Reload = false, Reposition = true, Overlay = true, Queue = false, UnstackAllPopup = false, UnstackPreviousPopup = false;
    }

    private readonly FlowParameters _parameters;

    public string? Key { get; }
    /// <summary>Where it leads. None closes the screen on top.</summary>
    public string? View { get; private set; }
    /// <summary>Behind a loading screen; what goes is unloaded before the next screen comes.</summary>
    public bool Loading { get; }
    /// <summary>On top of what is open.</summary>
    public bool Popup { get; }
    /// <summary>Anew, even if the screen is open already.</summary>
    public bool Reload { get; }
    public bool Reposition { get; }
    /// <summary>What lies behind the popup is dimmed.</summary>
    public bool Overlay { get; }
    /// <summary>Waits when the flow is busy, rather than being dropped.</summary>
    public bool Queue { get; }
    public bool UnstackAllPopup { get; }
    public bool UnstackPreviousPopup { get; }
    public Dictionary<string, object?> Parameters => _parameters.Table;

    public ActionNode(string? key, string? view, bool loading = Defaults.Loading, bool popup = Defaults.Popup, bool reload = Defaults.Reload, bool reposition = Defaults.Reposition,
        bool overlay = Defaults.Overlay, bool unstackAllPopup = Defaults.UnstackAllPopup, bool unstackPreviousPopup = Defaults.UnstackPreviousPopup, bool queue = Defaults.Queue)
    {
        (Key, View, Loading, Popup, Reload, Reposition, Overlay, Queue) = (key, view, loading, popup, reload, reposition, overlay, queue);
        (UnstackAllPopup, UnstackPreviousPopup) = (unstackAllPopup, unstackPreviousPopup);
        _parameters = new("action", key);
        AddParameter(Keys.Action, key);
    }

    public ActionNode(XElement element) : this(
        element.RequiredText(Keys.Key), element.Text(Keys.View), element.Flag(Keys.Loading, Defaults.Loading), element.Flag(Keys.Popup, Defaults.Popup),
        element.Flag(Keys.Reload, Defaults.Reload), element.Flag(Keys.Reposition, Defaults.Reposition), element.Flag(Keys.Overlay, Defaults.Overlay),
        element.Flag(Keys.UnstackAllPopup, Defaults.UnstackAllPopup), element.Flag(Keys.UnstackPreviousPopup, Defaults.UnstackPreviousPopup), element.Flag(Keys.Queue, Defaults.Queue)) =>
        _parameters.Add(element);

    /// <summary>The same action to another screen.</summary>
    internal ActionNode WithView(string? view)
    {
        var led = (ActionNode)MemberwiseClone();
        led.View = view;
        return led;
    }

    public void AddParameter(string key, object? value) => _parameters.Add(key, value);
    public object? GetParameter(string key) => Parameters.GetValueOrDefault(key);
}
