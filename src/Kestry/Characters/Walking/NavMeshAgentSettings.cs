using Kestry.Commands;

namespace Kestry.Characters;

/// <summary>The settings of a <see cref="Navigator"/>, and optionally the state of its movement.</summary>
public interface INavMeshAgentSettings
{
    float Acceleration { get; }
    int AgentTypeID { get; }
    float AngularSpeed { get; }
    int AreaMask { get; }
    bool AutoBraking { get; }
    bool AutoRepath { get; }
    bool AutoTraverseOffMeshLink { get; }
    int AvoidancePriority { get; }
    float BaseOffset { get; }
    Vector3 Destination { get; }
    float Height { get; }
    bool IsStopped { get; }
    Vector3 NextPosition { get; }
    AvoidanceType ObstacleAvoidanceType { get; }
    float Radius { get; }
    float Speed { get; }
    float StoppingDistance { get; }
    bool UpdatePosition { get; }
    bool UpdateRotation { get; }
    bool UpdateUpAxis { get; }
    Vector3 Velocity { get; }

    /// <param name="includeState">
    /// Also includes the current movement: destination, next position, velocity, and whether the agent is stopped.
    /// </param>
    void Read(Navigator agent, bool includeState);
    void Write(Navigator agent, bool includeState);
}

[Known]
public sealed class NavMeshAgentSettings : INavMeshAgentSettings
{
    /// <summary>Starts with the values of a new <see cref="Navigator"/>.</summary>
    /// <remarks>Content only has to set the values that differ from these.</remarks>
    public NavMeshAgentSettings() => Read(new Navigator(), false);

    public NavMeshAgentSettings(INavMeshAgentSettings settings)
    {
        ArgumentNullException.ThrowIfNull(settings);
        Acceleration = settings.Acceleration;
        AgentTypeID = settings.AgentTypeID;
        AngularSpeed = settings.AngularSpeed;
        AreaMask = settings.AreaMask;
        AutoBraking = settings.AutoBraking;
        AutoRepath = settings.AutoRepath;
        AutoTraverseOffMeshLink = settings.AutoTraverseOffMeshLink;
        AvoidancePriority = settings.AvoidancePriority;
        BaseOffset = settings.BaseOffset;
        Height = settings.Height;
        ObstacleAvoidanceType = settings.ObstacleAvoidanceType;
        Radius = settings.Radius;
        Speed = settings.Speed;
        StoppingDistance = settings.StoppingDistance;
        UpdatePosition = settings.UpdatePosition;
        UpdateRotation = settings.UpdateRotation;
        UpdateUpAxis = settings.UpdateUpAxis;
        Destination = settings.Destination;
        IsStopped = settings.IsStopped;
        NextPosition = settings.NextPosition;
        Velocity = settings.Velocity;
    }

    public NavMeshAgentSettings(Navigator agent) => Read(agent, false);

    [Authored] public float Acceleration { get; set; }
    [Authored] public int AgentTypeID { get; set; }
    [Authored] public float AngularSpeed { get; set; }
    [Authored] public int AreaMask { get; set; }
    [Authored] public bool AutoBraking { get; set; }
    [Authored] public bool AutoRepath { get; set; }
    [Authored] public bool AutoTraverseOffMeshLink { get; set; }
    [Authored] public int AvoidancePriority { get; set; }
    [Authored] public float BaseOffset { get; set; }
    public Vector3 Destination { get; set; }
    [Authored] public float Height { get; set; }
    public bool IsStopped { get; set; }
    public Vector3 NextPosition { get; set; }
    [Authored] public AvoidanceType ObstacleAvoidanceType { get; set; }
    [Authored] public float Radius { get; set; }
    [Authored] public float Speed { get; set; }
    [Authored] public float StoppingDistance { get; set; }
    [Authored] public bool UpdatePosition { get; set; }
    [Authored] public bool UpdateRotation { get; set; }
    [Authored] public bool UpdateUpAxis { get; set; }
    public Vector3 Velocity { get; set; }

    public void Read(Navigator agent, bool includeState)
    {
        Check(agent);
        Acceleration = agent.Acceleration;
        AgentTypeID = agent.AgentTypeID;
        AngularSpeed = agent.AngularSpeed;
        AreaMask = agent.AreaMask;
        AutoBraking = agent.AutoBraking;
        AutoRepath = agent.AutoRepath;
        AutoTraverseOffMeshLink = agent.AutoTraverseOffMeshLink;
        AvoidancePriority = agent.AvoidancePriority;
        BaseOffset = agent.BaseOffset;
        Height = agent.Height;
        ObstacleAvoidanceType = agent.ObstacleAvoidanceType;
        Radius = agent.Radius;
        Speed = agent.Speed;
        StoppingDistance = agent.StoppingDistance;
        UpdatePosition = agent.UpdatePosition;
        UpdateRotation = agent.UpdateRotation;
        UpdateUpAxis = agent.UpdateUpAxis;
        if (!includeState) return;
        Destination = agent.Destination;
        IsStopped = agent.IsStopped;
        NextPosition = agent.NextPosition;
        Velocity = agent.Velocity;
    }

    public void Write(Navigator agent, bool includeState)
    {
        Check(agent);
        agent.Acceleration = Acceleration;
        agent.AgentTypeID = AgentTypeID;
        agent.AngularSpeed = AngularSpeed;
        agent.AreaMask = AreaMask;
        agent.AutoBraking = AutoBraking;
        agent.AutoRepath = AutoRepath;
        agent.AutoTraverseOffMeshLink = AutoTraverseOffMeshLink;
        agent.AvoidancePriority = AvoidancePriority;
        agent.BaseOffset = BaseOffset;
        agent.Height = Height;
        agent.ObstacleAvoidanceType = ObstacleAvoidanceType;
        agent.Radius = Radius;
        agent.Speed = Speed;
        agent.StoppingDistance = StoppingDistance;
        agent.UpdatePosition = UpdatePosition;
        agent.UpdateRotation = UpdateRotation;
        agent.UpdateUpAxis = UpdateUpAxis;
        if (!includeState) return;
        agent.Destination = Destination;
        agent.IsStopped = IsStopped;
        agent.NextPosition = NextPosition;
        agent.Velocity = Velocity;
    }

    private static void Check(Navigator agent)
    {
        if (EngineObject.IsMissing(agent)) throw new ArgumentNullException(nameof(agent));
    }
}

/// <summary>Changes the settings of a navigator. Reverting the command restores the previous settings.</summary>
public sealed class SetNavMeshAgentSettingsCommand(Navigator receiver, INavMeshAgentSettings value)
    : SetValueCommand<Navigator, INavMeshAgentSettings>(receiver, value)
{
    protected override INavMeshAgentSettings GetValue(Navigator? receiver) =>
        new NavMeshAgentSettings(ThrowIfMissing(receiver));

    protected override void SetValue(Navigator? receiver, INavMeshAgentSettings? value) =>
        value?.Write(ThrowIfMissing(receiver), false);

    private static Navigator ThrowIfMissing(Navigator? receiver) =>
        EngineObject.IsMissing(receiver) ? throw new ArgumentNullException(nameof(receiver)) : receiver;
}
