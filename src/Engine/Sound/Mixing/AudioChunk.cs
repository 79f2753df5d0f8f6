namespace Engine;

/// <summary>A decoded part of a recording.</summary>
/// <param name="Samples">Null for silence.</param>
/// <param name="From">
/// Position in the recording at which this part begins, in frames. A frame consists of one sample for each channel.
/// </param>
internal readonly record struct AudioChunk(short[]? Samples, int From, int Frames)
{
    public int End => From + Frames;
    public bool Has(int frame) => frame >= From && frame < End;
}
