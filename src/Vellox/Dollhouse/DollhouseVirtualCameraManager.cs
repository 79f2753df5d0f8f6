using Kestry.TouchInput;

namespace Kestry.Vellox.Dollhouse;

/// <summary>
/// Moves the camera of a room that is wider than the picture from side to side: with a finger, on for a little after a flick, or along with what the
/// child carries. Its collider, which fills the picture, offers it those fingers that nothing else in the room takes.
/// </summary>
public sealed class DollhouseVirtualCameraManager : Component, ITouchable
{
    public enum CameraMode { Locked, FollowObject, FingerDrag }

    private const float DefaultSmoothTime = 0.1f, MomentumSmoothTime = 0.2f;
    private const float MomentumTouchEndMultiplier = 5, MomentumSeconds = 0.1f;
    private const int DeltaXListLimit = 3;
    /// <summary>The outer part of the picture in which something held moves the view, and how fast: otherwise the room would run away under the finger.</summary>
    private const float Rim = 0.25f, FastestFollowing = 4;
    /// <summary>What is taken at the rim, as out of a tray, shall mostly go to the middle: it moves the view once it has been there, or stays so long.</summary>
    private const float SecondsAtRim = 1;

    [Authored] private VirtualCamera? _virtualCamera = null;
    [Authored] private Camera? _camera = null;
    /// <summary>From the middle of the room to what may still be seen of its sides, and how far away that is measured.</summary>
    [Authored] private float _halfWidth = 6;
    [Authored] private Transform? _middle = null;

    private readonly List<(float Pixels, double Time)> _lastDeltaXs = [];
    private TouchableComponent? _touchableComponent;
    private CameraMode _activeCameraMode = CameraMode.FingerDrag;
    private Transform? _followed;
    private float _smoothTime = DefaultSmoothTime, _target, _velocity, _secondsAtRim;

    protected override void OnEnabled()
    {
        _touchableComponent ??= new(this, swallowsTouches: false);
        _touchableComponent.RegisterTouchComponent(TouchPriority.Low);
        _touchableComponent.TouchHandler.HandleMultipleTouch = true;
        _target = View.Position.X;
    }

    protected override void OnDisabled() => _touchableComponent!.UnregisterTouchComponent();

    private Transform View => _virtualCamera!.Transform;
    private float MetresPerPixel => 1 / _camera!.PixelsPerUnitAt(_middle!.Position);
    private float Limit => Math.Max(0, _halfWidth - _camera!.PixelRect.Width / 2 * MetresPerPixel);

    /// <summary>What the child carries.</summary>
    public void SetObjectCameraFollowTarget(Transform? target)
    {
        if (!ReferenceEquals(_followed, target)) _secondsAtRim = 0;
        _followed = target;
    }

    public void SetVirtualCameraMode(CameraMode mode)
    {
        if (mode == _activeCameraMode) return;
        _activeCameraMode = mode;
        _lastDeltaXs.Clear();
        GoTo(View.Position.X);
    }

    public void GoTo(float x) => _target = Math.Clamp(x, -Limit, Limit);

    // ---- A finger on the room ----

    public bool OnTouchBegan(TouchEvent touch)
    {
        if (_activeCameraMode != CameraMode.FingerDrag) return false;
        GoTo(View.Position.X);
        return true;
    }

    public void OnTouchMoved(TouchEvent touch)
    {
        var (x, y) = (touch.DeltaPosition.X, touch.DeltaPosition.Y);
        if (_activeCameraMode != CameraMode.FingerDrag || Math.Abs(x) < Math.Abs(y)) return;
        if (_lastDeltaXs.Count == DeltaXListLimit) _lastDeltaXs.RemoveAt(0);
        _lastDeltaXs.Add((x, Clock.Time));
        _smoothTime = DefaultSmoothTime;
        GoTo(_target - x * MetresPerPixel);
    }

    /// <summary>A finger that rests before it is lifted leaves no flick.</summary>
    public void OnTouchEnded(TouchEvent touch)
    {
        if (_activeCameraMode != CameraMode.FingerDrag) return;
        _smoothTime = MomentumSmoothTime;
        _lastDeltaXs.RemoveAll(static delta => Clock.Time - delta.Time > MomentumSeconds);
        if (_lastDeltaXs.Count > 0) GoTo(_target - _lastDeltaXs.Average(static delta => delta.Pixels) * MomentumTouchEndMultiplier * MetresPerPixel);
        _lastDeltaXs.Clear();
    }

    // ---- Each frame ----

    protected override void Update()
    {
        if (_activeCameraMode == CameraMode.FollowObject && _followed is { } followed && followed != null) Follow(followed);
        GoTo(_target);                                       // the window may have become wider
        var place = View.Position;
        float x = Maths.SmoothDamp(place.X, _target, ref _velocity, _smoothTime, float.PositiveInfinity, Clock.Delta);
        if (Math.Abs(x - place.X) > 1e-5f) View.Position = place with { X = x };
    }

    private void Follow(Transform followed)
    {
        float at = Math.Clamp(_camera!.WorldToViewport(followed.Position).X, 0, 1);
        float share = at < Rim ? at / Rim - 1 : at > 1 - Rim ? (at - 1) / Rim + 1 : 0;
        _secondsAtRim = share == 0 ? SecondsAtRim : _secondsAtRim + Clock.Delta;
        if (share != 0 && _secondsAtRim >= SecondsAtRim) GoTo(View.Position.X + share * FastestFollowing * (DefaultSmoothTime + Clock.Delta));
        _smoothTime = DefaultSmoothTime;
    }
}
