namespace Kestry.Sandbox.DemoTemplates;

/// <summary>Moves its object about, and knows where it belongs.</summary>
public abstract class TransformAnimation : Component
{
    private (Vector3 Position, Quaternion Rotation, Vector3 Scale)? _place;
    private Tween? _sequence;

    // Whoever made it has put it there by now.
    protected override void OnStart() => Reset();
    protected override void OnDestroyed() => _sequence?.Kill();

    public virtual void Reset() => (Transform.LocalPosition, Transform.LocalRotation, Transform.LocalScale) = _place ??= (Transform.LocalPosition, Transform.LocalRotation, Transform.LocalScale);

    public virtual void StartAnimation()
    {
        StopAnimation();
        if (CreateTweens() is not { Count: > 0 } tweens) return;
        var sequence = new Sequence();
        foreach (var tween in tweens) sequence.Join(tween);
        _sequence = sequence;
        SetUp(sequence);
    }

    public virtual void StopAnimation()
    {
        _sequence?.Kill();
        _sequence = null;
        Reset();
    }

    /// <summary>One for each channel that is to move.</summary>
    protected abstract List<Tween> CreateTweens();
    protected abstract void SetUp(Sequence sequence);
}

public enum RotationMode { LocalAxisAdd, Fast }

/// <summary>Turns and shrinks away, and tells when it has gone.</summary>
public sealed class Despawn : TransformAnimation
{
    [Authored] private float _duration = 0, _delay = 0;
    [Authored] private Ease _ease = Ease.Linear;
    [Authored] private bool _animateRotation = false, _animateScale = false;
    [Authored] private Vector3 _rotationTarget = Vector3.Zero, _scaleTarget = Vector3.Zero;
    [Authored] private RotationMode _rotationMode = RotationMode.LocalAxisAdd;

    /// <summary>Calls each listener once; those of content hear it each time.</summary>
    [Authored] public Listeners Completed { get; private set; } = new();

    protected override List<Tween> CreateTweens()
    {
        var tweens = new List<Tween>();
        if (_animateRotation) tweens.Add((_rotationMode == RotationMode.LocalAxisAdd ? Transform.TurnBy(_rotationTarget, _duration) : Transform.TurnLocalTo(_rotationTarget, _duration)).Ease(_ease));
        if (_animateScale) tweens.Add(Transform.ScaleTo(_scaleTarget, _duration).Ease(_ease));
        return tweens;
    }

    protected override void SetUp(Sequence sequence) => sequence.PrependInterval(_delay).OnComplete(Completed.InvokeOnce);
}

/// <summary>Pushed once, it swings to rest.</summary>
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

    protected override void SetUp(Sequence sequence) => sequence.PrependInterval(_delay).Ease(_ease);
}

/// <summary>Trembles until it is stopped, unless its loops have an end.</summary>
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

    protected override void SetUp(Sequence sequence) => sequence.Ease(_ease).Loops(_loops, _loopType);
}
