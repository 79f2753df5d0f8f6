namespace Kestry.Sandbox.DemoTemplates;

/// <summary>Base class of animations that move an object, and can reset it to its initial transform.</summary>
public abstract class TransformAnimation : Component
{
    private (Vector3 Position, Quaternion Rotation, Vector3 Scale)? _initialTransform;
    private Tween? _sequence;

    // The first call of Reset saves the initial transform. OnWake would be too early, because the code that creates
    // this object only places it afterwards.
    protected override void OnStart() => Reset();
    protected override void OnDestroyed() => _sequence?.Kill();

    public virtual void Reset()
    {
        _initialTransform ??= (Transform.LocalPosition, Transform.LocalRotation, Transform.LocalScale);
        var initial = _initialTransform.Value;
        Transform.LocalPosition = initial.Position;
        Transform.LocalRotation = initial.Rotation;
        Transform.LocalScale = initial.Scale;
    }

    public virtual void StartAnimation()
    {
        StopAnimation();
        if (CreateTweens() is not { Count: > 0 } tweens) return;
        var sequence = new Sequence();
        foreach (var tween in tweens) sequence.Join(tween);
        _sequence = sequence;
        ConfigureSequence(sequence);
    }

    public virtual void StopAnimation()
    {
        _sequence?.Kill();
        _sequence = null;
        Reset();
    }

    /// <summary>Returns one tween for each animated channel: position, rotation or scale.</summary>
    protected abstract List<Tween> CreateTweens();
    protected abstract void ConfigureSequence(Sequence sequence);
}

/// <summary>
/// <see cref="LocalAxisAdd"/> turns the object by the given angles, <see cref="Fast"/> turns it to these angles by the
/// shortest way.
/// </summary>
public enum RotationMode { LocalAxisAdd, Fast }

/// <summary>Rotates and shrinks an object until it has disappeared, then raises an event.</summary>
public sealed class Despawn : TransformAnimation
{
    [Authored] private float _duration = 0, _delay = 0;
    [Authored] private Ease _ease = Ease.Linear;
    [Authored] private bool _animateRotation = false, _animateScale = false;
    [Authored] private Vector3 _rotationTarget = Vector3.Zero, _scaleTarget = Vector3.Zero;
    [Authored] private RotationMode _rotationMode = RotationMode.LocalAxisAdd;

    /// <summary>
    /// Raised when the object has disappeared. Handlers that code has added are called only once. Handlers from scene
    /// files are called each time.
    /// </summary>
    [Authored] public Listeners Completed { get; private set; } = new();

    protected override List<Tween> CreateTweens()
    {
        var tweens = new List<Tween>();
        if (_animateRotation) tweens.Add(CreateTurn().Ease(_ease));
        if (_animateScale) tweens.Add(Transform.ScaleTo(_scaleTarget, _duration).Ease(_ease));
        return tweens;
    }

    private Tween CreateTurn() => _rotationMode == RotationMode.LocalAxisAdd
        ? Transform.TurnBy(_rotationTarget, _duration)
        : Transform.TurnLocalTo(_rotationTarget, _duration);

    protected override void ConfigureSequence(Sequence sequence) =>
        sequence.PrependInterval(_delay).OnComplete(Completed.InvokeOnce);
}

/// <summary>Pushes an object once, so that it swings until it is at rest.</summary>
/// <remarks>Vibrato and elasticity are explained at <see cref="TransformTweens.PunchPosition"/>.</remarks>
public sealed class Punch : TransformAnimation
{
    [Authored] private float _duration = 0, _delay = 0, _elasticity = 1;
    [Authored] private int _vibrato = 10;
    [Authored] private Ease _ease = Ease.Linear;
    [Authored] private bool _animatePosition = false, _animateRotation = false, _animateScale = false;
    [Authored] private Vector3 _positionPunch = Vector3.Zero, _rotationPunch = Vector3.Zero, _scalePunch = Vector3.Zero;

    protected override List<Tween> CreateTweens()
    {
        var tweens = new List<Tween>();
        if (_animatePosition) tweens.Add(Transform.PunchPosition(_positionPunch, _duration, _vibrato, _elasticity));
        if (_animateRotation) tweens.Add(Transform.PunchRotation(_rotationPunch, _duration, _vibrato, _elasticity));
        if (_animateScale) tweens.Add(Transform.PunchScale(_scalePunch, _duration, _vibrato, _elasticity));
        return tweens;
    }

    protected override void ConfigureSequence(Sequence sequence) => sequence.PrependInterval(_delay).Ease(_ease);
}

/// <summary>Shakes an object until the animation is stopped, or its loops have ended.</summary>
/// <remarks>
/// Vibrato is explained at <see cref="TransformTweens.PunchPosition"/>, randomness at
/// <see cref="TransformTweens.ShakePosition"/>.
/// </remarks>
public sealed class Shake : TransformAnimation
{
    [Authored] private float _duration = 0, _randomness = 90;
    [Authored] private int _vibrato = 10, _loops = -1;
    [Authored] private LoopKind _loopType = LoopKind.Yoyo;
    [Authored] private Ease _ease = Ease.Linear;
    [Authored] private bool _animatePosition = false, _animateRotation = false, _animateScale = false;
    [Authored] private Vector3 _positionStrength = Vector3.Zero, _rotationStrength = Vector3.Zero, _scaleStrength = Vector3.Zero;

    protected override List<Tween> CreateTweens()
    {
        var tweens = new List<Tween>();
        if (_animatePosition) tweens.Add(Transform.ShakePosition(_duration, _positionStrength, _vibrato, _randomness));
        if (_animateRotation) tweens.Add(Transform.ShakeRotation(_duration, _rotationStrength, _vibrato, _randomness));
        if (_animateScale) tweens.Add(Transform.ShakeScale(_duration, _scaleStrength, _vibrato, _randomness));
        return tweens;
    }

    protected override void ConfigureSequence(Sequence sequence) => sequence.Ease(_ease).Loops(_loops, _loopType);
}
