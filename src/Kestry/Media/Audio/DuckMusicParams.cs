namespace Kestry.Audio;

/// <summary>How far, how fast and for how long the music is lowered in favour of another sound.</summary>
public struct DuckMusicParams
{
    /// <summary>The volume before and after ducking.</summary>
    public float InitialVolume { get; set; }
    /// <summary>Seconds that it takes to lower the volume. Raising it afterwards takes the same time.</summary>
    public float TransitionTime { get; set; }
    /// <summary>Seconds at the lowered volume, without the transitions.</summary>
    public float DuckedTime { get; set; }
    public float DuckedVolume { get; set; }
    /// <summary>Has no effect: <see cref="TransitionTime"/> determines the speed.</summary>
    public float VolumeChangePerSecond { get; set; }
}
