namespace Engine;

/// <summary>
/// Calls the start and update methods of all enabled components, in the order in which they were enabled.
/// </summary>
internal static class Updates
{
    private static readonly CallList<Component> s_updates = new(static c => c.Update());
    private static readonly CallList<Component> s_lateUpdates = new(static c => c.LateUpdate());
    private static List<Component> s_waiting = [], s_starting = [];

    /// <summary>Schedules <c>OnStart</c>.</summary>
    /// <remarks>If the component is disabled before that call, it stays in the list, but is skipped.</remarks>
    public static void AwaitStart(Component component) => s_waiting.Add(component);

    public static void Add(Component component)
    {
        if (component.Kind.HasUpdate) s_updates.Add(component);
        if (component.Kind.HasLateUpdate) s_lateUpdates.Add(component);
    }

    public static void Remove(Component component)
    {
        if (component.Kind.HasUpdate) s_updates.Remove(component);
        if (component.Kind.HasLateUpdate) s_lateUpdates.Remove(component);
    }

    /// <summary>
    /// Starts all waiting components. Components that are added meanwhile start in the next frame, so that the code
    /// that adds them can set their properties first.
    /// </summary>
    public static void RunStarts()
    {
        (s_waiting, s_starting) = (s_starting, s_waiting);
        for (int i = 0; i < s_starting.Count; i++) s_starting[i].Start();
        s_starting.Clear();
    }

    public static void RunUpdates() => s_updates.Run();
    public static void RunLateUpdates() => s_lateUpdates.Run();

    internal static void Reset()
    {
        s_waiting.Clear();
        s_starting.Clear();
        s_updates.Clear();
        s_lateUpdates.Clear();
    }
}
