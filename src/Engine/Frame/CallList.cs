namespace Engine;

/// <summary>May grow and shrink while it runs: removing leaves a hole, which the next run closes.</summary>
internal sealed class CallList<T>(Action<T> call) where T : Component
{
    private readonly List<T?> members = [];
    private readonly Dictionary<T, int> places = [];
    private bool hasHoles;

    public void Add(T component)
    {
        if (places.TryAdd(component, members.Count)) members.Add(component);
    }

    public void Remove(T component)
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
                    if (members[i] is { } member)
                    {
                        using var turn = new Clock.Scope(member);
                        call(member);
                    }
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
