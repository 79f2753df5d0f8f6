namespace Engine;

/// <summary>
/// A component that modifies sound. If its object has audio sources, it modifies the sound of the first of these sources. If its object has an
/// <see cref="AudioListener"/>, but no audio source, it modifies all sounds.
/// </summary>
public interface IAudioFilter
{
    /// <summary>Runs on the audio thread, so it must neither wait nor allocate.</summary>
    /// <param name="interleaved">The samples of the next 0.01 seconds, which are modified in place.</param>
    void Process(float[] interleaved, int channels);
}
