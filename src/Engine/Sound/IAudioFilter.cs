namespace Engine;

/// <summary>
/// A component that modifies sound: that of the first audio source on the same object. On the object of the listener, it modifies everything that is heard,
/// unless there is also a source.
/// </summary>
public interface IAudioFilter
{
    /// <summary>Runs on the audio thread, so it must neither wait nor allocate.</summary>
    /// <param name="interleaved">The samples of the next 0.01 seconds, which are modified in place.</param>
    void Process(float[] interleaved, int channels);
}
