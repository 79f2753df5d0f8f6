namespace Kestry.TouchInput;

/// <summary>
/// Passes touches from the <see cref="TouchManager"/> to a component. The component creates and registers this object,
/// and must unregister it when destroyed.
/// </summary>
public abstract class BaseTouchComponent : ITouchHandler
{
    private SceneObject? _owner;

    /// <param name="owner">The component that handles touches on the colliders of its object.</param>
    protected BaseTouchComponent(object? owner, bool swallowsTouches, string error)
    {
        if (owner is not Component { Object: { } sceneObject }) throw new ArgumentException(error, nameof(owner));
        _owner = sceneObject;
        TouchHandler = new() { SwallowsTouches = swallowsTouches, Delegate = this };
    }

    /// <summary>The object whose colliders receive touches.</summary>
    /// <remarks>A change takes effect the next time that this component is registered for touches.</remarks>
    public virtual SceneObject? Owner { get => _owner.OrNull(); set => _owner = value; }
    public TouchHandler TouchHandler { get; }

    public TouchHandler GetTouchHandler() => TouchHandler;

    /// <summary>
    /// Turns an object's colliders into triggers, so that they only receive touches. Without this, UI elements would
    /// block objects that roll through the scene.
    /// </summary>
    public static void MakeCollidersTriggers(SceneObject target)
    {
        foreach (var collider in target.GetAll<Collider>()) collider.IsTrigger = true;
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
