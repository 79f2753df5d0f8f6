using Kestry.TouchInput;

namespace Kestry.Vellox.Minigames.Bubbles;

/// <summary>
/// A bubble that grows and sways away from its machine. It bursts when it is touched, or after a while.
/// </summary>
/// <remarks>
/// The bubble also bursts if the player taps a little beside it, or drags a finger across it. Objects behind the bubble
/// don't receive the touch.
/// </remarks>
public sealed class BubbleDisk : Component, ITouchable
{
    private const string BubbleLayer = "Default";
    /// <summary>Seconds until the particles of a burst bubble are destroyed.</summary>
    private const float DropsDuration = 1;
    private const float Radius = 0.5f;                      // radius of an unscaled bubble, in metres
    // Extra radius for touches, as a ratio of the screen height: small children often miss.
    private const float TouchMargin = 0.06f;

    /// <summary>Particles that are played when the bubble bursts. They outlive it.</summary>
    [Authored] private ParticleSystem? _drops = null;

    private BubbleMakerControls? _controls;
    private TouchableComponent? _touchable;
    private Vector3 _originPosition, _linearPosition, _normalizedDirection;
    private float _lifeTime, _expiry, _targetScale = 1, _sineCurrent, _sineOffset;
    private bool _hasBurst;

    /// <summary>Raised when the bubble bursts without being touched.</summary>
    public event Action? Expired;
    public event Action? Tapped;

    public TouchableComponent Touchable =>
        _touchable ??= new(this, swallowsTouches: true) { TouchHandler = { HandleMultipleTouch = true } };

    protected override void OnWake()
    {
        if (Object.Layer != Layers.Find(BubbleLayer))
            Log.Warning("BubbleDisk's gameobject.layer does not match BubbleLayer constant.");
    }

    protected override void OnEnabled()
    {
        Touchable.RegisterTouchComponent(TouchPriority.High);
        TouchManager.Instance.OnTouchBegan += PopIfTouched;
        TouchManager.Instance.OnTouchMoved += PopIfTouched;
    }

    protected override void OnDisabled()
    {
        Touchable.UnregisterTouchComponent();
        if (TouchManager.IsInstanceNull) return;
        TouchManager.Instance.OnTouchBegan -= PopIfTouched;
        TouchManager.Instance.OnTouchMoved -= PopIfTouched;
    }

    // ---- Movement ----

    public void DefineLaunchParameters(BubbleMakerControls controls, Vector3 normalizedDirection, float targetScale)
    {
        _controls = controls;
        _normalizedDirection = normalizedDirection;
        _targetScale = targetScale;
        _expiry = controls.BubbleExpiry;
        _originPosition = _linearPosition = Transform.Position;
        _sineOffset = Dice.Value * MathF.Tau;
        FaceCamera();
    }

    protected override void Update()
    {
        if (_controls is not { } controls) return;
        float delta = Clock.Delta;
        _sineCurrent = (_sineCurrent + delta * MathF.Tau / controls.SinePeriod) % MathF.Tau;
        float progress = Vector3.Distance(_originPosition, _linearPosition) / controls.BubbleBounds;
        if (progress < 1)
        {
            float slowdown = controls.ApproachBubbleBounds ? 1 - progress : 1;
            _linearPosition += _normalizedDirection * controls.BubbleSpeed * slowdown * delta;
        }
        float swayProgress = _lifeTime / controls.SineAmplitudeTime;
        float amplitude = Maths.Lerp(controls.SineAmplitudeInitial, controls.SineAmplitudeTarget, swayProgress);
        var sideways = new Vector3(_normalizedDirection.Y, -_normalizedDirection.X, 0);
        Transform.Position = _linearPosition + sideways * MathF.Sin(_sineCurrent + _sineOffset) * amplitude;
        float growth = _lifeTime / controls.BubbleScaleTime;
        Transform.LocalScale = new(Maths.Lerp(controls.BubbleInitialScale, _targetScale, growth));
        FaceCamera();
        if ((_lifeTime += delta) >= _expiry) PopBubble(false);
    }

    private void FaceCamera()
    {
        if (Camera.Main is { } camera) Transform.LookAt(camera.Transform.Position);
    }

    // ---- Bursting ----

    /// <summary>Makes the bubble burst in its next update.</summary>
    public void TriggerExpiry() => _expiry = 0;

    public void PopBubble(bool wasTapped)
    {
        if (_hasBurst) return;
        _hasBurst = true;
        if (wasTapped) Guard.Raise(Tapped);
        else Guard.Raise(Expired);
        if (_drops != null)
        {
            _drops.Transform.SetParent(Transform.Parent);
            _drops.Play();
            Objects.Destroy(_drops.Object, DropsDuration);
        }
        Objects.Destroy(Object);
    }

    public bool OnTouchBegan(TouchEvent touch) => true;
    public void OnTouchMoved(TouchEvent touch) { }
    public void OnTouchEnded(TouchEvent touch) { }

    /// <summary>
    /// Tests the whole path that the touch has moved since the last frame, so that a quick swipe misses no bubble.
    /// </summary>
    private void PopIfTouched(TouchEvent touch)
    {
        if (Camera.Main is not { } camera || camera.WorldToScreen(Transform.Position) is not { Z: > 0 } center) return;
        var edge = camera.WorldToScreen(Transform.Position + camera.Transform.Up * (Radius * Transform.LocalScale.Y));
        var path = touch.Phase == TouchPhase.Moved ? touch.DeltaPosition : Vector2.Zero;
        var toTouch = touch.Position - center.XY();
        float ratio = Math.Clamp(Vector2.Dot(toTouch, path) / Math.Max(path.LengthSquared(), 1), 0, 1);
        if ((toTouch - path * ratio).Length() <= edge.Y - center.Y + TouchMargin * Display.Main.RenderingSize.Y)
            PopBubble(true);
    }
}
