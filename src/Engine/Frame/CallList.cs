namespace Engine;

/// <summary>Calls a method of each component in the list.</summary>
/// <remarks>Components can be added and removed while <see cref="Run"/> is calling them.</remarks>
internal sealed class CallList<T>(Action<T> call) where T : Component
{
    private readonly List<T?> members = [];
    private readonly Dictionary<T, int> indices = [];
    private bool hasGaps;

    public void Add(T component)
    {
        if (indices.TryAdd(component, members.Count)) members.Add(component);
    }

    public void Remove(T component)
    {
        if (!indices.Remove(component, out int index)) return;
        members[index] = null;                              // leaves a gap, which the next call of Run closes
        hasGaps = true;
    }

    public void Run()
    {
        if (hasGaps) CloseGaps();
        for (int i = 0; i < members.Count; i++)
        {
            try
            {
                // This loop calls all components. If one of them throws an exception, the outer loop continues with the
                // next one.
                for (; i < members.Count; i++)
                    if (members[i] is { } member)
                    {
                        using var clock = new Clock.Scope(member);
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
        indices.Clear();
    }

    private void CloseGaps()
    {
        int kept = 0;
        for (int i = 0; i < members.Count; i++)
        {
            if (members[i] is not { } member) continue;
            if (kept != i) indices[member] = kept;
            members[kept++] = member;
        }
        members.RemoveRange(kept, members.Count - kept);
        hasGaps = false;
    }
}
