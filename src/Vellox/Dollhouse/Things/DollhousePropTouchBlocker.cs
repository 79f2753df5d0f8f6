using Kestry.TouchInput;

namespace Kestry.Vellox.Props;

/// <summary>While this object is being touched, the props behind it can't be picked up.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class DollhousePropTouchBlocker : Component, ITouchable
{
    [Authored] private TouchPriority _priority = TouchPriority.Interface6;

    private readonly List<TouchHandler> _handlers = [];
    private TouchableComponent? _touchableComponent;

    protected override void OnEnabled()
    {
        _touchableComponent ??= new(this, swallowsTouches: false);
        _touchableComponent.RegisterTouchComponent(_priority);
    }

    /// <summary>
    /// Makes the props behind this object touchable again, in case this object is disabled during a touch.
    /// </summary>
    protected override void OnDisabled()
    {
        _touchableComponent!.UnregisterTouchComponent();
        EnableHandlers();
    }

    public bool OnTouchBegan(TouchEvent touch)
    {
        if (Camera.Main is not { } camera || !TouchManager.Instance.TryGetHits(touch.FingerId, out var hits))
            return true;
        float distance = Vector3.Distance(camera.Transform.Position, Transform.Position);
        foreach (var hit in hits)
        {
            bool isBehind = hit.Distance > distance;
            if (!isBehind) continue;
            var handler = hit.ColliderTransform.Object.Get<DraggableProp>()?.GetTouchHandler();
            if (handler is not { IsEnabled: true }) continue;
            handler.IsEnabled = false;
            _handlers.Add(handler);
        }
        return true;
    }

    public void OnTouchMoved(TouchEvent touch) { }
    public void OnTouchEnded(TouchEvent touch) => EnableHandlers();

    private void EnableHandlers()
    {
        foreach (var handler in _handlers) handler.IsEnabled = true;
        _handlers.Clear();
    }
}
