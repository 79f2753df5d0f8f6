namespace Kestry.TouchInput;

/// <summary>The way of a scene object into the touch manager: its owner creates it, registers it, and unregisters it at the end.</summary>
public abstract class BaseTouchComponent : ITouchHandler
{
    private SceneObject? _owner;

    /// <param name="owner">A component; its object's colliders are what is touched.</param>
    protected BaseTouchComponent(object? owner, bool swallowsTouches, string error)
    {
        if (owner is not Component { Object: { } carrier }) throw new ArgumentException(error, nameof(owner));
        _owner = carrier;
        TouchHandler = new() { SwallowsTouches = swallowsTouches, Delegate = this };
    }

    /// <summary>Its colliders are touched. Another one counts from the next registration on.</summary>
    public virtual SceneObject? Owner { get => _owner == null ? null : _owner; set => _owner = value; }
    public TouchHandler TouchHandler { get; }

    public TouchHandler GetTouchHandler() => TouchHandler;

    /// <summary>For what is there for fingers alone: a sheet of the interface lies somewhere in the world, too, and would be a wall to all that rolls there.</summary>
    public static void LetThingsThrough(SceneObject touched)
    {
        foreach (var collider in touched.GetAll<Collider>()) collider.IsTrigger = true;
    }

    public void RegisterTouchComponent() => RegisterTouchComponent(TouchHandler.DefaultPriority);

    public void RegisterTouchComponent(TouchPriority priority)
    {
        TouchHandler.Priority = priority;
        if (!TouchManager.IsInstanceNull) TouchManager.Instance.AddTouchHandler(TouchHandler);
    }

    public void UnregisterTouchComponent()
    {
        if (!TouchManager.IsInstanceNull) TouchManager.Instance.RemoveTouchHandler(TouchHandler);
    }

    public abstract bool FingerBegin(TouchEvent touch);
    public abstract void FingerCancel(TouchEvent touch);
    public abstract void FingerEnd(TouchEvent touch);
    public abstract void FingerMove(TouchEvent touch);
}
