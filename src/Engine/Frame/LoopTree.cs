namespace Engine;

/// <summary>A method that is called in each frame.</summary>
/// <remarks>The key is the type that contains the method. Several entries may have the same key.</remarks>
public readonly record struct LoopEntry(Type Key, Action Call);

public readonly record struct LoopPhase(Type Key, LoopEntry[] Entries)
{
    public LoopPhase With(params LoopEntry[] entries) => this with { Entries = entries };
}

/// <summary>All methods that run in a frame, in their order.</summary>
/// <remarks>
/// To change what runs in a frame, get the tree from <see cref="FrameLoop.GetCurrent"/>, replace a phase, and pass the
/// new tree to <see cref="FrameLoop.Set"/>.
/// </remarks>
public sealed record LoopTree(LoopPhase[] Phases)
{
    public LoopPhase this[Type phase] => Phases.First(p => p.Key == phase);
    public LoopTree With(LoopPhase phase) => new([.. Phases.Select(p => p.Key == phase.Key ? phase : p)]);
}

/// <summary>Each phase of a frame has one of these types as its key.</summary>
/// <remarks>They are listed in the order in which the phases run.</remarks>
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
