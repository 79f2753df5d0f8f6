namespace Engine;

/// <summary>A key of a curve. The tangents are its slopes to the left and to the right of the key.</summary>
public readonly record struct CurveKey(float Time, float Value, float InTangent = 0, float OutTangent = 0);

/// <summary>A smooth curve through its keys, constant before the first and after the last one.</summary>
public sealed class Curve
{
    public Curve(params CurveKey[] keys) => Keys = [.. keys.OrderBy(key => key.Time)];

    public CurveKey[] Keys { get; }

    public static Curve Linear(float fromTime = 0, float fromValue = 0, float toTime = 1, float toValue = 1)
    {
        float slope = (toValue - fromValue) / (toTime - fromTime);
        return new(new(fromTime, fromValue, slope, slope), new(toTime, toValue, slope, slope));
    }

    public static Curve Smooth(float fromTime = 0, float fromValue = 0, float toTime = 1, float toValue = 1) =>
        new(new CurveKey(fromTime, fromValue), new CurveKey(toTime, toValue));

    public float Duration => Keys.Length == 0 ? 0 : Keys[^1].Time;

    public float At(float time)
    {
        if (Keys.Length == 0) return 0;
        if (time <= Keys[0].Time) return Keys[0].Value;
        if (time >= Keys[^1].Time) return Keys[^1].Value;
        int next = 1;
        while (Keys[next].Time < time) next++;
        ref readonly var a = ref Keys[next - 1];
        ref readonly var b = ref Keys[next];
        // An infinite tangent marks a step: no interpolation.
        if (float.IsInfinity(a.OutTangent) || float.IsInfinity(b.InTangent)) return a.Value;
        float width = b.Time - a.Time, t = (time - a.Time) / width, t2 = t * t, t3 = t2 * t;
        return (2 * t3 - 3 * t2 + 1) * a.Value + (t3 - 2 * t2 + t) * width * a.OutTangent
            + (3 * t2 - 2 * t3) * b.Value + (t3 - t2) * width * b.InTangent;
    }
}

public readonly record struct ColorKey(Color Color, float Time);
public readonly record struct AlphaKey(float Alpha, float Time);

/// <summary>A colour that changes over a time from 0 to 1. Colour and alpha have separate keys.</summary>
public sealed class Gradient(ColorKey[] colors, AlphaKey[] alphas)
{
    public ColorKey[] Colors { get; } = colors;
    public AlphaKey[] Alphas { get; } = alphas;

    public Color At(float time)
    {
        var color = Color.White;
        for (int i = 0; i < Colors.Length; i++)
        {
            color = Colors[i].Color;
            if (time > Colors[i].Time) continue;
            if (i > 0)
            {
                float fraction = Maths.InverseLerp(Colors[i - 1].Time, Colors[i].Time, time);
                color = Color.Lerp(Colors[i - 1].Color, color, fraction);
            }
            break;
        }
        float alpha = 1;
        for (int i = 0; i < Alphas.Length; i++)
        {
            alpha = Alphas[i].Alpha;
            if (time > Alphas[i].Time) continue;
            if (i > 0)
            {
                float fraction = Maths.InverseLerp(Alphas[i - 1].Time, Alphas[i].Time, time);
                alpha = Maths.Lerp(Alphas[i - 1].Alpha, alpha, fraction);
            }
            break;
        }
        return color.WithAlpha(alpha);
    }
}
