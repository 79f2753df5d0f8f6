namespace Engine;

/// <summary>
/// A component that changes sound: that of the first source on its object, or all that is heard when it stands with the listener.
/// </summary>
public interface IAudioFilter
{
    /// <summary>On the loudspeaker's thread: must neither wait nor allocate.</summary>
    /// <param name="interleaved">The samples of the next hundredth of a second, to be changed in place.</param>
    void Process(float[] interleaved, int channels);
}
