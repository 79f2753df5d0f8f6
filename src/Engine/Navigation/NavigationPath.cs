namespace Engine;

public enum PathStatus { Complete, Partial, Invalid }

/// <summary>A way over the ground. Its owner keeps it and has it filled again and again.</summary>
public sealed class NavigationPath
{
    internal readonly List<Vector3> CornerList = [];

    public PathStatus Status { get; internal set; } = PathStatus.Invalid;
    /// <summary>Where it turns, from the start to the end; none when it is invalid. A partial one ends as near to the goal as one can get.</summary>
    public IReadOnlyList<Vector3> Corners => CornerList;
    /// <summary>It leads through something that gives way.</summary>
    internal bool IsBlocked { get; set; }
    /// <summary>Where it was to lead.</summary>
    internal Vector3 Goal { get; set; }
}
