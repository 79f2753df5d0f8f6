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

/// <summary>Adds to how a thing is, and leaves what others do to it: several may run at the same time. Two quarter turns that overlap are half a turn.</summary>
/// <param name="go">From one part of the way to another.</param>
internal sealed class ShiftTween(Transform moved, Swung shifted, float seconds, Action<float, float> go) : Tween(moved, seconds)
{
    private Vector4 from;
    private float shown;

    private Vector4 Now => shifted switch
    {
        Swung.Position => moved.LocalPosition.AsVector4(),
        Swung.Rotation => moved.LocalRotation.AsVector4(),
        _ => moved.LocalScale.AsVector4()
    };

    private protected override void ReadStart() => from = Now;

    private protected override void Show(float part)
    {
        go(shown, part);
        shown = part;
    }

    /// <summary>Somebody may have put it back there.</summary>
    private protected override void ShowStart()
    {
        if (Now == from) shown = 0;
        else Show(0);
    }
}

/// <summary>Away from where it is and back again, exactly.</summary>
internal sealed class SwingTween : Tween
{
    private readonly Transform moved;
    private readonly Swung swung;
    private readonly Vector3[] peaks;

    public SwingTween(Transform moved, Swung swung, float seconds, Vector3[] peaks) : base(moved, seconds)
    {
        (this.moved, this.swung, this.peaks) = (moved, swung, peaks);
        Ease(Engine.Ease.Linear);
    }

    private protected override void Show(float part) => moved.Swing(swung, At(part));
    private protected override void LetGo() => moved.Swing(swung, default);

    private Vector3 At(float part)
    {
        if (part is <= 0 or >= 1) return default;
        float at = part * (peaks.Length + 1);
        int passed = (int)at;
        var last = passed == 0 ? default : peaks[passed - 1];
        var next = passed == peaks.Length ? default : peaks[passed];
        return last + (next - last) * Engine.Ease.InOutSine.At(at - passed);
    }

    /// <summary>Swings out and, as far as elasticity goes, to the other side, each time less.</summary>
    public static Vector3[] Punch(Vector3 amount, float seconds, int vibrato, float elasticity)
    {
        var peaks = new Vector3[Math.Max(1, (int)(vibrato * seconds))];
        for (int i = 0; i < peaks.Length; i++)
            peaks[i] = amount * ((i & 1) == 0 ? 1 : -Math.Clamp(elasticity, 0, 1)) * (1 - i / (float)peaks.Length);
        return peaks;
    }

    /// <summary>To and fro in directions that randomness, up to 180 degrees, lets stray from the line.</summary>
    public static Vector3[] Shake(Vector3 strength, float seconds, int vibrato, float randomness)
    {
        var peaks = new Vector3[Math.Max(2, (int)(vibrato * seconds))];
        float angle = Dice.Range(0f, 360f);
        for (int i = 0; i < peaks.Length; i++)
        {
            if (i > 0) angle += 180 + Dice.Range(-randomness, randomness);
            float turned = angle * Maths.ToRadians, left = 1 - i / (float)peaks.Length;
            var way = new Vector3(MathF.Cos(turned), MathF.Sin(turned), MathF.Cos(turned + 2));
            // Along a single axis there is only to and fro.
            if ((strength.X == 0 ? 1 : 0) + (strength.Y == 0 ? 1 : 0) + (strength.Z == 0 ? 1 : 0) == 2) way = new Vector3((i & 1) == 0 ? 1 : -1) * (1 - randomness / 180 * Dice.Range(0f, 0.5f));
            peaks[i] = strength * way * left;
        }
        return peaks;
    }
}
