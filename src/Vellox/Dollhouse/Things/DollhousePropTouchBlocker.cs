using Kestry.TouchInput;

namespace Kestry.Vellox.Props;

/// <summary>While a finger is on it, things behind it cannot be taken by the same finger.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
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

    /// <summary>It may go while it is touched.</summary>
    protected override void OnDisabled()
    {
        _touchableComponent!.UnregisterTouchComponent();
        GiveBack();
    }

    public bool OnTouchBegan(TouchEvent touch)
    {
        if (Camera.Main is not { } camera || !TouchManager.Instance.TryGetHits(touch.FingerId, out var hits)) return true;
        float distance = Vector3.Distance(camera.Transform.Position, Transform.Position);
        foreach (var hit in hits)
            if (hit.Distance > distance && hit.ColliderTransform.Object.Get<DraggableProp>()?.GetTouchHandler() is { IsEnabled: true } handler)
            {
                handler.IsEnabled = false;
                _handlers.Add(handler);
            }
        return true;
    }

    public void OnTouchMoved(TouchEvent touch) { }
    public void OnTouchEnded(TouchEvent touch) => GiveBack();

    private void GiveBack()
    {
        foreach (var handler in _handlers) handler.IsEnabled = true;
        _handlers.Clear();
    }
}
