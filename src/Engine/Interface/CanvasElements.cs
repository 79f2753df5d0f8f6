namespace Engine;

/// <summary>
/// An object that takes part in the next layout or graphics pass, and is notified when the pass is complete. Register
/// it with <see cref="CanvasElements"/>.
/// </summary>
public interface ICanvasElement
{
    void Rebuild(CanvasPass pass);
    void LayoutComplete();
    void GraphicUpdateComplete();
}

public enum CanvasPass { Layout, Graphics }

/// <summary>
/// Calls the elements that are registered for the next layout or graphics pass. Each registration is valid for one
/// pass.
/// </summary>
/// <remarks>
/// If an element registers for a pass that is already running, it is called in the next pass of this kind.
/// </remarks>
public static class CanvasElements
{
    private sealed class Queue
    {
        private readonly HashSet<ICanvasElement> _registered = [];
        private List<ICanvasElement> _pending = [], _current = [];

        public void Add(ICanvasElement element)
        {
            if (_registered.Add(element)) _pending.Add(element);
        }

        public void Remove(ICanvasElement element)
        {
            if (_registered.Remove(element)) _pending.Remove(element);
            int index = _current.IndexOf(element);
            if (index >= 0) _current[index] = null!;
        }

        /// <summary>Starts a pass. Elements that register from now on are called in the next pass.</summary>
        public void Begin()
        {
            (_pending, _current) = (_current, _pending);
            _registered.Clear();
        }

        public void Call(Action<ICanvasElement> callback)
        {
            for (int i = 0; i < _current.Count; i++)
                if (_current[i] is { } element && !EngineObject.IsMissing(element))
                    Guard.Run(callback, element, element);
        }

        public void End() => _current.Clear();

        public void Clear()
        {
            _registered.Clear();
            _pending.Clear();
            _current.Clear();
        }
    }

    private static readonly Queue s_layout = new(), s_graphics = new();
    private static bool s_isRunning;

    static CanvasElements() => Statics.Resetting += () =>
    {
        s_layout.Clear();
        s_graphics.Clear();
        s_isRunning = false;
    };

    public static void RegisterForLayout(ICanvasElement element) => s_layout.Add(element);
    public static void RegisterForGraphics(ICanvasElement element) => s_graphics.Add(element);

    public static void Unregister(ICanvasElement element)
    {
        s_layout.Remove(element);
        s_graphics.Remove(element);
    }

    /// <summary>Updates all marked layouts, then the graphics.</summary>
    /// <remarks>Runs once a frame, after all <c>LateUpdate</c> calls.</remarks>
    internal static void Run()
    {
        // This method is already running: one of the elements that it updates has called Canvas.UpdateAll.
        if (s_isRunning) return;
        s_isRunning = true;
        try
        {
            s_layout.Begin();
            Layout.RebuildMarked();
            s_layout.Call(static element => element.Rebuild(CanvasPass.Layout));
            Layout.RebuildMarked();
            s_layout.Call(static element => element.LayoutComplete());
            s_layout.End();

            s_graphics.Begin();
            s_graphics.Call(static element => element.Rebuild(CanvasPass.Graphics));
            s_graphics.Call(static element => element.GraphicUpdateComplete());
            s_graphics.End();
        }
        finally
        {
            s_isRunning = false;
        }
    }
}
