namespace Engine;

/// <summary>Plays one of the sound tracks of a video, either through an audio source or directly.</summary>
internal sealed class VideoSound
{
    private readonly Voice _direct = new();
    private AudioClip? _clip;
    private Playback? _playing;

    public VideoSoundOutput Output { get; set; }
    public int Track { get; set; }
    public AudioSource? Target { get; set; }
    public float Volume { get; set => field = _direct.Left = _direct.Right = value; } = 1;

    /// <summary>
    /// True until the sound ends, even while its audio source is paused. The picture follows the time of the sound, so
    /// it also stands still during the pause.
    /// </summary>
    public bool IsPlaying => _playing is { IsOver: false, MustEnd: false };
    /// <summary>How far the sound has been played, in seconds from the start of the video.</summary>
    public double Time => _playing is null || _clip is null ? 0 : _playing.Position / (double)_clip.Frequency;

    public void Open(AudioClip? sound)
    {
        End();
        _clip = sound;
    }

    public void Begin(double time)
    {
        End();
        if (_clip is null || time >= _clip.Length) return;
        _playing = new Playback(_clip, time * _clip.Frequency);
        if (Output == VideoSoundOutput.Direct) _direct.Begin(_playing);
        else if (Target is { IsActiveAndEnabled: true }) Target.AddSound(_playing);
        else _playing = null;
    }

    public void Refresh(float speed)
    {
        if (_playing is not null) _playing.Speed = speed;
    }

    public void End()
    {
        if (_playing is not null) _playing.MustEnd = true;
        _playing = null;
    }
}
