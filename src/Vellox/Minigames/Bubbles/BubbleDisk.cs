using Kestry.TouchInput;

namespace Kestry.Vellox.Minigames.Bubbles;

/// <summary>
/// A bubble: grows, sways away from its machine, and bursts when a finger comes down near it or sweeps over it, wherever that began, or by itself after
/// a while. What lies behind does not feel the finger.
/// </summary>
public sealed class BubbleDisk : Component, ITouchable
{
    private const string BubbleLayer = "Default";
    private const float SecondsOfDrops = 1;
    private const float Radius = 0.5f;                      // metres of its picture, at its usual size
    private const float Reach = 0.06f;                      // of the screen's height: small fingers are quick, and miss

    /// <summary>Fly on when it has burst.</summary>
    [Authored] private ParticleSystem? _drops = null;

    private BubbleMakerControls? _controls;
    private TouchableComponent? _touchable;
    private Vector3 _originPosition, _linearPosition, _normalizedDirection;
    private float _lifeTime, _expiry, _targetScale = 1, _sineCurrent, _sineOffset;
    private bool _hasBurst;

    /// <summary>By itself.</summary>
    public event Action? Expired;
    public event Action? Tapped;

    public TouchableComponent Touchable => _touchable ??= new(this, swallowsTouches: true) { TouchHandler = { HandleMultipleTouch = true } };

    protected override void OnWake()
    {
        if (Object.Layer != Layers.Find(BubbleLayer)) Log.Warning("BubbleDisk's gameobject.layer does not match BubbleLayer constant.");
    }

    protected override void OnEnabled()
    {
        Touchable.RegisterTouchComponent(TouchPriority.High);
        TouchManager.Instance.OnTouchBegan += FeelFinger;
        TouchManager.Instance.OnTouchMoved += FeelFinger;
    }

    protected override void OnDisabled()
    {
        Touchable.UnregisterTouchComponent();
        if (TouchManager.IsInstanceNull) return;
        TouchManager.Instance.OnTouchBegan -= FeelFinger;
        TouchManager.Instance.OnTouchMoved -= FeelFinger;
    }

    // ---- It flies ----

    public void DefineLaunchParameters(BubbleMakerControls controls, Vector3 normalizedDirection, float targetScale)
    {
        (_controls, _normalizedDirection, _targetScale, _expiry) = (controls, normalizedDirection, targetScale, controls.BubbleExpiry);
        _originPosition = _linearPosition = Transform.Position;
        _sineOffset = Dice.Value * MathF.Tau;
        FaceCamera();
    }

    protected override void Update()
    {
        if (_controls is not { } controls) return;
        float delta = Clock.Delta;
        _sineCurrent = (_sineCurrent + delta * MathF.Tau / controls.SinePeriod) % MathF.Tau;
        float way = Vector3.Distance(_originPosition, _linearPosition) / controls.BubbleBounds;
        if (way < 1) _linearPosition += _normalizedDirection * controls.BubbleSpeed * (controls.ApproachBubbleBounds ? 1 - way : 1) * delta;
        float swing = Maths.Lerp(controls.SineAmplitudeInitial, controls.SineAmplitudeTarget, _lifeTime / controls.SineAmplitudeTime);
        Transform.Position = _linearPosition + new Vector3(_normalizedDirection.Y, -_normalizedDirection.X, 0) * MathF.Sin(_sineCurrent + _sineOffset) * swing;
        Transform.LocalScale = new(Maths.Lerp(controls.BubbleInitialScale, _targetScale, _lifeTime / controls.BubbleScaleTime));
        FaceCamera();
        if ((_lifeTime += delta) >= _expiry) PopBubble(false);
    }

    private void FaceCamera()
    {
        if (Camera.Main is { } camera) Transform.LookAt(camera.Transform.Position);
    }

    // ---- It bursts ----

    /// <summary>With the next update.</summary>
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
            Objects.Destroy(_drops.Object, SecondsOfDrops);
        }
        Objects.Destroy(Object);
    }

    public bool OnTouchBegan(TouchEvent touch) => true;
    public void OnTouchMoved(TouchEvent touch) { }
    public void OnTouchEnded(TouchEvent touch) { }

    /// <summary>A quick one jumps from frame to frame: its whole way counts.</summary>
    private void FeelFinger(TouchEvent touch)
    {
        if (Camera.Main is not { } camera || camera.WorldToScreen(Transform.Position) is not { Z: > 0 } middle) return;
        var edge = camera.WorldToScreen(Transform.Position + camera.Transform.Up * (Radius * Transform.LocalScale.Y));
        var way = touch.Phase == TouchPhase.Moved ? touch.DeltaPosition : Vector2.Zero;
        var toFinger = touch.Position - middle.XY();
        float back = Math.Clamp(Vector2.Dot(toFinger, way) / Math.Max(way.LengthSquared(), 1), 0, 1);
        if ((toFinger - way * back).Length() <= edge.Y - middle.Y + Reach * Display.Main.RenderingSize.Y) PopBubble(true);
    }
}
