namespace Engine;

/// <summary>Interpolates from the value that <paramref name="read"/> returns at the start to an end value.</summary>
internal sealed class ValueTween(object? target, float seconds, Func<Vector4> read, Action<Vector4> write, Vector4 to)
    : Tween(target, seconds)
{
    private readonly float _speed = seconds;                // units per second, if the tween is speed-based
    private Vector4 _from, _change;

    /// <summary>Interpolates a single number.</summary>
    public ValueTween(object? target, float seconds, Func<float> read, Action<float> write, float to)
        : this(target, seconds, () => new(read(), 0, 0, 0), v => write(v.X), new(to, 0, 0, 0)) { }

    private protected override void ReadStart()
    {
        _from = read();
        _change = IsRelative ? to : to - _from;
        if (IsSpeedBased && !IsInSequence) Measure();
    }

    private protected override void Measure() =>
        LoopDuration = _speed <= 0 ? 0 : (IsRelative ? to : to - read()).Length() / _speed;

    private protected override void Apply(float progress) =>
        write(progress == 1 && !IsRelative ? to : _from + _change * progress);
}

/// <summary>
/// Adds to the current position, rotation or scale instead of replacing it, so several tweens can change the same
/// object at the same time.
/// </summary>
/// <remarks>
/// For example, if two tweens each turn an object by 90 degrees at the same time, the object turns by 180 degrees.
/// </remarks>
/// <param name="kind">The property that <paramref name="addChange"/> modifies.</param>
/// <param name="addChange">
/// Applies the next part of the change. The arguments are the previous progress and the new progress, from 0 to 1.
/// </param>
internal sealed class AdditiveTween(Transform transform, OffsetKind kind, float seconds, Action<float, float> addChange)
    : Tween(transform, seconds)
{
    private Vector4 _from;
    private float _applied;

    private Vector4 Current => kind switch
    {
        OffsetKind.Position => transform.LocalPosition.AsVector4(),
        OffsetKind.Rotation => transform.LocalRotation.AsVector4(),
        _ => transform.LocalScale.AsVector4()
    };

    private protected override void ReadStart() => _from = Current;

    private protected override void Apply(float progress)
    {
        addChange(_applied, progress);
        _applied = progress;
    }

    /// <summary>Undoes the change that this tween has made.</summary>
    /// <remarks>If other code has already restored the start value, there is nothing to undo.</remarks>
    private protected override void ApplyStart()
    {
        if (Current == _from) _applied = 0;
        else Apply(0);
    }
}

/// <summary>
/// Plays a punch or a shake: moves the visual offset of a transform through a series of peaks, and exactly back to
/// zero.
/// </summary>
internal sealed class VisualOffsetTween : Tween
{
    private readonly Transform _transform;
    private readonly OffsetKind _kind;
    private readonly Vector3[] _peaks;

    public VisualOffsetTween(Transform transform, OffsetKind kind, float seconds, Vector3[] peaks)
        : base(transform, seconds)
    {
        (_transform, _kind, _peaks) = (transform, kind, peaks);
        Ease(Engine.Ease.Linear);
    }

    private protected override void Apply(float progress) => _transform.SetVisualOffset(_kind, OffsetAt(progress));
    private protected override void OnKilled()
    {
        // Before this tween has started, the offset belongs to another one.
        if (HasStarted) _transform.SetVisualOffset(_kind, default);
    }

    private Vector3 OffsetAt(float progress)
    {
        if (progress is <= 0 or >= 1) return default;
        float position = progress * (_peaks.Length + 1);
        int passed = (int)position;
        var last = passed == 0 ? default : _peaks[passed - 1];
        var next = passed == _peaks.Length ? default : _peaks[passed];
        return last + (next - last) * Engine.Ease.InOutSine.At(position - passed);
    }

    /// <summary>Returns the turning points of a punch, which swings back and forth.</summary>
    /// <remarks>The swings get smaller towards the end.</remarks>
    /// <param name="amount">The first swing. The next one is in the opposite direction, and so on.</param>
    /// <param name="elasticity">From 0 to 1. A low value makes the swings in the opposite direction smaller.</param>
    public static Vector3[] GetPunchPeaks(Vector3 amount, float seconds, int vibrato, float elasticity)
    {
        var peaks = new Vector3[Math.Max(1, (int)(vibrato * seconds))];
        for (int i = 0; i < peaks.Length; i++)
            peaks[i] = amount * ((i & 1) == 0 ? 1 : -Math.Clamp(elasticity, 0, 1)) * (1 - i / (float)peaks.Length);
        return peaks;
    }

    /// <summary>
    /// Returns the peaks of a shake, which get smaller. Each is opposite to the previous one, with a random deviation
    /// of up to <paramref name="randomness"/> degrees (0 to 180).
    /// </summary>
    public static Vector3[] GetShakePeaks(Vector3 strength, float seconds, int vibrato, float randomness)
    {
        var peaks = new Vector3[Math.Max(2, (int)(vibrato * seconds))];
        float angle = Dice.Range(0f, 360f);
        for (int i = 0; i < peaks.Length; i++)
        {
            if (i > 0) angle += 180 + Dice.Range(-randomness, randomness);
            float radians = angle * Maths.ToRadians, remaining = 1 - i / (float)peaks.Length;
            var direction = new Vector3(MathF.Cos(radians), MathF.Sin(radians), MathF.Cos(radians + 2));
            // On a single axis there are only two directions, so randomness varies the distance instead.
            if ((strength.X == 0 ? 1 : 0) + (strength.Y == 0 ? 1 : 0) + (strength.Z == 0 ? 1 : 0) == 2)
                direction = new Vector3((i & 1) == 0 ? 1 : -1) * (1 - randomness / 180 * Dice.Range(0f, 0.5f));
            peaks[i] = strength * direction * remaining;
        }
        return peaks;
    }
}
