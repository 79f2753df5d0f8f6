namespace Kestry.Audio;

/// <summary>Music that makes room for something else: how far down, how fast, and for how long.</summary>
public struct DuckMusicParams
{
    /// <summary>It comes back to this.</summary>
    public float InitialVolume { get; set; }
    /// <summary>Seconds on the way down, and again on the way up.</summary>
    public float TransitionTime { get; set; }
    /// <summary>Seconds between the two ways.</summary>
    public float DuckedTime { get; set; }
    public float DuckedVolume { get; set; }
    public float VolumeChangePerSecond { get; set; }
}
