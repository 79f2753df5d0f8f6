using Kestry.Core;
using Kestry.Proxies;
using Kestry.Proxies.Probes;
using Kestry.Tagging;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Trotlings.Proxies;

namespace Kestry.Vellox.Props.Shimmer;

/// <summary>Marks props that may contain shimmers, and defines how the player can get them out.</summary>
/// <remarks>
/// If the object has a <see cref="ProxyCullingGroup"/>, the props of the group may contain shimmers, except for the
/// <see cref="_exceptions"/>.
/// Otherwise, only the object itself may contain shimmers.
/// </remarks>
public sealed class PropShimmerProxyComponent : Component
{
    [Authored] private bool _isTappable = false, _isCollideable = false, _isDraggable = false;
    /// <summary>
    /// If this object has a proxy group, members whose name contains one of these strings have no shimmer.
    /// </summary>
    [Authored] private string[] _exceptions = [];

    protected override void OnWake()
    {
        foreach (var target in FindTargets())
        {
            if (_isTappable) PropTags.TappablePropShimmer.Add(target);
            if (_isCollideable) PropTags.CollideablePropShimmer.Add(target);
            if (_isDraggable) PropTags.DraggablePropShimmer.Add(target);
        }
    }

    protected override void OnDestroyed()
    {
        foreach (var target in FindTargets())
        {
            PropTags.TappablePropShimmer.Remove(target);
            PropTags.CollideablePropShimmer.Remove(target);
            PropTags.DraggablePropShimmer.Remove(target);
        }
    }

    private IEnumerable<SceneObject> FindTargets()
    {
        if (Get<ProxyCullingGroup>() is not { } group) return [Object];
        return group.Members.Where(HasShimmer).Select(static proxy => proxy.Object);
    }

    private bool HasShimmer(ObjectProxy? proxy)
    {
        if (proxy is null or TrotlingProxy) return false;
        return !Array.Exists(_exceptions, name => proxy.Object.Name.Contains(name, StringComparison.Ordinal));
    }
}

/// <summary>
/// Makes a prop release shimmers, which the player can collect, when the player interacts with it. The
/// <see cref="IPropShimmerService"/> checks whether there are any left.
/// </summary>
public sealed class PropShimmerComponent : Component
{
    [Authored] private Prop? _prop = null;
    /// <summary>Metres around the prop.</summary>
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

    /// <summary>Makes shimmers come out of the prop as soon as the player picks it up to drag it.</summary>
    public void SetupDraggable()
    {
        if (_isDraggableSetup) return;
        _isDraggableSetup = true;
        if (_prop != null) _prop.TouchBegan += prop => Service?.SpawnShimmerFromDrag(prop.Object, _shimmerSpawnRadius);
    }

    private void TrySpawnShimmerFromCollision(Prop prop, Collision collision)
    {
        if (CharacterUtilities.ActiveCharacter?.SceneObject is not { } character) return;
        if (!collision.Other.Transform.IsChildOf(character.Transform)) return;
        Service?.SpawnShimmerFromCollision(prop.Object, _shimmerSpawnRadius);
    }
}
