namespace Engine;

/// <summary>
/// A component that modifies sound. On an object with audio sources, it modifies the first of them. On the object of the listener, it modifies everything
/// that is heard, unless this object also has a source.
/// </summary>
public interface IAudioFilter
{
    /// <summary>Runs on the audio thread, so it must neither wait nor allocate.</summary>
    /// <param name="interleaved">The samples of the next 0.01 seconds, which are modified in place.</param>
    void Process(float[] interleaved, int channels);
}
