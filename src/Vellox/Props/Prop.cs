using Kestry.Tagging;
using Kestry.TouchInput;

namespace Kestry.Vellox.Props;

public sealed class PropTags(string value) : Tag(value)
{
    public static readonly PropTags DraggableProp = new("DraggableProp");
    public static readonly PropTags SoccerNetProp = new("SoccerNetProp");
    /// <summary>Things sound differently when they are put on it.</summary>
    public static readonly PropTags Wooden = new("Wooden");
    /// <summary>A friend as a figure in the room.</summary>
    public static readonly PropTags CharacterProp = new("CharacterProp");
    /// <summary>Shimmer may jump out of it at a tap, at a bump, or while it is dragged.</summary>
    public static readonly PropTags TappablePropShimmer = new("TappablePropShimmer"), CollideablePropShimmer = new("CollideablePropShimmer"), DraggablePropShimmer = new("DraggablePropShimmer");
}

/// <summary>What bumped into a prop, and how fast, as seen from the prop.</summary>
public readonly record struct Collision(SceneObject Other, Vector3 RelativeVelocity);

/// <summary>
/// Something that the child can touch, or that things bump into. Whoever lets it sound, sparkle, move or pay listens to it; how it is touched is the
/// business of derived ones.
/// </summary>
public class Prop : Component, ITouchable
{
    [Authored] private Collider[] _colliders = [];

    public event Action<Prop>? TouchBegan;
    public event Action<Prop>? TouchEnded;
    public event Action<Prop>? TouchMoved;
    public event Action<Prop, Collision>? CollisionEntered;
    public event Action<Prop, Collision>? CollisionExited;

    /// <summary>Those on its own object, unless content names others.</summary>
    protected Collider[] Colliders => _colliders;

    protected override void OnFieldsRestored() => OnReset();

    protected virtual void OnReset()
    {
        if (_colliders.Length == 0) _colliders = Object.GetAll<Collider>();
    }

    /// <summary>True takes the finger.</summary>
    public virtual bool OnTouchBegan(TouchEvent touch)
    {
        Guard.Raise(TouchBegan, this);
        return true;
    }

    public virtual void OnTouchEnded(TouchEvent touch) => Guard.Raise(TouchEnded, this);
    public virtual void OnTouchMoved(TouchEvent touch) => Guard.Raise(TouchMoved, this);

    protected override void OnContactBegan(SceneObject other, Vector3 velocity) => Guard.Raise(CollisionEntered, this, new(other, velocity));
    protected override void OnContactEnded(SceneObject other) => Guard.Raise(CollisionExited, this, new(other, Vector3.Zero));

    /// <summary>Offers the component its fingers, and no other thing behind it.</summary>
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

/// <summary>Is tapped.</summary>
public class TouchableProp : Prop
{
    [Authored] private TouchPriority _touchPriority = TouchPriority.Medium;
    private TouchableComponent? _touchableComponent;

    public TouchableComponent TouchableComponent => _touchableComponent ??= new(this, swallowsTouches: true) { TouchHandler = { TapTimeout = TouchHandler.DefaultTapTimeout } };

    public override bool OnTouchBegan(TouchEvent touch) => !this.IsOccludedAt(touch) && base.OnTouchBegan(touch);

    protected override void OnEnabled() => Register(TouchableComponent, _touchPriority);
    protected override void OnDisabled() => Unregister(TouchableComponent);
}
