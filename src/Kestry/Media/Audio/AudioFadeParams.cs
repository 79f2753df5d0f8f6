namespace Kestry.Audio;

/// <summary>A fade of an audio source from one volume to another.</summary>
/// <param name="Tag">Tag of the looping sound effect that the source belongs to; empty for music.</param>
/// <param name="StopOnEnd">
/// When fading out, true stops the source at the end and clears its clip, and false only pauses it. When fading in, true plays the clip as a one-shot.
/// </param>
public readonly record struct AudioFadeParams(string Tag, AudioSource? Source, float InitialVolume, float EndVolume, bool StopOnEnd);
