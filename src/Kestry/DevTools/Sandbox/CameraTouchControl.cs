using Kestry.TouchInput;

namespace Kestry.Sandbox.DemoTemplates;

/// <summary>While a touch is near one border of the screen, moves the camera towards the opposite border.</summary>
public sealed class CameraTouchControl : Component, ITouchable
{
    /// <summary>The camera to move. If null, this is the camera that shows the touched object.</summary>
    [Authored] private Camera? _camera = null;
    /// <summary>
    /// A touch moves the camera if its distance from an edge of the screen is below this fraction of the screen's width
    /// or height.
    /// </summary>
    [Authored] private float _moveThreshold = 0.25f;
    /// <summary>In metres per second.</summary>
    [Authored] private float _speed = 0;

    private TouchableComponent? _touchableComponent;
    private Vector2 _offsetFromCentre;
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
        var direction = _offsetFromCentre.Length() > 1e-5f ? Vector2.Normalize(_offsetFromCentre) : Vector2.Zero;
        camera.Transform.Position -= new Vector3(direction.X, 0, direction.Y) * _speed * Clock.Delta;
    }

    public bool OnTouchBegan(TouchEvent touch)
    {
        UpdateMovement(touch);
        return true;
    }

    public void OnTouchMoved(TouchEvent touch) => UpdateMovement(touch);
    public void OnTouchEnded(TouchEvent touch) => (_isMoving, _offsetFromCentre) = (false, Vector2.Zero);

    private void UpdateMovement(TouchEvent touch)
    {
        _isMoving = IsTouchInMoveRange(touch);
        if (_isMoving) _offsetFromCentre = touch.Position - Display.Main.RenderingSize / 2;
    }

    public bool IsTouchInMoveRange(TouchEvent touch)
    {
        var relative = touch.Position / Display.Main.RenderingSize;
        bool isAtSide = relative.X < _moveThreshold || relative.X > 1 - _moveThreshold;
        bool isAtTopOrBottom = relative.Y < _moveThreshold || relative.Y > 1 - _moveThreshold;
        return isAtSide || isAtTopOrBottom;
    }
}
