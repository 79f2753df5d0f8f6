namespace Kestry.Utilities;

/// <summary>Adds and removes callbacks in a phase of the frame, such as <see cref="Phase.Update"/>.</summary>
public static class PlayerLoopHooks
{
    public static void AddSubsystem<T>(Type type, Action updateDelegate)
    {
        ArgumentNullException.ThrowIfNull(type);
        Change<T>(entries => [.. entries, new LoopEntry(type, updateDelegate)]);
    }

    public static void InsertSubsystem<T>(Type type, int index, Action updateDelegate)
    {
        ArgumentNullException.ThrowIfNull(type);
        ArgumentOutOfRangeException.ThrowIfNegative(index);
        Change<T>(entries => [.. entries[..index], new LoopEntry(type, updateDelegate), .. entries[index..]]);
    }

    /// <param name="updateDelegate">
    /// The callback to remove, if several were added with the same type. Null removes the first one.
    /// </param>
    public static void RemoveSubsystem<T>(Type type, Action? updateDelegate = null)
    {
        ArgumentNullException.ThrowIfNull(type);
        Change<T>(entries =>
        {
            int index = Array.FindIndex(entries, IsRemoved);
            return index < 0 ? entries : [.. entries[..index], .. entries[(index + 1)..]];
        });

        bool IsRemoved(LoopEntry entry) => entry.Key == type && (updateDelegate ?? entry.Call) == entry.Call;
    }

    public static int GetSubsystemIndex<T>(LoopTree system) =>
        Array.FindIndex(system.Phases, phase => phase.Key == typeof(T));
    public static int GetSubsystemIndex(LoopPhase system, Type type) =>
        Array.FindIndex(system.Entries, entry => entry.Key == type);

    private static void Change<T>(Func<LoopEntry[], LoopEntry[]> change)
    {
        var loop = FrameLoop.GetCurrent();
        if (GetSubsystemIndex<T>(loop) is >= 0 and var index)
            FrameLoop.Set(loop.With(loop.Phases[index].With(change(loop.Phases[index].Entries))));
    }
}
