namespace Engine;

/// <summary>The components that want a call each frame, in the order in which they were enabled.</summary>
internal static class Updates
{
    private static readonly CallList updates = new(static c => c.Update());
    private static readonly CallList lateUpdates = new(static c => c.LateUpdate());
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

    /// <summary>May grow and shrink while it runs: removing leaves a hole, which the next run closes.</summary>
    private sealed class CallList(Action<Component> call)
    {
        private readonly List<Component?> members = [];
        private readonly Dictionary<Component, int> places = [];
        private bool hasHoles;

        public void Add(Component component)
        {
            if (places.TryAdd(component, members.Count)) members.Add(component);
        }

        public void Remove(Component component)
        {
            if (!places.Remove(component, out int place)) return;
            members[place] = null;
            hasHoles = true;
        }

        public void Run()
        {
            if (hasHoles) Close();
            for (int i = 0; i < members.Count; i++)
            {
                try
                {
                    for (; i < members.Count; i++)
                        if (members[i] is { } member) call(member);
                }
                catch (Exception e)
                {
                    Log.Exception(e, members[i]);
                }
            }
        }

        public void Clear()
        {
            members.Clear();
            places.Clear();
        }

        private void Close()
        {
            int kept = 0;
            for (int i = 0; i < members.Count; i++)
            {
                if (members[i] is not { } member) continue;
                if (kept != i) places[member] = kept;
                members[kept++] = member;
            }
            members.RemoveRange(kept, members.Count - kept);
            hasHoles = false;
        }
    }
}
