namespace Engine;

/// <summary>
/// Removes high frequencies, as if the sound came from behind a door or from under water. Fades in when it is enabled,
/// and out when it is disabled.
/// </summary>
public sealed class LowPass : Component, IAudioFilter
{
    private FilterState _left, _right;
    private float _mix;                                     // how much of the output is filtered, from 0 to 1

    /// <summary>In Hz. 22000 lets all frequencies pass.</summary>
    [Authored] public float Cutoff { get; set => field = Math.Clamp(value, 0, 22000); } = 5000;
    /// <summary>How much frequencies near the cutoff are emphasized, from 1 to 10.</summary>
    [Authored] public float Resonance { get; set => field = Math.Clamp(value, 1, 10); } = 1;

    public void Process(float[] interleaved, int channels)
    {
        float target = Enabled ? 1 : 0;
        if (_mix == 0 && target == 0) return;

        // A state variable filter: its state remains valid when cutoff and resonance change.
        float g = MathF.Tan(MathF.PI * Math.Max(Cutoff, 10) / AudioClock.SampleRate);
        float damping = MathF.Sqrt(2) / Resonance;
        float a = 1 / (1 + g * (g + damping)), b = g * a, c = g * b;
        float step = (target - _mix) * channels / interleaved.Length;
        for (int i = 0; i + 1 < interleaved.Length; i += 2)
        {
            _mix += step;
            interleaved[i] += _mix * (_left.Next(interleaved[i], a, b, c) - interleaved[i]);
            interleaved[i + 1] += _mix * (_right.Next(interleaved[i + 1], a, b, c) - interleaved[i + 1]);
        }
        _mix = target;
        if (target == 0) _left = _right = default;
    }

    private struct FilterState
    {
        private float _band, _low;

        public float Next(float x, float a, float b, float c)
        {
            float high = x - _low, nextBand = a * _band + b * high, nextLow = _low + b * _band + c * high;
            _band = 2 * nextBand - _band;
            _low = 2 * nextLow - _low;
            return nextLow;
        }
    }
}
