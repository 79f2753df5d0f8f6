using Kestry.Core;
using Kestry.Tagging;
using Kestry.Vellox.Characters;

namespace Kestry.Vellox.Props.Shimmer;

/// <summary>Says of what a place keeps that it may hold shimmer, and how the child gets it out.</summary>
public sealed class PropShimmerProxyComponent : Component
{
    [Authored] private bool _isTappable = false, _isCollideable = false, _isDraggable = false;

    protected override void OnWake() => ForEachTag(static (tag, proxy) => tag.Add(proxy));
    protected override void OnDestroyed() => ForEachTag(static (tag, proxy) => tag.Remove(proxy));

    private void ForEachTag(Action<Tag, SceneObject> what)
    {
        if (_isTappable) what(PropTags.TappablePropShimmer, Object);
        if (_isCollideable) what(PropTags.CollideablePropShimmer, Object);
        if (_isDraggable) what(PropTags.DraggablePropShimmer, Object);
    }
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
