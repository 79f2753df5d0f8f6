using Kestry.Core;
using Kestry.TouchInput;
using Kestry.Vellox.Audio;

namespace Kestry.Vellox.Dollhouse;

/// <summary>Pans the camera of a room that is wider than the screen, and lets it glide on after a flick.</summary>
/// <remarks>
/// The collider of this object fills the view and receives the touches that nothing else in the room claims.
/// Bits of wool fly up where a touch begins, so that every touch has a visible effect.
/// </remarks>
public sealed class DollhouseCameraTouchHandler : Component, ITouchable
{
    private const float DefaultSmoothTime = 0.1f, MomentumSmoothTime = 0.2f;
    /// <summary>
    /// After a flick, the camera glides on by the average of the last movements, multiplied by this factor.
    /// </summary>
    /// <remarks>
    /// At most <see cref="DeltaXListLimit"/> movements count, and only those of the last <see cref="MomentumSeconds"/>
    /// seconds.
    /// </remarks>
    private const float MomentumTouchEndMultiplier = 5, MomentumSeconds = 0.1f;
    private const int DeltaXListLimit = 3;
    // Metres between the touched floor or wall and the point where bits of wool fly up.
    private const float WoolDistance = 0.2f;
    private const int WoolParticleCount = 10;

    [Authored] private Camera? _camera = null;
    [Authored] private VirtualCamera? _virtualCamera = null;
    /// <summary>
    /// Metres from <see cref="_middle"/> to the left and right limit of the visible area, measured at the depth of that
    /// point.
    /// </summary>
    [Authored] private float _halfWidth = 6;
    [Authored] private Transform? _middle = null;
    [Authored] private bool _isLocked = false;
    [Authored] private ParticleSystem? _wool = null;
    [Authored] private AudioClip? _patSFX = null;

    private readonly List<(float Pixels, double Time)> _lastDeltaXs = [];
    /// <summary>Where and when the touches on the room itself began. The key is the ID of the finger.</summary>
    private readonly Dictionary<int, (Vector2 Position, double Time)> _presses = [];
    private TouchableComponent? _touchableComponent;
    private float _smoothTime = DefaultSmoothTime, _target, _velocity;
    private (int Frame, float DeltaX) _lastMove;

    public Camera Camera => _camera!;
    /// <summary>The minimum X position of the camera.</summary>
    /// <remarks>Like the maximum, it depends on the width of the window.</remarks>
    public float CameraXLeftLimitPosition => _middle!.Position.X - MaxPanOffset;
    public float CameraXRightLimitPosition => _middle!.Position.X + MaxPanOffset;

    private float MaxPanOffset => Math.Max(0, _halfWidth - _camera!.PixelRect.Width / 2 * MetresPerPixel);
    private float MetresPerPixel => 1 / _camera!.PixelsPerUnitAt(_middle!.Position);

    public float Clamp(float x) => Math.Clamp(x, CameraXLeftLimitPosition, CameraXRightLimitPosition);

    // ---- Lifecycle ----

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

    /// <summary>Moves the camera to the target. If the target is null, the camera stops where it is.</summary>
    public void SetTargetPosition(Transform? newTarget) =>
        SetTargetPosition(Clamp((newTarget ?? _virtualCamera!.Transform).Position.X));

    /// <summary>
    /// Moves the camera towards an X position, as far as its limits allow. If the limits become wider later, the camera
    /// moves closer to that position.
    /// </summary>
    internal void SetTargetPosition(float x)
    {
        _lastDeltaXs.Clear();
        _velocity = 0;
        _target = x;
    }

    // ---- Input ----

    /// <summary>
    /// Starts to pan the camera, unless a prop or the brush is being dragged. In that case, another camera is active
    /// and follows the dragged item.
    /// </summary>
    public bool OnTouchBegan(TouchEvent touch)
    {
        EmitWool(touch.Position);
        if (!_virtualCamera!.IsActiveAndEnabled) return false;
        SetTargetPosition(null);
        // An older touch has begun on a toy that has lost it. It may pan the camera, but is no tap on the wall.
        bool isNew = Input.FindTouch(touch.FingerId) is { Phase: TouchPhase.Began } || Input.MousePressed(0);
        if (isNew) _presses[touch.FingerId] = (touch.Position, Clock.Time);
        return true;
    }

    private void EmitWool(Vector2 point)
    {
        if (_wool == null || !Physics.Raycast(Camera.ScreenRay(point), out var hit, triggers: TriggerMode.Ignore))
            return;
        _wool.Transform.Position = hit.Point + hit.Normal * WoolDistance;
        _wool.Emit(WoolParticleCount);
        CoreServices.Get<IAudioService>()?.PlaySFX(_patSFX, isStageSFX: true);
    }

    public void OnTouchMoved(TouchEvent touch)
    {
        if (_isLocked) return;
        var (x, y) = (touch.DeltaPosition.X, touch.DeltaPosition.Y);
        if (Math.Abs(x) < Math.Abs(y)) return;
        // If several fingers pan the camera, it follows the fastest one. Their movements must not add up.
        float moved = _lastMove.Frame == FrameLoop.FrameCount ? _lastMove.DeltaX : 0;
        if (Math.Abs(x) <= Math.Abs(moved)) return;
        _lastMove = (FrameLoop.FrameCount, x);
        if (_lastDeltaXs.Count == DeltaXListLimit) _lastDeltaXs.RemoveAt(0);
        _lastDeltaXs.Add((x - moved, Clock.Time));
        _smoothTime = DefaultSmoothTime;
        _target = Clamp(_target - (x - moved) * MetresPerPixel);
    }

    /// <summary>Lets the camera glide on, unless the finger rested before it was lifted.</summary>
    public void OnTouchEnded(TouchEvent touch)
    {
        bool isTap = _presses.Remove(touch.FingerId, out var press) && touch.Phase == TouchPhase.Ended
            && Clock.Time - press.Time < TapLimits.Duration
            && !TapLimits.HasDrifted(press.Position, touch.Position);
        if (isTap) CoreServices.Get<IDollhouseService>()?.TapRoom(press.Position);
        _smoothTime = MomentumSmoothTime;
        _lastDeltaXs.RemoveAll(static delta => Clock.Time - delta.Time > MomentumSeconds);
        if (_lastDeltaXs.Count > 0)
        {
            float averageDelta = _lastDeltaXs.Average(static delta => delta.Pixels);
            _target = Clamp(_target - averageDelta * MomentumTouchEndMultiplier * MetresPerPixel);
        }
        _lastDeltaXs.Clear();
    }

    protected override void Update()
    {
        if (!_virtualCamera!.IsActiveAndEnabled) return;
        var position = _virtualCamera.Transform.Position;
        float target = Clamp(_target);
        float x = Maths.SmoothDamp(
            position.X, target, ref _velocity, _smoothTime, float.PositiveInfinity, Clock.Delta);
        if (Math.Abs(x - position.X) > 1e-5f) _virtualCamera.Transform.Position = position with { X = x };
    }
}
