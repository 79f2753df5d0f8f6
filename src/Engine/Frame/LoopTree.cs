namespace Engine;

/// <summary>
/// One call of the frame. The key tells whose it is; the same key twice makes two entries.
/// </summary>
public readonly record struct LoopEntry(Type Key, Action Call);

public readonly record struct LoopPhase(Type Key, LoopEntry[] Entries)
{
    public LoopPhase With(params LoopEntry[] entries) => this with { Entries = entries };
}

/// <summary>The order of a frame. To change it: take the current one, replace the list of a phase, install it.</summary>
public sealed record LoopTree(LoopPhase[] Phases)
{
    public LoopPhase this[Type phase] => Phases.First(p => p.Key == phase);
    public LoopTree With(LoopPhase phase) => new([.. Phases.Select(p => p.Key == phase.Key ? phase : p)]);
}

/// <summary>The phases of a frame, in their order.</summary>
public static class Phase
{
    public sealed class Begin;
    public sealed class Physics;
    public sealed class Update;
    public sealed class Animation;
    public sealed class LateUpdate;
    public sealed class PostLateUpdate;
    public sealed class Rendering;
    public sealed class End;
}
