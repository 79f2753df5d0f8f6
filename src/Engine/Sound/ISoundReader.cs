namespace Engine;

/// <summary>Decodes a sound bit by bit, from its beginning to its end. One thread at a time uses it.</summary>
public interface ISoundReader
{
    /// <summary>
    /// Fills the span with what comes next, as far as the sound goes; what cannot be decoded is silence. Samples of all channels at one moment stand
    /// side by side.
    /// </summary>
    void Read(Span<short> samples);
}
