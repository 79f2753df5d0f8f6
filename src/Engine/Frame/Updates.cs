namespace Engine;

/// <summary>
/// Calls the start and update methods of all enabled components, in the order in which they were enabled.
/// </summary>
internal static class Updates
{
    private static readonly CallList<Component> updates = new(static c => c.Update());
    private static readonly CallList<Component> lateUpdates = new(static c => c.LateUpdate());
    private static List<Component> waiting = [], starting = [];

    /// <summary>Schedules <c>OnStart</c>.</summary>
    /// <remarks>If the component is disabled before that call, it stays in the list, but is skipped.</remarks>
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

    /// <summary>
    /// Starts all waiting components. Components that are added meanwhile start in the next frame, so that the code
    /// that adds them can set their properties first.
    /// </summary>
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
