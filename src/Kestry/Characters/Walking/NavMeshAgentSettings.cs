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

    /// <summary>Starts with the values of a new <see cref="Navigator"/>.</summary>
    /// <remarks>Content only has to set the values that differ from these.</remarks>
    public NavMeshAgentSettings() => Read(new Navigator(), false);

    public NavMeshAgentSettings(INavMeshAgentSettings settings)
    {
        ArgumentNullException.ThrowIfNull(settings);
        (Acceleration, AgentTypeID, AngularSpeed, AreaMask) = (settings.Acceleration, settings.AgentTypeID, settings.AngularSpeed, settings.AreaMask);
        (AutoBraking, AutoRepath, AutoTraverseOffMeshLink) = (settings.AutoBraking, settings.AutoRepath, settings.AutoTraverseOffMeshLink);
        (AvoidancePriority, BaseOffset, Height, ObstacleAvoidanceType) = (settings.AvoidancePriority, settings.BaseOffset, settings.Height, settings.ObstacleAvoidanceType);
        (Radius, Speed, StoppingDistance) = (settings.Radius, settings.Speed, settings.StoppingDistance);
        (UpdatePosition, UpdateRotation, UpdateUpAxis) = (settings.UpdatePosition, settings.UpdateRotation, settings.UpdateUpAxis);
        (Destination, IsStopped, NextPosition, Velocity) = (settings.Destination, settings.IsStopped, settings.NextPosition, settings.Velocity);
    }

    public NavMeshAgentSettings(Navigator agent) => Read(agent, false);

    public void Read(Navigator agent, bool includeState)
    {
        Check(agent);
        (Acceleration, AgentTypeID, AngularSpeed, AreaMask) = (agent.Acceleration, agent.AgentTypeID, agent.AngularSpeed, agent.AreaMask);
        (AutoBraking, AutoRepath, AutoTraverseOffMeshLink) = (agent.AutoBraking, agent.AutoRepath, agent.AutoTraverseOffMeshLink);
        (AvoidancePriority, BaseOffset, Height, ObstacleAvoidanceType) = (agent.AvoidancePriority, agent.BaseOffset, agent.Height, agent.ObstacleAvoidanceType);
        (Radius, Speed, StoppingDistance) = (agent.Radius, agent.Speed, agent.StoppingDistance);
        (UpdatePosition, UpdateRotation, UpdateUpAxis) = (agent.UpdatePosition, agent.UpdateRotation, agent.UpdateUpAxis);
        if (includeState) (Destination, IsStopped, NextPosition, Velocity) = (agent.Destination, agent.IsStopped, agent.NextPosition, agent.Velocity);
    }

    public void Write(Navigator agent, bool includeState)
    {
        Check(agent);
        (agent.Acceleration, agent.AgentTypeID, agent.AngularSpeed, agent.AreaMask) = (Acceleration, AgentTypeID, AngularSpeed, AreaMask);
        (agent.AutoBraking, agent.AutoRepath, agent.AutoTraverseOffMeshLink) = (AutoBraking, AutoRepath, AutoTraverseOffMeshLink);
        (agent.AvoidancePriority, agent.BaseOffset, agent.Height, agent.ObstacleAvoidanceType) = (AvoidancePriority, BaseOffset, Height, ObstacleAvoidanceType);
        (agent.Radius, agent.Speed, agent.StoppingDistance) = (Radius, Speed, StoppingDistance);
        (agent.UpdatePosition, agent.UpdateRotation, agent.UpdateUpAxis) = (UpdatePosition, UpdateRotation, UpdateUpAxis);
        if (includeState) (agent.Destination, agent.IsStopped, agent.NextPosition, agent.Velocity) = (Destination, IsStopped, NextPosition, Velocity);
    }

    private static void Check(Navigator agent)
    {
        if (EngineObject.IsMissing(agent)) throw new ArgumentNullException(nameof(agent));
    }
}

/// <summary>Changes the settings of a navigator. Reverting the command restores the previous settings.</summary>
public sealed class SetNavMeshAgentSettingsCommand(Navigator receiver, INavMeshAgentSettings value) : SetValueCommand<Navigator, INavMeshAgentSettings>(receiver, value)
{
    protected override INavMeshAgentSettings GetValue(Navigator? receiver) => new NavMeshAgentSettings(ThrowIfMissing(receiver));
    protected override void SetValue(Navigator? receiver, INavMeshAgentSettings? value) => value?.Write(ThrowIfMissing(receiver), false);

    private static Navigator ThrowIfMissing(Navigator? receiver) => EngineObject.IsMissing(receiver) ? throw new ArgumentNullException(nameof(receiver)) : receiver;
}
