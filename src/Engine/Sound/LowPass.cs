namespace Engine;

/// <summary>Takes the high notes away, as a door or water does. Switching it on and off is a short glide.</summary>
public sealed class LowPass : Component, IAudioFilter
{
    private Memory left, right;
    private float share;                                    // of the filtered sound in what is heard

    /// <summary>In Hz; 22000 leaves everything.</summary>
    [Authored] public float Cutoff { get; set => field = Math.Clamp(value, 0, 22000); } = 5000;
    /// <summary>From 1 to 10: how much the notes at the cutoff ring.</summary>
    [Authored] public float Resonance { get; set => field = Math.Clamp(value, 1, 10); } = 1;

    public void Process(float[] interleaved, int channels)
    {
        float goal = Enabled ? 1 : 0;
        if (share == 0 && goal == 0) return;

        // A state variable filter: its memory stays valid when cutoff and resonance move.
        float g = MathF.Tan(MathF.PI * Math.Max(Cutoff, 10) / AudioClock.SampleRate), damping = MathF.Sqrt(2) / Resonance;
        float a = 1 / (1 + g * (g + damping)), b = g * a, c = g * b;
        float step = (goal - share) * channels / interleaved.Length;
        for (int i = 0; i + 1 < interleaved.Length; i += 2)
        {
            share += step;
            interleaved[i] += share * (left.Next(interleaved[i], a, b, c) - interleaved[i]);
            interleaved[i + 1] += share * (right.Next(interleaved[i + 1], a, b, c) - interleaved[i + 1]);
        }
        share = goal;
        if (goal == 0) left = right = default;
    }

    private struct Memory
    {
        private float band, low;

        public float Next(float x, float a, float b, float c)
        {
            float rest = x - low, nextBand = a * band + b * rest, nextLow = low + b * band + c * rest;
            band = 2 * nextBand - band;
            low = 2 * nextLow - low;
            return nextLow;
        }
    }
}
