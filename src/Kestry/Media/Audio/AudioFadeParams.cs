namespace Kestry.Audio;

/// <summary>A fade of an audio source from one volume to another.</summary>
/// <param name="Tag">Tag of the looping sound effect that the source belongs to; empty for music.</param>
/// <param name="StopOnEnd">
/// After fading out: true stops the source and clears its clip, false only pauses the source. When fading in: true plays the clip as a one-shot.
/// </param>
public readonly record struct AudioFadeParams(string Tag, AudioSource? Source, float InitialVolume, float EndVolume, bool StopOnEnd);
