using System.Runtime.InteropServices;
using System.Runtime.Intrinsics;

namespace Engine;

/// <summary>Adds sound to a buffer, eight samples at a time.</summary>
/// <remarks>The volume can change linearly within the buffer. Left and right samples alternate.</remarks>
internal static class Blend
{
    private const int Width = 8;

    /// <param name="leftStep">By how much the volume changes with each pair of samples.</param>
    public static void Add(
        Span<float> to, ReadOnlySpan<float> from, float left, float right, float leftStep, float rightStep)
    {
        var level = Levels(left, right, leftStep, rightStep);
        var stepPerFrame = Vector256.Create(
            leftStep, rightStep, leftStep, rightStep, leftStep, rightStep, leftStep, rightStep);
        var step = stepPerFrame * (Width / 2);
        var wideTo = MemoryMarshal.Cast<float, Vector256<float>>(to);
        var wideFrom = MemoryMarshal.Cast<float, Vector256<float>>(from);
        for (int i = 0; i < wideTo.Length && i < wideFrom.Length; i++, level += step) wideTo[i] += wideFrom[i] * level;

        for (int i = wideTo.Length * Width; i < to.Length; i++)
            to[i] += from[i] * (i % 2 == 0 ? left + i / 2 * leftStep : right + i / 2 * rightStep);
    }

    /// <summary>Adds 16-bit samples, with the same volume on both sides.</summary>
    public static void Add(Span<float> to, ReadOnlySpan<short> from, float level, float step)
    {
        var levels = Levels(level, level, step, step);
        var wideStep = Vector256.Create(step) * (Width / 2);
        var wideTo = MemoryMarshal.Cast<float, Vector256<float>>(to);
        var wideFrom = MemoryMarshal.Cast<short, Vector128<short>>(from);
        for (int i = 0; i < wideTo.Length && i < wideFrom.Length; i++, levels += wideStep)
        {
            var (lower, upper) = Vector128.Widen(wideFrom[i]);
            wideTo[i] += Vector256.ConvertToSingle(Vector256.Create(lower, upper)) * levels;
        }
        for (int i = wideTo.Length * Width; i < to.Length; i++) to[i] += from[i] * (level + i / 2 * step);
    }

    private static Vector256<float> Levels(float left, float right, float leftStep, float rightStep) =>
        Vector256.Create(
            left, right,
            left + leftStep, right + rightStep,
            left + 2 * leftStep, right + 2 * rightStep,
            left + 3 * leftStep, right + 3 * rightStep);
}
