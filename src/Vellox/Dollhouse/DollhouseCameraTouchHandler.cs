using Kestry.Core;
using Kestry.TouchInput;
using Kestry.Vellox.Audio;

namespace Kestry.Vellox.Dollhouse;

/// <summary>
/// Moves the view of a room that is wider than the picture from side to side with a finger, and on for a little after a flick. Its collider, which
/// fills the picture, offers it those fingers that nothing else in the room takes. Wool flies up where they come down: no touch is in vain.
/// </summary>
public sealed class DollhouseCameraTouchHandler : Component, ITouchable
{
    private const float DefaultSmoothTime = 0.1f, MomentumSmoothTime = 0.2f;
    private const float MomentumTouchEndMultiplier = 5, MomentumSeconds = 0.1f;
    private const int DeltaXListLimit = 3;
    private const float Fluff = 0.2f;                       // metres from floor and walls
    private const int Tufts = 10;

    [Authored] private Camera? _camera = null;
    /// <summary>The one that it moves.</summary>
    [Authored] private VirtualCamera? _virtualCamera = null;
    /// <summary>From the middle of the room to what may still be seen of its sides, and how far away that is measured.</summary>
    [Authored] private float _halfWidth = 6;
    [Authored] private Transform? _middle = null;
    [Authored] private bool _isLocked = false;
    [Authored] private ParticleSystem? _wool = null;
    [Authored] private AudioClip? _patSFX = null;

    private readonly List<(float Pixels, double Time)> _lastDeltaXs = [];
    private TouchableComponent? _touchableComponent;
    private float _smoothTime = DefaultSmoothTime, _target, _velocity;

    public Camera Camera => _camera!;
    /// <summary>Between them the middle of the picture may lie. They move with the width of the window.</summary>
    public float CameraXLeftLimitPosition => _middle!.Position.X - Reach;
    public float CameraXRightLimitPosition => _middle!.Position.X + Reach;

    private float Reach => Math.Max(0, _halfWidth - _camera!.PixelRect.Width / 2 * MetresPerPixel);
    private float MetresPerPixel => 1 / _camera!.PixelsPerUnitAt(_middle!.Position);

    public float Clamp(float x) => Math.Clamp(x, CameraXLeftLimitPosition, CameraXRightLimitPosition);

    // ---- Life ----

    protected override void OnEnabled()
    {
        _touchableComponent ??= new(this, swallowsTouches: false);
        DollhouseTags.DollhouseCameraTouchHandler.Add(this);
        _touchableComponent.RegisterTouchComponent(TouchPriority.Low);
        _touchableComponent.TouchHandler.HandleMultipleTouch = true;
        SetTargetPosition(null);
    }

    protected override void OnDisabled()
    {
        _touchableComponent!.UnregisterTouchComponent();
        DollhouseTags.DollhouseCameraTouchHandler.Remove(this);
    }

    public void LockTouch() => _isLocked = true;
    public void UnlockTouch() => _isLocked = false;

    /// <summary>The view goes there; without anything it stays as it is.</summary>
    public void SetTargetPosition(Transform? newTarget)
    {
        _lastDeltaXs.Clear();
        _velocity = 0;
        _target = Clamp((newTarget ?? _virtualCamera!.Transform).Position.X);
    }

    // ---- A finger on the room ----

    /// <summary>While something is carried, the view goes with that.</summary>
    public bool OnTouchBegan(TouchEvent touch)
    {
        Pat(touch.Position);
        if (!_virtualCamera!.IsActiveAndEnabled) return false;
        SetTargetPosition(null);
        return true;
    }

    private void Pat(Vector2 point)
    {
        if (_wool == null || !Physics.Raycast(Camera.ScreenRay(point), out var met, triggers: TriggerMode.Ignore)) return;
        _wool.Transform.Position = met.Point + met.Normal * Fluff;
        _wool.Emit(Tufts);
        CoreServices.Get<IAudioService>()?.PlaySFX(_patSFX, isStageSFX: true);
    }

    public void OnTouchMoved(TouchEvent touch)
    {
        if (_isLocked) return;
        var (x, y) = (touch.DeltaPosition.X, touch.DeltaPosition.Y);
        if (Math.Abs(x) < Math.Abs(y)) return;
        if (_lastDeltaXs.Count == DeltaXListLimit) _lastDeltaXs.RemoveAt(0);
        _lastDeltaXs.Add((x, Clock.Time));
        _smoothTime = DefaultSmoothTime;
        _target = Clamp(_target - x * MetresPerPixel);
    }

    /// <summary>A finger that rests before it is lifted leaves no flick.</summary>
    public void OnTouchEnded(TouchEvent touch)
    {
        _smoothTime = MomentumSmoothTime;
        _lastDeltaXs.RemoveAll(static delta => Clock.Time - delta.Time > MomentumSeconds);
        if (_lastDeltaXs.Count > 0) _target = Clamp(_target - _lastDeltaXs.Average(static delta => delta.Pixels) * MomentumTouchEndMultiplier * MetresPerPixel);
        _lastDeltaXs.Clear();
    }

    protected override void Update()
    {
        if (!_virtualCamera!.IsActiveAndEnabled) return;
        _target = Clamp(_target);                            // the window may have become wider
        var place = _virtualCamera.Transform.Position;
        float x = Maths.SmoothDamp(place.X, _target, ref _velocity, _smoothTime, float.PositiveInfinity, Clock.Delta);
        if (Math.Abs(x - place.X) > 1e-5f) _virtualCamera.Transform.Position = place with { X = x };
    }
}
