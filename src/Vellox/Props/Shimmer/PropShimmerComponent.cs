using Kestry.Core;
using Kestry.Proxies.Probes;
using Kestry.Tagging;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Trotlings.Proxies;

namespace Kestry.Vellox.Props.Shimmer;

/// <summary>Says of a thing of a place, or of a whole group of things, that there may be shimmer in it, and how the child gets it out.</summary>
public sealed class PropShimmerProxyComponent : Component
{
    [Authored] private bool _isTappable = false, _isCollideable = false, _isDraggable = false;
    /// <summary>Parts of the names of those in the group that hold none.</summary>
    [Authored] private string[] _exceptions = [];

    protected override void OnWake()
    {
        foreach (var thing in Things())
        {
            if (_isTappable) PropTags.TappablePropShimmer.Add(thing);
            if (_isCollideable) PropTags.CollideablePropShimmer.Add(thing);
            if (_isDraggable) PropTags.DraggablePropShimmer.Add(thing);
        }
    }

    protected override void OnDestroyed()
    {
        foreach (var thing in Things())
            foreach (var tag in (Tag[])[PropTags.TappablePropShimmer, PropTags.CollideablePropShimmer, PropTags.DraggablePropShimmer]) tag.Remove(thing);
    }

    private IEnumerable<SceneObject> Things() => Get<ProxyCullingGroup>() is not { } group
        ? [Object]
        : group.Members.Where(proxy => proxy is not (null or TrotlingProxy) && !Array.Exists(_exceptions, part => proxy.Object.Name.Contains(part, StringComparison.Ordinal))).Select(static proxy => proxy.Object);
}

/// <summary>Asks for a prop's shimmer when the child plays with it. Whether there is any left, the service knows.</summary>
public sealed class PropShimmerComponent : Component
{
    [Authored] private Prop? _prop = null;
    /// <summary>Metres around it.</summary>
    [Authored] private float _shimmerSpawnRadius = 1;

    private bool _isTappableSetup, _isCollideableSetup, _isDraggableSetup;

    public float ShimmerSpawnRadius { get => _shimmerSpawnRadius; set => _shimmerSpawnRadius = value; }

    private static IPropShimmerService? Service => CoreServices.Get<IPropShimmerService>();

    protected override void OnFieldsRestored() => _prop ??= Get<Prop>();

    protected override void OnWake()
    {
        if (_prop == null) _prop = Get<Prop>();
    }

    public void SetupTappable()
    {
        if (_isTappableSetup) return;
        _isTappableSetup = true;
        if (_prop != null) _prop.TouchBegan += prop => Service?.SpawnShimmerFromTap(prop.Object, _shimmerSpawnRadius);
    }

    public void SetupCollideable()
    {
        if (_isCollideableSetup) return;
        _isCollideableSetup = true;
        if (_prop != null) _prop.CollisionEntered += TrySpawnShimmerFromCollision;
    }

    /// <summary>It jumps out as soon as the prop is taken.</summary>
    public void SetupDraggable()
    {
        if (_isDraggableSetup) return;
        _isDraggableSetup = true;
        if (_prop != null) _prop.TouchBegan += prop => Service?.SpawnShimmerFromDrag(prop.Object, _shimmerSpawnRadius);
    }

    private void TrySpawnShimmerFromCollision(Prop prop, Collision collision)
    {
        if (CharacterUtilities.ActiveCharacter?.SceneObject is { } friend && collision.Other.Transform.IsChildOf(friend.Transform))
            Service?.SpawnShimmerFromCollision(prop.Object, _shimmerSpawnRadius);
    }
}
