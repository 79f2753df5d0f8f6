namespace Kestry.Audio;

/// <summary>A fade of an audio source from one volume to another.</summary>
/// <param name="Tag">Tag of the looping sound effect that the source belongs to; empty for music.</param>
/// <param name="StopOnEnd">
/// For a fade-out: true stops the source at the end and clears its clip, false only pauses it. For a fade-in: true
/// plays the clip only once.
/// </param>
public readonly record struct AudioFadeParams(
    string Tag, AudioSource? Source, float InitialVolume, float EndVolume, bool StopOnEnd)
{
    // The field is null if an object initializer has created the fade without a tag.
    public string Tag { get => field ?? ""; init; } = Tag;
}
