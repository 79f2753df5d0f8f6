namespace Engine;

/// <summary>The only source of random numbers. Its state can be saved and restored.</summary>
public static class Dice
{
    private static ulong s_state = (ulong)Environment.TickCount64;

    public static object State
    {
        get => s_state;
        set => s_state = (ulong)value;
    }

    public static void Seed(int seed) => s_state = (ulong)(uint)seed;

    /// <summary>A random number from 0 to 1, both included.</summary>
    public static float Value => Next() / (float)uint.MaxValue;

    public static int Range(int min, int maxExclusive) =>
        maxExclusive <= min ? min : min + (int)(Next() % (ulong)((long)maxExclusive - min));
    public static float Range(float min, float max) => min + (max - min) * Value;
    public static T Pick<T>(IReadOnlyList<T> from) => from[Range(0, from.Count)];

    public static Quaternion Rotation
    {
        get
        {
            // All rotations are equally likely.
            float u = Value, v = Value * MathF.Tau, w = Value * MathF.Tau, a = MathF.Sqrt(1 - u), b = MathF.Sqrt(u);
            return new Quaternion(a * MathF.Sin(v), a * MathF.Cos(v), b * MathF.Sin(w), b * MathF.Cos(w));
        }
    }

    private static uint Next()
    {
        ulong z = s_state += 0x9E3779B97F4A7C15;
        z = (z ^ z >> 30) * 0xBF58476D1CE4E5B9;
        z = (z ^ z >> 27) * 0x94D049BB133111EB;
        return (uint)((z ^ z >> 31) >> 32);
    }
}
