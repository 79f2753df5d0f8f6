using Kestry.Hotspots.Volumes;
using Kestry.States;
using Kestry.Tagging;

namespace Kestry.Hotspots;

public interface IHotspot
{
    event Action? Ended;
    event Action? Entered;
    event Action? Exited;
    event Action? Started;
}

/// <remarks>Nobody in this program uses it.</remarks>
public class HotspotsTags(string value) : Tag(value)
{
    public static readonly HotspotsTags Hotspot = new("Hotspot");
}

/// <summary>
/// A place that notices when a player comes near, and when one has come quite close. It believes that they are gone only when all are some way
/// beyond the border, so that nobody makes it flicker by standing there.
/// </summary>
/// <remarks>It goes on while its object is inactive: whoever listens decides whether that counts.</remarks>
public class Hotspot : Component, IHotspot
{
    private const string Idle = nameof(IdleState), Near = nameof(EnteredState), Close = nameof(StartedState);

    [Authored] private Tag? _playerTag = null;
    /// <summary>Quite close.</summary>
    [Authored] private BoundingVolume _startVolume = new SphereBoundingVolume();
    /// <summary>Near.</summary>
    [Authored] private BoundingVolume _enterVolume = new SphereBoundingVolume();
    /// <summary>Metres beyond the border that count as still inside for who was inside.</summary>
    [Authored] private float _exitOffset = 1;

    private StateMachine? _stateMachine;

    public event Action? Ended;
    /// <summary>Somebody is near; also each time that somebody who was close is so no more.</summary>
    public event Action? Entered;
    /// <summary>Nobody is near; also once when it wakes.</summary>
    public event Action? Exited;
    public event Action? Started;

    public Tag? PlayerTag { get => _playerTag; set => _playerTag = value; }
    public BoundingVolume StartVolume => _startVolume;
    public BoundingVolume EnterVolume => _enterVolume;
    public float ExitOffset { get => _exitOffset; set => _exitOffset = value; }

    protected override void OnWake()
    {
        IState idle = new IdleState(Idle, _playerTag!, Transform, _enterVolume);
        IState near = new EnteredState(Near, _playerTag!, Transform, _startVolume, _enterVolume, _exitOffset);
        IState close = new StartedState(Close, _playerTag!, Transform, _startVolume, _exitOffset);
        idle.Entered += _ => OnExited();
        near.Entered += _ => OnEntered();
        close.Entered += _ => OnStarted();
        close.Exited += _ => OnEnded();
        _stateMachine = new StateMachine();
        _stateMachine.Add(idle);
        _stateMachine.Add(near);
        _stateMachine.Add(close);
        _stateMachine.SetState(Idle);
        _stateMachine.Name = Name;
        _stateMachine.SetAutoUpdateEnabled(true);
    }

    protected override void OnDestroyed() => Retire();

    /// <summary>Its place is being left: it notices nobody any more.</summary>
    public void Retire()
    {
        _stateMachine?.SetAutoUpdateEnabled(false);
        _stateMachine = null;
    }

    /// <summary>For whoever lays its volumes out: who is close must be near, too.</summary>
    public void RefreshBounds()
    {
        BoundingVolume.Encapsulate(_enterVolume, _startVolume);
        BoundingVolume.Constrain(_startVolume, _enterVolume);
    }

    protected virtual void OnEnded() => Guard.Raise(Ended);
    protected virtual void OnEntered() => Guard.Raise(Entered);
    protected virtual void OnExited() => Guard.Raise(Exited);
    protected virtual void OnStarted() => Guard.Raise(Started);
}
