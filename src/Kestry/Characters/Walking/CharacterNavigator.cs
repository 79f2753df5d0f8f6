using Kestry.Commands;
using Kestry.Core;

namespace Kestry.Characters;

/// <summary>Moves its character to a destination, or lets it follow a target that the player drags.</summary>
/// <remarks>While this component is disabled, the character is an obstacle for others.</remarks>
public sealed class CharacterNavigator : Component, ICharacterNavigator
{
    // Metres
    private const float ArrivalDistance = 0.5f;
    private const float StopDistance = 0.1f;                // to the goal of a character that has arrived
    private const float MaxTremble = 0.2f;                  // of the point to which a resting finger leads
    /// <summary>
    /// An idle character that is nearer than this to another one's destination steps aside, to the second distance.
    /// </summary>
    private const float MinDistanceToDestination = 0.8f, StepAsideDistance = 1.6f;

    // Seconds
    private const float MaxOverlapSeconds = 0.3f;           // for which the character may overlap another one
    /// <summary>
    /// A held touch may lead the character on, so it has only arrived when its goal has hardly changed for this time.
    /// </summary>
    private const float MinGoalSeconds = 1;

    [Authored] private Navigator? _agent = null;
    [Authored] private NavigationObstacle? _obstacle = null;
    [Authored] private CharacterNavigatorSettings? _settings = null;
    [Authored] private float _decelerationDistance = 0;
    [Authored] private DragSettings? _dragSettings = null;

    private readonly CommandInvoker _agentSettingsInvoker = new();
    private float _overlapSeconds;
    private Vector3 _steadyGoal;
    private float _goalSeconds;                             // for which the goal has stayed close to _steadyGoal
    // False after something has stopped the character.
    private bool _isSent;
    private bool _hasArrived;

    public event Action<ICharacterNavigator, Vector3>? DestinationUpdated;
    public event Action<ICharacterNavigator>? Stopped;
    public event Action<ICharacterNavigator>? Deanchor;

    public Navigator? Agent => _agent.OrNull();
    public SceneObject? SceneObject => IsMissing(this) ? null : Object;
    public bool IsControllable { get; set; } = true;
    // Only an object that holds the character, such as a bench, subscribes to this event.
    public bool IsOnAnchor => Deanchor is not null;
    /// <summary>Where the player has last sent the character. Null after it has arrived.</summary>
    /// <remarks>A character that something has stopped on its way keeps its goal.</remarks>
    public Vector3? Goal { get; private set; }
    /// <summary>
    /// True while the character walks to its <see cref="Goal"/>, and in the frame in which it arrives.
    /// False after something has stopped it, and while a held touch may still lead it on.
    /// </summary>
    public bool IsGoingToGoal => _isSent && IsControllable && !IsLed;
    public NavigationPath? Path { get; private set; }
    public ICharacterNavigatorTarget? Target { get => IsMissing(field) ? null : field; private set; }

    public CharacterNavigatorSettings? Settings
    {
        get => _settings;
        set
        {
            if (value == null) return;
            _settings = value;
            LoadSettings();
        }
    }

    // ---- Lifecycle ----

    protected override void OnFieldsRestored()
    {
        _agent ??= Get<Navigator>();
        _obstacle ??= Get<NavigationObstacle>();
    }

    protected override void OnWake()
    {
        Path = new();
        if (_settings != null) LoadSettings();
    }

    protected override void OnEnabled() => SwapAgent(isWalking: true);
    protected override void OnDisabled() => SwapAgent(isWalking: false);

    protected override void OnDestroyed()
    {
        if (Target is { } target) target.Updated -= OnTargetUpdated;
        Target = null;
    }

    /// <summary>Enables the navigation agent if the character can walk, otherwise the obstacle.</summary>
    private void SwapAgent(bool isWalking)
    {
        // Disable the other component first: an obstacle at the position of an enabled agent would push the agent away.
        if (!isWalking && _agent != null) _agent.Enabled = false;
        if (_obstacle != null) _obstacle.Enabled = !isWalking;
        if (isWalking && _agent != null) _agent.Enabled = true;
    }

    // ---- Destination ----

    public bool SetDestination(Vector3 position, bool overrideControlLock)
    {
        if (!IsControllable && !overrideControlLock) return false;
        WalkTo(position, makesRoom: true);
        // If the lock is overridden, the game moves the character, and keeps the goal that the player has chosen.
        if (!overrideControlLock) SetGoal(position);
        return true;
    }

    private void SetGoal(Vector3 position)
    {
        if (!_isSent || Vector3.Distance(position, _steadyGoal) > MaxTremble)
            (_steadyGoal, _goalSeconds) = (position, 0);
        (Goal, _isSent, _hasArrived) = (position, true, false);
    }

    private void WalkTo(Vector3 position, bool makesRoom)
    {
        if (float.IsFinite(position.LengthSquared()) && Agent is { IsActiveAndEnabled: true } agent && Path is { } path)
        {
            if (makesRoom) ClearDestination(position);
            agent.ComputePath(position, path);
            agent.SetPath(path);
        }
        Guard.Raise(DestinationUpdated, this, position);
    }

    /// <summary>
    /// Makes idle characters near a position step aside. Otherwise, they could cover what the player wants to reach,
    /// such as a hoofprint or a gift, or this character itself.
    /// </summary>
    /// <param name="moved">
    /// Characters that have already stepped aside, and don't do so again. Receives those that do it now.
    /// </param>
    public void ClearDestination(Vector3 destination, HashSet<Navigator>? moved = null)
    {
        foreach (var other in CoreServices.Get<ICharactersService>()?.AllCharacters ?? [])
        {
            var navigator = other.GetCachedComponent<ICharacterNavigator>();
            if (navigator is not { IsOnAnchor: false, Agent: { HasPath: false } agent } || agent == _agent) continue;
            var offset = (agent.Transform.Position - destination).WithY(0);
            if (offset.Length() >= MinDistanceToDestination || moved?.Add(agent) == false) continue;
            var direction = offset == Vector3.Zero ? agent.Transform.Forward : offset.Normalized();
            agent.Destination = destination + direction * StepAsideDistance;
        }
    }

