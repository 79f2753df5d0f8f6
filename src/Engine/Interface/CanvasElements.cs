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
        private readonly HashSet<ICanvasElement> registered = [];
        private List<ICanvasElement> pending = [], current = [];

        public void Add(ICanvasElement element)
        {
            if (registered.Add(element)) pending.Add(element);
        }

        public void Remove(ICanvasElement element)
        {
            if (registered.Remove(element)) pending.Remove(element);
            int index = current.IndexOf(element);
            if (index >= 0) current[index] = null!;
        }

        /// <summary>Starts a pass. Elements that register from now on are called in the next pass.</summary>
        public void Begin()
        {
            (pending, current) = (current, pending);
            registered.Clear();
        }

        public void Call(Action<ICanvasElement> callback)
        {
            for (int i = 0; i < current.Count; i++)
                if (current[i] is { } element && !EngineObject.IsMissing(element))
                    Guard.Run(callback, element, element);
        }

        public void End() => current.Clear();

        public void Clear()
        {
            registered.Clear();
            pending.Clear();
            current.Clear();
        }
    }

    private static readonly Queue layout = new(), graphics = new();
    private static bool isRunning;

    static CanvasElements() => Statics.Resetting += () =>
    {
        layout.Clear();
        graphics.Clear();
        isRunning = false;
    };

    public static void RegisterForLayout(ICanvasElement element) => layout.Add(element);
    public static void RegisterForGraphics(ICanvasElement element) => graphics.Add(element);

    public static void Unregister(ICanvasElement element)
    {
        layout.Remove(element);
        graphics.Remove(element);
    }

    /// <summary>Updates all marked layouts, then the graphics.</summary>
    /// <remarks>Runs once a frame, after all <c>LateUpdate</c> calls.</remarks>
    internal static void Run()
    {
        // This method is already running: one of the elements that it updates has called Canvas.UpdateAll.
        if (isRunning) return;
        isRunning = true;
        try
        {
            layout.Begin();
            Layout.RebuildMarked();
            layout.Call(static element => element.Rebuild(CanvasPass.Layout));
            Layout.RebuildMarked();
            layout.Call(static element => element.LayoutComplete());
            layout.End();

            graphics.Begin();
            graphics.Call(static element => element.Rebuild(CanvasPass.Graphics));
            graphics.Call(static element => element.GraphicUpdateComplete());
            graphics.End();
        }
        finally
        {
            isRunning = false;
        }
    }
}
