namespace Kestry.Audio;

/// <summary>A source that becomes louder or quieter.</summary>
/// <param name="Tag">Of the looping effect that it belongs to; empty for music.</param>
/// <param name="StopOnEnd">Fading out, it stops and gives its clip back in the end, and otherwise pauses; fading in, its clip is played as a one-shot.</param>
public readonly record struct AudioFadeParams(string Tag, AudioSource? Source, float InitialVolume, float EndVolume, bool StopOnEnd);
