namespace Engine;

/// <summary>
/// A colour with components from 0 to 1, not premultiplied by alpha. The operator == ignores rounding errors, since
/// many colours result from a fade.
/// </summary>
public readonly struct Color(float r, float g, float b, float a = 1) : IEquatable<Color>
{
    public static readonly Color White = new(1, 1, 1), Black = new(0, 0, 0), Clear = new(0, 0, 0, 0);
    public static readonly Color Red = new(1, 0, 0), Green = new(0, 1, 0), Blue = new(0, 0, 1);
    public static readonly Color Yellow = new(1, 0.92156863f, 0.015686275f), Grey = new(0.5f, 0.5f, 0.5f);
    public readonly float R = r, G = g, B = b, A = a;

    public Vector4 AsVector => new(R, G, B, A);
    public static Color From(Vector4 v) => new(v.X, v.Y, v.Z, v.W);
    public Color WithAlpha(float alpha) => new(R, G, B, alpha);
    public static Color Lerp(Color from, Color to, float t) =>
        From(Vector4.Lerp(from.AsVector, to.AsVector, Math.Clamp(t, 0, 1)));

    /// <summary>Reads "RRGGBB" or "RRGGBBAA", with or without a leading "#".</summary>
    public static bool TryParse(string text, out Color color)
    {
        var digits = text.AsSpan().TrimStart('#');
        color = White;
        if (digits.Length is not (6 or 8)) return false;
        if (!uint.TryParse(digits, System.Globalization.NumberStyles.HexNumber, null, out uint bits)) return false;
        if (digits.Length == 6) bits = bits << 8 | 255;
        color = new Color32((byte)(bits >> 24), (byte)(bits >> 16), (byte)(bits >> 8), (byte)bits);
        return true;
    }

    public static Color operator *(Color a, Color b) => From(a.AsVector * b.AsVector);
    public static Color operator *(Color a, float factor) => From(a.AsVector * factor);
    public static Color operator +(Color a, Color b) => From(a.AsVector + b.AsVector);
    public static Color operator -(Color a, Color b) => From(a.AsVector - b.AsVector);
    public static bool operator ==(Color a, Color b) => Vector4.DistanceSquared(a.AsVector, b.AsVector) < 1e-10f;
    public static bool operator !=(Color a, Color b) => !(a == b);

    public bool Equals(Color other) => AsVector == other.AsVector;
    public override bool Equals(object? other) => other is Color color && Equals(color);
    public override int GetHashCode() => AsVector.GetHashCode();
    public override string ToString() => $"RGBA({R:F3}, {G:F3}, {B:F3}, {A:F3})";
}

/// <summary>
/// A colour with one byte per component. Used for the pixels of textures and the vertices of meshes, because it needs
/// less memory than a <see cref="Color"/>.
/// </summary>
public readonly record struct Color32(byte R, byte G, byte B, byte A)
{
    public static implicit operator Color(Color32 c) => new(c.R / 255f, c.G / 255f, c.B / 255f, c.A / 255f);
    public static implicit operator Color32(Color c) => new(ToByte(c.R), ToByte(c.G), ToByte(c.B), ToByte(c.A));

    private static byte ToByte(float component) =>
        (byte)MathF.Round(Math.Clamp(component, 0, 1) * 255, MidpointRounding.ToEven);
}
