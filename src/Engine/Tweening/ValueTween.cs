namespace Engine;

/// <summary>A value on the straight way from where it is to its end.</summary>
internal sealed class ValueTween(object? target, float seconds, Func<Vector4> read, Action<Vector4> write, Vector4 to) : Tween(target, seconds)
{
    private readonly float speed = seconds;
    private Vector4 from, way;

    private protected override void ReadStart()
    {
        from = read();
        way = IsRelative ? to : to - from;
        if (IsSpeedBased && !IsPart) Measure();
    }

    private protected override void Measure() => Length = speed <= 0 ? 0 : (IsRelative ? to : to - read()).Length() / speed;

    private protected override void Show(float part) => write(part == 1 && !IsRelative ? to : from + way * part);
}

/// <summary>Adds to a value and leaves what others do to it: several may run at the same time.</summary>
internal sealed class ShiftTween(object? target, float seconds, Action<Vector4> add, Vector4 by) : Tween(target, seconds)
{
    private float shown;

    private protected override void ReadStart() { }

    private protected override void Show(float part)
    {
        add(by * (part - shown));
        shown = part;
    }
}

/// <summary>What of a thing swings.</summary>
/// <param name="Write">How it rests, and how far it is away from that.</param>
internal sealed record Swung(Func<Transform, Vector4> Read, Action<Transform, Vector4, Vector4> Write)
{
    public static readonly Swung Position = new(static moved => moved.LocalPosition.AsVector4(), static (moved, rest, away) => moved.LocalPosition = (rest + away).AsVector3());
    public static readonly Swung Scale = new(static moved => moved.LocalScale.AsVector4(), static (moved, rest, away) => moved.LocalScale = (rest + away).AsVector3());
    public static readonly Swung Rotation = new(static moved => moved.LocalRotation.AsVector4(),
        static (moved, rest, away) => moved.LocalRotation = away == default ? rest.AsQuaternion() : rest.AsQuaternion() * Maths.FromEuler(away.AsVector3()));
}

/// <summary>Away from where it is and back again, exactly.</summary>
internal sealed class SwingTween : Tween
{
    private readonly Transform moved;
    private readonly Swung swung;
    private readonly Vector4[] peaks;
    private Vector4 rest;

    public SwingTween(Transform moved, Swung swung, float seconds, Vector4[] peaks) : base(moved, seconds)
    {
        (this.moved, this.swung, this.peaks) = (moved, swung, peaks);
        Ease(Engine.Ease.Linear);
    }

    /// <summary>Pushed again while it swings, as by a child who taps twice, it still comes to rest where it did.</summary>
    private protected override void ReadStart() =>
        rest = Tweens.Find<SwingTween>(other => other != this && other.IsUnderWay && other.moved == moved && other.swung == swung)?.rest ?? swung.Read(moved);

    private protected override void Show(float part)
    {
        if (part is <= 0 or >= 1)
        {
            swung.Write(moved, rest, default);
            return;
        }
        float at = part * (peaks.Length + 1);
        int passed = (int)at;
        var last = passed == 0 ? default : peaks[passed - 1];
        var next = passed == peaks.Length ? default : peaks[passed];
        swung.Write(moved, rest, last + (next - last) * Engine.Ease.InOutSine.At(at - passed));
    }

    /// <summary>Swings out and, as far as elasticity goes, to the other side, each time less.</summary>
    public static Vector4[] Punch(Vector3 amount, float seconds, int vibrato, float elasticity)
    {
        var peaks = new Vector4[Math.Max(1, (int)(vibrato * seconds))];
        for (int i = 0; i < peaks.Length; i++)
            peaks[i] = new Vector4(amount, 0) * ((i & 1) == 0 ? 1 : -Math.Clamp(elasticity, 0, 1)) * (1 - i / (float)peaks.Length);
        return peaks;
    }

    /// <summary>To and fro in directions that randomness, up to 180 degrees, lets stray from the line.</summary>
    public static Vector4[] Shake(Vector3 strength, float seconds, int vibrato, float randomness)
    {
        var peaks = new Vector4[Math.Max(2, (int)(vibrato * seconds))];
        float angle = Dice.Range(0f, 360f);
        for (int i = 0; i < peaks.Length; i++)
        {
            if (i > 0) angle += 180 + Dice.Range(-randomness, randomness);
            float turned = angle * Maths.ToRadians, left = 1 - i / (float)peaks.Length;
            var way = new Vector3(MathF.Cos(turned), MathF.Sin(turned), MathF.Cos(turned + 2));
            // Along a single axis there is only to and fro.
            if ((strength.X == 0 ? 1 : 0) + (strength.Y == 0 ? 1 : 0) + (strength.Z == 0 ? 1 : 0) == 2) way = new Vector3((i & 1) == 0 ? 1 : -1) * (1 - randomness / 180 * Dice.Range(0f, 0.5f));
            peaks[i] = new Vector4(strength * way * left, 0);
        }
        return peaks;
    }
}
