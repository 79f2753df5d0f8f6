using Kestry.Tagging;
using Kestry.TouchInput;

namespace Kestry.Vellox.Props;

public sealed class PropTags(string value) : Tag(value)
{
    public static readonly PropTags DraggableProp = new("DraggableProp");
    public static readonly PropTags SoccerNetProp = new("SoccerNetProp");
    /// <summary>Surfaces on which props make a different sound when they are put down.</summary>
    public static readonly PropTags Wooden = new("Wooden");
    /// <summary>Characters that are placed in the room as figures.</summary>
    public static readonly PropTags CharacterProp = new("CharacterProp");
    /// <summary>
    /// Props that may release shimmer when they are tapped, when the player character bumps into them, or when they are
    /// dragged.
    /// </summary>
    public static readonly PropTags TappablePropShimmer = new("TappablePropShimmer");
    public static readonly PropTags CollideablePropShimmer = new("CollideablePropShimmer");
    public static readonly PropTags DraggablePropShimmer = new("DraggablePropShimmer");
}

/// <summary>An object that has collided with a prop, and its velocity relative to the prop.</summary>
public readonly record struct Collision(SceneObject Other, Vector3 RelativeVelocity);

/// <summary>An object that the player can touch, or that other objects collide with.</summary>
/// <remarks>
/// Reactions, such as sounds, particles, animations and rewards, are separate components that subscribe to the events
/// of the prop. Derived classes define how the player can touch the prop, for example whether it can be dragged.
/// </remarks>
public class Prop : Component, ITouchable
{
    [Authored] private Collider[] _colliders = [];

    public event Action<Prop>? TouchBegan;
    public event Action<Prop>? TouchEnded;
    public event Action<Prop>? TouchMoved;
    public event Action<Prop, Collision>? CollisionEntered;
    public event Action<Prop, Collision>? CollisionExited;

    /// <summary>The colliders on the prop's own object, unless content assigns others.</summary>
    protected Collider[] Colliders => _colliders;

    protected override void OnFieldsRestored() => OnReset();

    protected virtual void OnReset()
    {
        if (_colliders.Length > 0) return;
        // A copy of an active prop already has the collider that ReceiveTouchesOnModel adds.
        _colliders = Array.FindAll(Object.GetAll<Collider>(), static collider => collider is not ModelCollider);
    }

    /// <summary>Returns true to claim the touch.</summary>
    public virtual bool OnTouchBegan(TouchEvent touch)
    {
        Guard.Raise(TouchBegan, this);
        return true;
    }

    public virtual void OnTouchEnded(TouchEvent touch) => Guard.Raise(TouchEnded, this);
    public virtual void OnTouchMoved(TouchEvent touch) => Guard.Raise(TouchMoved, this);

    protected override void OnContactBegan(SceneObject other, Vector3 velocity) =>
        Guard.Raise(CollisionEntered, this, new(other, velocity));
    protected override void OnContactEnded(SceneObject other) =>
        Guard.Raise(CollisionExited, this, new(other, Vector3.Zero));

    /// <summary>Lets the prop receive touches on each visible part of its model.</summary>
    /// <remarks>The colliders in content are simpler. They make small and thin things easier to hit.</remarks>
    protected void ReceiveTouchesOnModel()
    {
        bool hasModel = Object.AllInChildren<MeshRenderer>(inactive: true).Length > 0;
        if (hasModel && Object.Get<ModelCollider>() is null) Object.Add<ModelCollider>();
    }

    /// <summary>
    /// Registers the component for touches. The component accepts several touches at the same time, and blocks them for
    /// objects behind it.
    /// </summary>
    public static void Register(BaseTouchComponent touchable, TouchPriority priority)
    {
        ArgumentNullException.ThrowIfNull(touchable);
        touchable.RegisterTouchComponent(priority);
        touchable.TouchHandler.HandleMultipleTouch = touchable.TouchHandler.SwallowsTouches = true;
    }

    public static void Unregister(BaseTouchComponent touchable)
    {
        ArgumentNullException.ThrowIfNull(touchable);
        touchable.UnregisterTouchComponent();
    }
}

/// <summary>A prop that can be tapped, but not dragged.</summary>
/// <remarks>
/// A touch that lasts longer than a tap is passed on to the ground. So is a tap close beside a tall prop, if the ground
/// under the finger is far behind the prop: the prop reacts, and the player character walks to that ground.
/// <para>
/// Children drum on things, and their fingers shift. So after a tap on the model, the next taps at the same position
/// are meant for the prop alone, even if they miss it.
/// </para>
/// </remarks>
public class TouchableProp : Prop
{
    [Authored] private TouchPriority _touchPriority = TouchPriority.Medium;
    private TouchableComponent? _touchableComponent;

    public TouchableComponent TouchableComponent =>
        _touchableComponent ??= new(this, swallowsTouches: true) { TouchHandler = { Keeps = KeptTouches.Taps } };

    public override bool OnTouchBegan(TouchEvent touch)
    {
        var handler = TouchableComponent.TouchHandler;
        // An NPC may stroll past while the player drums on the prop.
        bool isExpected = handler.Expects(touch) && this.FindAnother(touch) is null or TownsfolkTouch;
        if (!isExpected && !IsTouched(touch)) return false;
        Camera.Main?.Get<KeepInSight>()?.KeepOpaque(Transform);
        bool isHit = this.IsHitBy(touch);
        if (isHit) handler.ExpectMoreTaps(touch);
        return base.OnTouchBegan(touch) && (isExpected || isHit || !this.IsOvershotBy(touch));
    }

    protected virtual bool IsTouched(TouchEvent touch) => this.IsTouchedAt(touch);

    protected override void OnEnabled()
    {
        ReceiveTouchesOnModel();
        Register(TouchableComponent, _touchPriority);
    }

    protected override void OnDisabled() => Unregister(TouchableComponent);
}
