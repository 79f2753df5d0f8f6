namespace Engine;

/// <summary>Decodes a sound in parts, from its beginning to its end. Used by one thread at a time.</summary>
public interface ISoundReader
{
    /// <summary>
    /// Fills the span with the next samples, up to the end of the sound. If there are two channels, their samples
    /// alternate.
    /// </summary>
    /// <remarks>Parts that cannot be decoded are filled with silence.</remarks>
    void Read(Span<short> samples);
}
