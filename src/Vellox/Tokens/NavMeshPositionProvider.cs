namespace Kestry.Vellox.Tokens;

public interface ITokenPositionProvider
{
    /// <summary>
    /// Moves a position to a point that the agent can reach. Returns false if there is no such point. Even then, the
    /// position may have changed.
    /// </summary>
    bool Process(ref Vector3 position, Navigator? agent);
}

/// <summary>Moves a position to the nearest point that the agent can reach, then adds an offset.</summary>
public sealed class NavMeshPositionProvider(Vector3 offset) : ITokenPositionProvider
{
    private const float SearchDistance = 100;               // metres

    private NavigationPath? _path;

    static NavMeshPositionProvider() => Statics.Resetting += static () => Agent = null;

    /// <summary>The player character's agent. Used if <see cref="Process"/> is called without one.</summary>
    public static Navigator? Agent { get; set; }

    public bool Process(ref Vector3 position, Navigator? agent)
    {
        agent = agent != null ? agent : Agent;
        bool isReachable = agent != null && MoveToReachable(agent, ref position);
        position += offset;
        return isReachable;
    }

    private bool MoveToReachable(Navigator agent, ref Vector3 target)
    {
        if (!Navigation.Nearest(target, SearchDistance, Navigation.AllAreas, out var hit)) return false;
        bool wasEnabled = agent.Enabled;
        agent.Enabled = true;
        agent.ComputePath(hit.Point, _path ??= new());
        agent.Enabled = wasEnabled;
        if (_path.Status == PathStatus.Invalid) return false;
        target = _path.Status == PathStatus.Partial ? _path.Corners[^1] : hit.Point;
        return true;
    }
}
