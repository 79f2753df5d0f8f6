namespace Engine;

/// <summary>A component that modifies the sound of the first audio source on its object.</summary>
/// <remarks>
/// If the object has an <see cref="AudioListener"/>, but no audio source, the component modifies all sounds.
/// </remarks>
public interface IAudioFilter
{
    /// <summary>Runs on the audio thread, so it must neither wait nor allocate.</summary>
    /// <param name="interleaved">The samples of the next 0.01 seconds, which are modified in place.</param>
    void Process(float[] interleaved, int channels);
}
