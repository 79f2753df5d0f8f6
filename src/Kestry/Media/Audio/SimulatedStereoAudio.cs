namespace Kestry.Audio;

/// <summary>Makes a mono sound wider by delaying the right channel by one audio buffer.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class SimulatedStereoAudio : Component, IAudioFilter
{
    [Authored] private bool _isEnabled = true;

    // The samples of the previous call of Process, before the effect was applied to them.
    public float[]? Buffer;
    public float[]? TempBuffer;

    public bool IsEnabled { get => _isEnabled; set => _isEnabled = value; }

    public void Process(float[] interleaved, int channels)
    {
        if (!_isEnabled) return;
        if (Buffer is null || TempBuffer is null)
        {
            (Buffer, TempBuffer) = ([.. interleaved], new float[interleaved.Length]);
            return;
        }
        int length = Math.Min(interleaved.Length, Buffer.Length);
        Array.Copy(interleaved, TempBuffer, length);
        for (int i = 1; i < length; i += 2) interleaved[i] = Buffer[i];
        Array.Copy(TempBuffer, Buffer, length);
    }
}