    public void Stop()
    {
        _isSent = false;
        if (Agent is { Enabled: true } agent) agent.ClearPath();
        Guard.Raise(Stopped, this);
        Target?.SetVisible(false);
    }

    /// <summary>Stops the character when the player lifts the finger that leads it.</summary>
    /// <remarks>
    /// The character counts as having arrived. But if it is still getting up from a seat, it has not followed the
    /// finger yet. Then it walks to where the finger was.
    /// </remarks>
    public void StopLeading()
    {
        if (IsOnAnchor) return;
        bool wasSent = _isSent;
        Stop();
        _isSent = wasSent;
    }

    /// <summary>Lets the character walk on, but as if the player had not sent it.</summary>
    /// <remarks>So it starts nothing where it arrives, such as a minigame.</remarks>
    public void ForgetGoal() => (Goal, _isSent) = (null, false);

    public void SetEnabled(bool isEnabled)
    {
        Enabled = isEnabled;
        Target?.SetVisible(isEnabled);
    }

    public void SetPosition(Vector3 position)
    {
        (Goal, _isSent) = (null, false);
        Agent?.Warp(position);
    }

    public void SetTarget(ICharacterNavigatorTarget? target)
    {
        if (ReferenceEquals(target, Target)) return;
        if (Target is { } previous) previous.Updated -= OnTargetUpdated;
        Target = target;
        if (target is null) return;
        OnTargetUpdated(target);
        target.Updated += OnTargetUpdated;
    }

    private void OnTargetUpdated(ICharacterNavigatorTarget target)
    {
        ArgumentNullException.ThrowIfNull(target);
        // All characters have the same target, the player's destination marker, but only the active character moves to
        // it. The touch that has moved the target has already made room there.
        if (!IsActiveCharacter || !IsControllable) return;
        WalkTo(target.Position, makesRoom: false);
        SetGoal(target.Position);
    }

    /// <summary>True if this is the active character, or if there is none.</summary>
    private bool IsActiveCharacter =>
        CoreServices.Get<ICharactersService>()?.ActiveCharacter is not { } active
        || ReferenceEquals(active.GetCachedComponent<ICharacterNavigator>(), this);

    public void InvokeDeanchor() => Guard.Raise(Deanchor, this);

    // ---- Movement ----

    public void PushAgentSettings(INavMeshAgentSettings settings)
    {
        ArgumentNullException.ThrowIfNull(settings);
        _agentSettingsInvoker.Execute(new SetNavMeshAgentSettingsCommand(_agent!, settings));
    }

    public bool TryPopAgentSettings() => _agentSettingsInvoker.RevertPrevious() is not null;

    private void LoadSettings()
    {
        if (Agent is { } agent) _settings!.AgentSettings?.Write(agent, false);
        _dragSettings = _settings!.DragSettings;
        _decelerationDistance = _settings.DecelerationDistance;
    }

    /// <summary>
    /// Slows the character down near its destination. Does not change its direction, which has to follow the path:
    /// there may be a fence on the direct line to the destination.
    /// </summary>
    protected override void Update()
    {
        UpdateGoal();
        if (Agent is not { Enabled: true } agent) return;
        if (!agent.HasPath)
        {
            ResolveOverlap(agent);
            return;
        }
        float remaining = agent.RemainingDistance;
        if (remaining < ArrivalDistance && Target is { IsMoving: false } target) target.SetVisible(false);

        var drag = Target is { IsMoving: true } ? _dragSettings : null;
        float distance = drag?.Range ?? _decelerationDistance;
        if (remaining > distance || remaining <= agent.StoppingDistance || distance <= 0) return;
        float maxSpeed = agent.Speed * (drag?.Curve.At(remaining / distance) ?? Math.Clamp(remaining / distance, 0, 1));
        var velocity = agent.Velocity;
        if (maxSpeed * maxSpeed < velocity.LengthSquared()) agent.Velocity = velocity.Normalized() * maxSpeed;
    }

    /// <summary>Forgets the goal one frame after the character has arrived there.</summary>
    private void UpdateGoal()
    {
        if (_hasArrived) (Goal, _isSent, _hasArrived) = (null, false, false);
        _goalSeconds += Clock.Delta;
        _hasArrived = _isSent && !IsLed && Agent is { Enabled: true, RemainingDistance: <= StopDistance };
    }

    private bool IsLed =>
        Target is { IsMoving: true }
        && (_goalSeconds < MinGoalSeconds || Agent is { Enabled: true, RemainingDistance: > ArrivalDistance });

    /// <summary>
    /// Moves the character a few steps away if it has stopped or turned so that its head is inside another character.
    /// If it has no space, the other one moves.
    /// </summary>
    private void ResolveOverlap(Navigator agent)
    {
        bool canMove = IsControllable && !IsOnAnchor && Target is not { IsMoving: true };
        _overlapSeconds = canMove && agent.OverlapsCharacter ? _overlapSeconds + Clock.Delta : 0;
        if (_overlapSeconds < MaxOverlapSeconds) return;
        _overlapSeconds = 0;
        if (agent.FindSpaceNearby(out var position)) WalkTo(position, makesRoom: true);
        else ClearDestination(agent.Transform.Position);
    }
}
