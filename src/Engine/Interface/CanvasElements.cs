namespace Engine;

/// <summary>Wants to take part in the next layout or graphic pass, and to hear when it is over. Registered by <see cref="CanvasElements"/>.</summary>
public interface ICanvasElement
{
    void Rebuild(CanvasPass pass);
    void LayoutComplete();
    void GraphicUpdateComplete();
}

public enum CanvasPass { Layout, Graphics }

/// <summary>Those who asked for a pass. Each is served once; to be served again it registers again, at the earliest for the next frame.</summary>
public static class CanvasElements
{
    private sealed class Queue
    {
        private readonly HashSet<ICanvasElement> known = [];
        private List<ICanvasElement> waiting = [], served = [];

        public void Add(ICanvasElement element)
        {
            if (known.Add(element)) waiting.Add(element);
        }

        public void Remove(ICanvasElement element)
        {
            if (known.Remove(element)) waiting.Remove(element);
            int place = served.IndexOf(element);
            if (place >= 0) served[place] = null!;
        }

        /// <summary>From here on registering counts for the next time.</summary>
        public void Begin()
        {
            (waiting, served) = (served, waiting);
            known.Clear();
        }

        public void Call(Action<ICanvasElement> step)
        {
            for (int i = 0; i < served.Count; i++)
                if (served[i] is { } element && !EngineObject.IsMissing(element)) Guard.Run(step, element, element);
        }

        public void End() => served.Clear();

        public void Clear()
        {
            known.Clear();
            waiting.Clear();
            served.Clear();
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

    /// <summary>The layout of all that is marked, then the graphics. Runs once a frame, after the late updates.</summary>
    internal static void Run()
    {
        if (isRunning) return;                              // somebody in a pass asked for one: it is under way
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
