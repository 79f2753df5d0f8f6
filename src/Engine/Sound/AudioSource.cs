namespace Engine;

/// <summary>
/// Plays a clip, and short sounds over it. Paused, it keeps its place and <see cref="Play"/> goes on from there; stopped or ended, it begins at
/// the start, or at a position set meanwhile. One that is switched off is silent.
/// </summary>
public sealed class AudioSource : Component
{
    private readonly Voice voice = new() { Group = AudioGroup.Default };
    private readonly List<Playback> shots = [];
    private Playback? playing;                               // the clip, sounding or paused
    private int start;                                      // where the next play begins

    [Authored]
    public AudioClip? Clip
    {
        get;
        set
        {
            if (ReferenceEquals(field, value)) return;
            field = value;
            EndClip();
        }
    }
    [Authored] public float Volume { get; set => field = Math.Clamp(value, 0, 1); } = 1;
    /// <summary>2 is an octave up and twice as fast.</summary>
    [Authored] public float Pitch { get; set => field = Math.Clamp(value, 0, 8); } = 1;
    [Authored] public bool Loop { get; set; }
    [Authored] public bool Mute { get; set; }
    /// <summary>Plays whenever it is switched on.</summary>
    [Authored] public bool PlayOnStart { get; set; } = true;

    /// <summary>0 sounds the same everywhere, 1 comes from its place.</summary>
    [Authored] public float SpatialBlend { get; set => field = Math.Clamp(value, 0, 1); }
    /// <summary>Up to here it is at full volume, and from there on fades evenly.</summary>
    [Authored] public float MinDistance { get; set; } = 1;
    /// <summary>From here on it is silent.</summary>
    [Authored] public float MaxDistance { get; set; } = 10;

    /// <summary>It is paused whenever its group is, and lowered with it.</summary>
    public AudioGroup? Group { get => voice.Group; set => voice.Group = value; }

    /// <summary>Also while it waits for the time it was told to begin at, and while a one-shot sounds.</summary>
    public bool IsPlaying
    {
        get
        {
            if (Group is { IsPaused: true }) return false;
            if (Current is { IsHeld: false }) return true;
            foreach (var shot in shots)
                if (shot is { IsHeld: false, IsOver: false }) return true;
            return false;
        }
    }

    /// <summary>Playing or paused: there is something left to hear.</summary>
    public bool IsPlayingOrPaused => Current is not null || shots.Exists(static shot => !shot.IsOver);

    /// <summary>The position in the clip in seconds.</summary>
    public float Time
    {
        get => Clip is null ? 0 : (float)TimeSamples / Clip.Frequency;
        set => TimeSamples = Clip is null ? 0 : (int)Math.Round(value * (double)Clip.Frequency);
    }

    /// <summary>The position in the clip, exact to the sample.</summary>
    public int TimeSamples
    {
        get => Current?.Position ?? start;
        set
        {
            start = Math.Clamp(value, 0, Math.Max(0, (Clip?.Samples ?? 0) - 1));
            if (Current is not { } old) return;
            playing = new Playback(old.Clip, start) { StartAt = old.StartAt, EndAt = old.EndAt, IsHeld = old.IsHeld, Loops = Loop };
            old.MustEnd = true;
            start = 0;
            Begin(playing);
        }
    }

    public void Play() => Play(null);

    public void PlayDelayed(float seconds) => PlayScheduled(AudioClock.Dsp + seconds);

    /// <summary>Begins exactly on that sample of the <see cref="AudioClock"/>, or at once when it has passed.</summary>
    public void PlayScheduled(double dsp) => Play(AudioClock.SampleAt(dsp));

    /// <summary>Stops what plays now exactly at that time, as <see cref="Stop"/> does.</summary>
    public void SetScheduledEnd(double dsp)
    {
        if (Current is { } now) now.EndAt = AudioClock.SampleAt(dsp);
    }

    /// <summary>With all its one-shots. A delay stands still, too.</summary>
    public void Pause() => Hold(true);

    /// <summary>Goes on with what was paused; anything else stays as it is.</summary>
    public void UnPause() => Hold(false);

    public void Stop()
    {
        EndClip();
        foreach (var shot in shots) shot.MustEnd = true;
        shots.Clear();
    }

    /// <summary>Plays a sound over all others of this source, at its volume. It never loops, and moves no position.</summary>
    public void PlayOneShot(AudioClip? clip, float volume = 1)
    {
        if (clip is null || !MayPlay()) return;
        AddSound(new Playback(clip, 0) { Volume = Math.Max(0, volume), MayBeDropped = true });
    }

    /// <summary>Lets something else sound as a part of this source: a one-shot, the sound of a film.</summary>
    internal void AddSound(Playback sound)
    {
        shots.Add(sound);
        Begin(sound);
    }

    protected internal override void OnEnabled()
    {
        if (PlayOnStart && Clip is not null) Play();
    }

    protected internal override void OnDisabled() => Stop();

    private Playback? Current
    {
        get
        {
            if (playing is { IsOver: true }) playing = null;
            return playing;
        }
    }

    private void Play(long? at)
    {
        foreach (var shot in shots) shot.IsHeld = false;
        if (Clip is null || !MayPlay()) return;
        if (Current is { } paused && (paused.IsHeld || Group is { IsPaused: true }))
        {
            if (at is { } later) paused.StartAt = later;
            paused.IsHeld = false;
            return;
        }
        if (playing is not null) playing.MustEnd = true;
        playing = new Playback(Clip, start) { StartAt = at ?? 0, Loops = Loop };
        start = 0;
        Begin(playing);
    }

    private bool MayPlay()
    {
        if (IsActiveAndEnabled) return true;
        Log.WarnOnce($"The source \"{Name}\" was told to play while it is switched off; it stays silent");
        return false;
    }

    private void Begin(Playback sound)
    {
        UpdateVoice();
        voice.Begin(sound);
        AudioOutput.Register(this);
    }

    private void Hold(bool on)
    {
        if (Current is { } now) now.IsHeld = on;
        foreach (var shot in shots) shot.IsHeld = on;
    }

    private void EndClip()
    {
        if (playing is not null) playing.MustEnd = true;
        playing = null;
        start = 0;
    }

    // ---- Once a frame, while anything plays ----

    /// <summary>Tells the mixer how it is to be heard now. False once there is nothing left to hear.</summary>
    internal bool UpdateVoice()
    {
        float level = Mute ? 0 : Volume * (Group?.Volume ?? 1), left = level, right = level;
        if (SpatialBlend > 0)
        {
            var heard = AudioListener.GetStereoGains(Transform.Position, MinDistance, MaxDistance);
            left *= 1 + SpatialBlend * (heard.Left - 1);
            right *= 1 + SpatialBlend * (heard.Right - 1);
        }
        (voice.Left, voice.Right, voice.Pitch) = (left, right, Pitch);
        if (Object.Get<AudioSource>() == this) voice.Filters = AudioOutput.FiltersOn(Object, voice.Filters);

        if (Current is { } now) now.Loops = Loop;
        for (int i = shots.Count - 1; i >= 0; i--)
            if (shots[i].IsOver) shots.RemoveAt(i);
        return playing is not null || shots.Count > 0;
    }

    /// <summary>Ends what plays of a clip that is being unloaded.</summary>
    internal void StopClip(AudioClip unloaded)
    {
        if (ReferenceEquals(playing?.Clip, unloaded)) EndClip();
        foreach (var shot in shots)
            if (ReferenceEquals(shot.Clip, unloaded)) shot.MustEnd = true;
    }
}
