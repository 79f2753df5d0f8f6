using Kestry.Commands;
using Kestry.Core;

namespace Kestry.Characters;

/// <summary>
/// Walks its character to where it is sent, or after the finger that drags its target, and slows down before the goal. While it is disabled the
/// character stands in the way of the others.
/// </summary>
public sealed class CharacterNavigator : Component, ICharacterNavigator
{
    private const float NearlyThere = 0.5f;
    private const float TooClose = 0.8f, Aside = 1.6f;      // metres from where another one is sent
    private const float Tact = 0.3f;                        // seconds for which it stands in somebody

    [Authored] private Navigator? _agent = null;
    [Authored] private NavigationObstacle? _obstacle = null;
    [Authored] private CharacterNavigatorSettings? _settings = null;
    [Authored] private float _decelerationDistance = 0;
    [Authored] private DragSettings? _dragSettings = null;

    private readonly CommandInvoker _agentSettingsInvoker = new();
    private float _cramped;

    public event Action<ICharacterNavigator, Vector3>? DestinationUpdated;
    public event Action<ICharacterNavigator>? Stopped;
    public event Action<ICharacterNavigator>? Deanchor;

    public Navigator? Agent => _agent == null ? null : _agent;
    public SceneObject? SceneObject => IsMissing(this) ? null : Object;
    public bool IsControllable { get; set; } = true;
    public bool IsOnAnchor => Deanchor is not null;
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

    // ---- Life ----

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

    /// <summary>First the one that goes: an obstacle where somebody wants to walk would push them off.</summary>
    private void SwapAgent(bool isWalking)
    {
        if (!isWalking && _agent != null) _agent.Enabled = false;
        if (_obstacle != null) _obstacle.Enabled = !isWalking;
        if (isWalking && _agent != null) _agent.Enabled = true;
    }

    // ---- Where it goes ----

    public bool SetDestination(Vector3 position, bool overrideControlLock)
    {
        if (!IsControllable && !overrideControlLock) return false;
        if (float.IsFinite(position.LengthSquared()) && Agent is { IsActiveAndEnabled: true } agent && Path is { } path)
        {
            ClearGoal(position);
            agent.ComputePath(position, path);
            agent.SetPath(path);
        }
        Guard.Raise(DestinationUpdated, this, position);
        return true;
    }

    /// <summary>A friend who was left where another one is sent steps aside: she may stand on a print, or before a gift.</summary>
    private void ClearGoal(Vector3 goal)
    {
        foreach (var other in CoreServices.Get<ICharactersService>()?.AllCharacters ?? [])
            if (other.GetCachedComponent<ICharacterNavigator>() is { IsOnAnchor: false, Agent: { HasPath: false } legs } && legs != _agent && (legs.Transform.Position - goal).WithY(0) is var apart && apart.Length() < TooClose)
                legs.Destination = goal + (apart == Vector3.Zero ? legs.Transform.Forward : apart.Normalized()) * Aside;
    }

    public void Stop()
    {
        if (Agent is { Enabled: true } agent) agent.ClearPath();
        Guard.Raise(Stopped, this);
        Target?.SetVisible(false);
    }

    public void SetEnabled(bool isEnabled)
    {
        Enabled = isEnabled;
        Target?.SetVisible(isEnabled);
    }

    public void SetPosition(Vector3 position) => Agent?.Warp(position);

    public void SetTarget(ICharacterNavigatorTarget? target)
    {
        if (ReferenceEquals(target, Target)) return;
        if (Target is { } before) before.Updated -= OnTargetUpdated;
        Target = target;
        if (target is null) return;
        OnTargetUpdated(target);
        target.Updated += OnTargetUpdated;
    }

    private void OnTargetUpdated(ICharacterNavigatorTarget target)
    {
        ArgumentNullException.ThrowIfNull(target);
        if (IsPlayed) SetDestination(target.Position, false);
    }

    /// <summary>All friends keep the one target of their place, but a finger means only one of them: the others stay on their benches.</summary>
    private bool IsPlayed => CoreServices.Get<ICharactersService>()?.ActiveCharacter is not { } active || ReferenceEquals(active.GetCachedComponent<ICharacterNavigator>(), this);

    public void InvokeDeanchor() => Guard.Raise(Deanchor, this);

    // ---- How it walks ----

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

    /// <summary>Limits the pace and leaves the way to the path: straight to the goal there may be a fence.</summary>
    protected override void Update()
    {
        if (Agent is not { Enabled: true } agent) return;
        if (!agent.HasPath)
        {
            MakeRoom(agent);
            return;
        }
        float remaining = agent.RemainingDistance;
        if (remaining < NearlyThere && Target is { IsMoving: false } reached) reached.SetVisible(false);

        var drag = Target is { IsMoving: true } ? _dragSettings : null;
        float distance = drag?.Range ?? _decelerationDistance;
        if (remaining > distance || remaining <= agent.StoppingDistance || distance <= 0) return;
        float pace = agent.Speed * (drag?.Curve.At(remaining / distance) ?? Math.Clamp(remaining / distance, 0, 1));
        var velocity = agent.Velocity;
        if (pace * pace < velocity.LengthSquared()) agent.Velocity = velocity.Normalized() * pace;
    }

    /// <summary>Whoever was stopped beside somebody, or has turned there, takes another step if the head is in them.</summary>
    private void MakeRoom(Navigator agent)
    {
        _cramped = IsControllable && !IsOnAnchor && Target is not { IsMoving: true } && agent.OverlapsCharacter ? _cramped + Clock.Delta : 0;
        if (_cramped < Tact) return;
        _cramped = 0;
        if (!agent.FindSpaceNearby(out var place)) return;
        bool wasSent = agent.WasSent;
        SetDestination(place, false);
        agent.WasSent = wasSent;                          // nobody has sent her there
    }
}
