using System.Runtime.InteropServices;
using System.Runtime.Intrinsics;

namespace Engine;

/// <summary>Adds sound to sound, eight samples at a time, at a level that may rise or fall on the way. Left and right stand side by side.</summary>
internal static class Blend
{
    private const int Width = 8;

    /// <param name="leftRise">What the level gains with each moment.</param>
    public static void Add(Span<float> to, ReadOnlySpan<float> from, float left, float right, float leftRise, float rightRise)
    {
        var level = Levels(left, right, leftRise, rightRise);
        var rise = Vector256.Create(leftRise, rightRise, leftRise, rightRise, leftRise, rightRise, leftRise, rightRise) * (Width / 2);
        var wideTo = MemoryMarshal.Cast<float, Vector256<float>>(to);
        var wideFrom = MemoryMarshal.Cast<float, Vector256<float>>(from);
        for (int i = 0; i < wideTo.Length && i < wideFrom.Length; i++, level += rise) wideTo[i] += wideFrom[i] * level;

        for (int i = wideTo.Length * Width; i < to.Length; i++)
            to[i] += from[i] * (i % 2 == 0 ? left + i / 2 * leftRise : right + i / 2 * rightRise);
    }

    /// <summary>The same from 16-bit samples, equally on both sides.</summary>
    public static void Add(Span<float> to, ReadOnlySpan<short> from, float level, float rise)
    {
        var levels = Levels(level, level, rise, rise);
        var wideRise = Vector256.Create(rise) * (Width / 2);
        var wideTo = MemoryMarshal.Cast<float, Vector256<float>>(to);
        var wideFrom = MemoryMarshal.Cast<short, Vector128<short>>(from);
        for (int i = 0; i < wideTo.Length && i < wideFrom.Length; i++, levels += wideRise)
        {
            var (lower, upper) = Vector128.Widen(wideFrom[i]);
            wideTo[i] += Vector256.ConvertToSingle(Vector256.Create(lower, upper)) * levels;
        }
        for (int i = wideTo.Length * Width; i < to.Length; i++) to[i] += from[i] * (level + i / 2 * rise);
    }

    private static Vector256<float> Levels(float left, float right, float leftRise, float rightRise) =>
        Vector256.Create(left, right, left + leftRise, right + rightRise, left + 2 * leftRise, right + 2 * rightRise, left + 3 * leftRise, right + 3 * rightRise);
}
