namespace Engine;

/// <summary>A part of a recording that is decoded.</summary>
/// <param name="Samples">None for silence.</param>
/// <param name="From">The frame of the recording with which it begins.</param>
internal readonly record struct AudioChunk(short[]? Samples, int From, int Frames)
{
    public int End => From + Frames;
    public bool Has(int frame) => frame >= From && frame < End;
}
