namespace Kestry.Colors;

/// <summary>A colour as hue (in degrees), saturation, lightness and alpha (0 to 1).</summary>
/// <remarks>Not used by this app.</remarks>
public struct HSLColor(float h, float s, float l, float a)
{
    private readonly float _h = Math.Clamp(h, 0, 360), _s = Math.Clamp(s, 0, 1), _a = Math.Clamp(a, 0, 1);
    private float _l = Math.Clamp(l, 0, 1);

    public readonly float H => _h;
    public readonly float S => _s;
    public float L { readonly get => _l; set => _l = Math.Clamp(value, 0, 1); }
    public readonly float A => _a;

    public static HSLColor FromRGBA(Color color)
    {
        float r = color.R, g = color.G, b = color.B;
        float max = Math.Max(r, Math.Max(g, b)), min = Math.Min(r, Math.Min(g, b));
        float l = (max + min) / 2;
        if (max == min) return new(0, 0, l, color.A);
        float d = max - min, s = l <= 0.5f ? d / (max + min) : d / (2 - max - min);
        float hue = r == max ? (g - b) / d : g == max ? (b - r) / d + 2 : (r - g) / d + 4;
        return new(Wrap(hue * 60), s, l, color.A);
    }

    public readonly Color ToRGBA()
    {
        if (_s == 0) return new(_l, _l, _l, _a);
        float n2 = _l <= 0.5f ? _l * (1 + _s) : _l + _s - _l * _s, n1 = 2 * _l - n2;
        return new(Value(n1, n2, _h + 120), Value(n1, n2, _h), Value(n1, n2, _h - 120), _a);
    }

    private static float Value(float n1, float n2, float hue) => Wrap(hue) switch
    {
        < 60 and var h => n1 + (n2 - n1) * h / 60,
        < 180 => n2,
        < 240 and var h => n1 + (n2 - n1) * (240 - h) / 60,
        _ => n1
    };

    private static float Wrap(float hue) => Math.Clamp(hue - MathF.Floor(hue / 360) * 360, 0, 360);
}

public static class ColorExtensions
{
    /// <summary>Reduces the lightness; an amount of 1 returns black. Hue, saturation and alpha are kept.</summary>
    public static Color Darken(this Color color, float amount) =>
        WithLightness(color, static (l, by) => l - l * by, amount);

    /// <summary>Increases the lightness; an amount of 1 returns white. Hue, saturation and alpha are kept.</summary>
    public static Color Lighten(this Color color, float amount) =>
        WithLightness(color, static (l, by) => l + (1 - l) * by, amount);

    public static Color32 Darken(this Color32 color, float amount) => ((Color)color).Darken(amount);

    private static Color WithLightness(Color color, Func<float, float, float> change, float amount)
    {
        var hsl = HSLColor.FromRGBA(color);
        hsl.L = change(hsl.L, amount);
        return hsl.ToRGBA();
    }
}
