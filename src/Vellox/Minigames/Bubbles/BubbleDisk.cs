using Kestry.TouchInput;

namespace Kestry.Vellox.Minigames.Bubbles;

/// <summary>A bubble: grows, sways away from its machine, and bursts under a finger, or by itself after a while.</summary>
public sealed class BubbleDisk : Component, ITouchable
{
    private const string BubbleLayer = "Default";
    private const float SecondsOfDrops = 1;

    private static readonly Hit[] _hits = new Hit[10];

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

    protected override void OnEnabled() => Touchable.RegisterTouchComponent(TouchPriority.High);
    protected override void OnDisabled() => Touchable.UnregisterTouchComponent();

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
        if (wasTapped) Tapped?.Invoke();
        else Expired?.Invoke();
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

    /// <summary>All that lie behind each other under the finger, and this one, though it may have drifted away from it.</summary>
    public void OnTouchEnded(TouchEvent touch)
    {
        if (Camera.Main is not { } camera) return;
        int count = Physics.RaycastAll(camera.ScreenRay(touch.Position), _hits, mask: Layers.Mask(BubbleLayer));
        for (int i = 0; i < count; i++) _hits[i].Collider.Get<BubbleDisk>()?.PopBubble(true);
        PopBubble(true);
    }
}
