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

/// <remarks>Not used by this app.</remarks>
public class HotspotsTags(string value) : Tag(value)
{
    public static readonly HotspotsTags Hotspot = new("Hotspot");
}

/// <summary>
/// Raises events when a player enters the area around this object or a smaller area inside it, and when all players
/// have left.
/// </summary>
/// <remarks>
/// Also raises events while its object is inactive. Handlers that must not run in that case have to check it
/// themselves.
/// </remarks>
public class Hotspot : Component, IHotspot
{
    private const string Idle = nameof(IdleState), Near = nameof(EnteredState), Close = nameof(StartedState);

    [Authored] private Tag? _playerTag = null;
    /// <summary>The inner area. <see cref="Started"/> is raised when a player enters it.</summary>
    [Authored] private BoundingVolume _startVolume = new SphereBoundingVolume();
    /// <summary>The outer area. <see cref="Entered"/> is raised when a player enters it.</summary>
    [Authored] private BoundingVolume _enterVolume = new SphereBoundingVolume();
    /// <summary>
    /// Enlarges the inner and the outer area for players who are already inside. In metres, added to the radius of a
    /// sphere or to the edge lengths of a box.
    /// </summary>
    // Prevents a player at the edge of an area from raising events all the time.
    [Authored] private float _exitOffset = 1;

    private StateMachine? _stateMachine;

    /// <summary>Raised when the last player leaves the inner area.</summary>
    public virtual event Action? Ended;
    /// <summary>
    /// Raised when a player enters the outer area from outside, and when the last player leaves the inner area.
    /// </summary>
    public virtual event Action? Entered;
    /// <summary>Raised when all players have left the outer area, and once in <see cref="OnWake"/>.</summary>
    public virtual event Action? Exited;
    public virtual event Action? Started;

    /// <summary>A player in the inner area only counts while this returns true.</summary>
    public Func<bool> StartCondition { get; set; } = static () => true;
    public Tag? PlayerTag { get => _playerTag; set => _playerTag = value; }
    public BoundingVolume StartVolume => _startVolume;
    public BoundingVolume EnterVolume => _enterVolume;
    public float ExitOffset { get => _exitOffset; set => _exitOffset = value; }

    protected override void OnWake()
    {
        IState idle = new IdleState(Idle, _playerTag!, Transform, _enterVolume);
        IState near = new EnteredState(Near, _playerTag!, Transform, _startVolume, _enterVolume, _exitOffset)
        {
            CanStart = () => StartCondition()
        };
        IState close = new StartedState(Close, _playerTag!, Transform, _startVolume, _exitOffset)
        {
            CanStart = () => StartCondition()
        };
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

    /// <summary>Stops raising events, because the player is leaving the stage.</summary>
    public void Retire()
    {
        _stateMachine?.SetAutoUpdateEnabled(false);
        _stateMachine = null;
    }

    /// <summary>Makes <see cref="StartVolume"/> fit into <see cref="EnterVolume"/>.</summary>
    /// <remarks>Call this after one of them has been resized.</remarks>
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
