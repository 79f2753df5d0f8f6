namespace Engine;

/// <summary>
/// A component that modifies sound. On an object with audio sources, it modifies the sound of the first one. On the object of the <see cref="AudioListener"/>,
/// it modifies all sounds, but only if this object has no audio source.
/// </summary>
public interface IAudioFilter
{
    /// <summary>Runs on the audio thread, so it must neither wait nor allocate.</summary>
    /// <param name="interleaved">The samples of the next 0.01 seconds, which are modified in place.</param>
    void Process(float[] interleaved, int channels);
}
