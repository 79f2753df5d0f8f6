using Kestry.TouchInput;

namespace Kestry.Sandbox.DemoTemplates;

/// <summary>While a finger rests near the border of the screen, the camera moves to the opposite side.</summary>
public sealed class CameraTouchControl : Component, ITouchable
{
    /// <summary>The one in whose picture the finger has met this, unless content gives another one.</summary>
    [Authored] private Camera? _camera = null;
    /// <summary>The border's width, as a part of the screen.</summary>
    [Authored] private float _moveThreshold = 0.25f;
    /// <summary>Metres a second.</summary>
    [Authored] private float _speed = 0;

    private TouchableComponent? _touchableComponent;
    private Vector2 _centredPosition;
    private bool _isMoving;

    protected override void OnStart()
    {
        _touchableComponent = new(this, swallowsTouches: false) { TouchHandler = { AssignedCamera = _camera } };
        _touchableComponent.RegisterTouchComponent(TouchPriority.Interface6);
        _touchableComponent.TouchHandler.HandleMultipleTouch = true;
    }

    protected override void OnDestroyed() => _touchableComponent?.UnregisterTouchComponent();

    protected override void Update()
    {
        if (!_isMoving || _touchableComponent?.TouchHandler.EventCamera is not { } camera) return;
        var way = _centredPosition.Length() > 1e-5f ? Vector2.Normalize(_centredPosition) : Vector2.Zero;
        camera.Transform.Position -= new Vector3(way.X, 0, way.Y) * _speed * Clock.Delta;
    }

    public bool OnTouchBegan(TouchEvent touch)
    {
        Follow(touch);
        return true;
    }

    public void OnTouchMoved(TouchEvent touch) => Follow(touch);
    public void OnTouchEnded(TouchEvent touch) => (_isMoving, _centredPosition) = (false, Vector2.Zero);

    private void Follow(TouchEvent touch)
    {
        _isMoving = IsTouchInMoveRange(touch);
        if (_isMoving) _centredPosition = touch.Position - Display.Main.RenderingSize / 2;
    }

    public bool IsTouchInMoveRange(TouchEvent touch)
    {
        var part = touch.Position / Display.Main.RenderingSize;
        return part.X < _moveThreshold || part.X > 1 - _moveThreshold || part.Y < _moveThreshold || part.Y > 1 - _moveThreshold;
    }
}
