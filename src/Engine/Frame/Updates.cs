namespace Engine;

/// <summary>The components that want a call each frame, in the order in which they were enabled.</summary>
internal static class Updates
{
    private static readonly CallList<Component> updates = new(static c => c.Update());
    private static readonly CallList<Component> lateUpdates = new(static c => c.LateUpdate());
    private static List<Component> waiting = [], starting = [];

    /// <summary>Who is disabled before his turn comes keeps his place in the list, without effect.</summary>
    public static void AwaitStart(Component component) => waiting.Add(component);

    public static void Add(Component component)
    {
        if (component.Kind.HasUpdate) updates.Add(component);
        if (component.Kind.HasLateUpdate) lateUpdates.Add(component);
    }

    public static void Remove(Component component)
    {
        if (component.Kind.HasUpdate) updates.Remove(component);
        if (component.Kind.HasLateUpdate) lateUpdates.Remove(component);
    }

    /// <summary>What joins during these steps starts in the next frame: its maker may still be writing settings.</summary>
    public static void RunStarts()
    {
        (waiting, starting) = (starting, waiting);
        for (int i = 0; i < starting.Count; i++) starting[i].Start();
        starting.Clear();
    }

    public static void RunUpdates() => updates.Run();
    public static void RunLateUpdates() => lateUpdates.Run();

    internal static void Reset()
    {
        waiting.Clear();
        starting.Clear();
        updates.Clear();
        lateUpdates.Clear();
    }
}
