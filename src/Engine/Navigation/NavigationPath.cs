namespace Engine;

public enum PathStatus { Complete, Partial, Invalid }

/// <summary>A path over the ground. Callers keep an instance and reuse it for each search.</summary>
public sealed class NavigationPath
{
    internal readonly List<Vector3> CornerList = [];

    public PathStatus Status { get; internal set; } = PathStatus.Invalid;
    /// <summary>The corners from start to end; none if the path is invalid.</summary>
    /// <remarks>A partial path ends as close to the goal as possible.</remarks>
    public IReadOnlyList<Vector3> Corners => CornerList;
    /// <summary>Metres from start to end.</summary>
    public float Length
    {
        get
        {
            float length = 0;
            for (int i = 1; i < CornerList.Count; i++) length += Vector3.Distance(CornerList[i - 1], CornerList[i]);
            return length;
        }
    }
    /// <summary>True if obstacles block every way to the goal.</summary>
    /// <remarks>The path then leads through obstacles that the walker can push its way through.</remarks>
    internal bool IsBlocked { get; set; }
    /// <summary>The requested goal, even if the path does not reach it.</summary>
    internal Vector3 Goal { get; set; }
}
