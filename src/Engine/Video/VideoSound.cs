namespace Engine;

/// <summary>Plays one of the sound tracks of a video, either through an audio source or directly.</summary>
internal sealed class VideoSound
{
    private readonly Voice direct = new();
    private AudioClip? clip;
    private Playback? playing;

    public VideoSoundOutput Output { get; set; }
    public int Track { get; set; }
    public AudioSource? Target { get; set; }
    public float Volume { get; set => field = direct.Left = direct.Right = value; } = 1;

    /// <summary>
    /// True until the sound ends, even while its audio source is paused. The picture follows the time of the sound, so
    /// it also stands still during the pause.
    /// </summary>
    public bool IsPlaying => playing is { IsOver: false, MustEnd: false };
    /// <summary>How far the sound has been played, in seconds from the start of the video.</summary>
    public double Time => playing is null || clip is null ? 0 : playing.Position / (double)clip.Frequency;

    public void Open(AudioClip? sound)
    {
        End();
        clip = sound;
    }

    public void Begin(double time)
    {
        End();
        if (clip is null || time >= clip.Length) return;
        playing = new Playback(clip, time * clip.Frequency);
        if (Output == VideoSoundOutput.Direct) direct.Begin(playing);
        else if (Target is { IsActiveAndEnabled: true }) Target.AddSound(playing);
        else playing = null;
    }

    public void Refresh(float speed)
    {
        if (playing is not null) playing.Speed = speed;
    }

    public void End()
    {
        if (playing is not null) playing.MustEnd = true;
        playing = null;
    }
}
