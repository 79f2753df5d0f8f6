namespace Engine;

/// <summary>Calls a method of each component in the list.</summary>
/// <remarks>Components can be added and removed while <see cref="Run"/> is calling them.</remarks>
internal sealed class CallList<T>(Action<T> call) where T : Component
{
    private readonly List<T?> _members = [];
    private readonly Dictionary<T, int> _indices = [];
    private bool _hasGaps;

    public void Add(T component)
    {
        if (_indices.TryAdd(component, _members.Count)) _members.Add(component);
    }

    public void Remove(T component)
    {
        if (!_indices.Remove(component, out int index)) return;
        _members[index] = null;                             // leaves a gap, which the next call of Run closes
        _hasGaps = true;
    }

    public void Run()
    {
        if (_hasGaps) CloseGaps();
        for (int i = 0; i < _members.Count; i++)
        {
            try
            {
                // This loop calls all components. If one of them throws an exception, the outer loop continues with the
                // next one.
                for (; i < _members.Count; i++)
                    if (_members[i] is { } member)
                    {
                        using var clock = new Clock.Scope(member);
                        call(member);
                    }
            }
            catch (Exception e)
            {
                Log.Exception(e, _members[i]);
            }
        }
    }

    public void Clear()
    {
        _members.Clear();
        _indices.Clear();
    }

    private void CloseGaps()
    {
        int kept = 0;
        for (int i = 0; i < _members.Count; i++)
        {
            if (_members[i] is not { } member) continue;
            if (kept != i) _indices[member] = kept;
            _members[kept++] = member;
        }
        _members.RemoveRange(kept, _members.Count - kept);
        _hasGaps = false;
    }
}
