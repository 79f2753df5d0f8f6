using Kestry.Hotspots.Volumes;
using Kestry.States;
using Kestry.Tagging;

namespace Kestry.Hotspots;

/// <summary>
/// Base class for the states of a hotspot, which depend on the distance of the players. The distance is measured to a
/// player's position, regardless of the player's size.
/// </summary>
public abstract class HotspotState : State
{
    protected static readonly TaggedGameObjectLocator Locator = new();
    private static List<SceneObject> s_players = [];

    protected HotspotState(string name, Tag playerTag, Transform hotspotTransform) : base(name)
    {
        ArgumentNullException.ThrowIfNull(playerTag);
        (PlayerTag, HotspotTransform) = (playerTag, hotspotTransform);
    }

    protected Tag PlayerTag { get; }
    protected Transform HotspotTransform { get; }
    /// <summary>Returns whether a player in the inner area counts.</summary>
    public Func<bool> CanStart { get; init; } = static () => true;

    /// <summary>Returns a list that is reused by the next call.</summary>
    protected List<SceneObject> PlayersWithin(float range)
    {
        s_players.Clear();
        Locator.GetAllInRangeNonAlloc(PlayerTag, HotspotTransform.Position, range, ref s_players);
        return s_players;
    }

    protected bool IsInside(BoundingVolume volume, SceneObject player, float offset = 0) =>
        volume.Refresh(HotspotTransform.Position, player.Transform, Vector3.Zero, offset);
}

/// <summary>No player is in the outer area.</summary>
public sealed class IdleState : HotspotState
{
    private readonly BoundingVolume _enterVolume;

    public IdleState(string name, Tag playerTag, Transform hotspotTransform, BoundingVolume enterVolume)
        : base(name, playerTag, hotspotTransform)
    {
        ArgumentNullException.ThrowIfNull(enterVolume);
        _enterVolume = enterVolume;
    }

    public override string Update()
    {
        var player = Locator.GetNearestInRange(PlayerTag, HotspotTransform.Position, _enterVolume.Range);
        return player is not null && IsInside(_enterVolume, player) ? nameof(EnteredState) : Name;
    }
}

/// <summary>A player is in the outer area (the end volume), but none is in the inner area (the start volume).</summary>
public sealed class EnteredState : HotspotState
{
    private readonly BoundingVolume _startVolume, _endVolume;
    private readonly float _endVolumeOffset;

    public EnteredState(
        string name,
        Tag playerTag,
        Transform hotspotTransform,
        BoundingVolume startVolume,
        BoundingVolume endVolume,
        float endVolumeOffset)
        : base(name, playerTag, hotspotTransform)
    {
        ArgumentNullException.ThrowIfNull(startVolume);
        ArgumentNullException.ThrowIfNull(endVolume);
        (_startVolume, _endVolume, _endVolumeOffset) = (startVolume, endVolume, endVolumeOffset);
    }

    public override string Update()
    {
        bool isAnyPlayerNear = false;
        foreach (var player in PlayersWithin(_endVolume.Range + _endVolumeOffset))
        {
            if (IsInside(_startVolume, player) && CanStart()) return nameof(StartedState);
            isAnyPlayerNear |= IsInside(_endVolume, player, _endVolumeOffset);
        }
        return isAnyPlayerNear ? Name : nameof(IdleState);
    }
}

/// <summary>A player is in the inner area (the exit volume).</summary>
public sealed class StartedState : HotspotState
{
    private readonly BoundingVolume _exitVolume;
    private readonly float _exitVolumeOffset;

    public StartedState(
        string name,
        Tag playerTag,
        Transform hotspotTransform,
        BoundingVolume exitVolume,
        float exitVolumeOffset)
        : base(name, playerTag, hotspotTransform)
    {
        ArgumentNullException.ThrowIfNull(exitVolume);
        (_exitVolume, _exitVolumeOffset) = (exitVolume, exitVolumeOffset);
    }

    public override string Update()
    {
        foreach (var player in PlayersWithin(_exitVolume.Range + _exitVolumeOffset))
            if (IsInside(_exitVolume, player, _exitVolumeOffset) && CanStart()) return Name;
        return nameof(EnteredState);
    }
}
