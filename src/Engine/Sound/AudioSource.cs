namespace Engine;

/// <summary>Plays a clip, and any number of one-shot sounds. A disabled source is silent.</summary>
public sealed class AudioSource : Component
{
    private readonly Voice _voice = new() { Group = AudioGroup.Default };
    private readonly List<Playback> _oneShots = [];
    private Playback? _playback;                             // playback of the clip, which may be paused
    private int _start;                                     // position at which the next playback begins, in samples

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
    /// <summary>Playback speed. 2 is twice as fast, and an octave higher.</summary>
    [Authored] public float Pitch { get; set => field = Math.Clamp(value, 0, 8); } = 1;
    [Authored] public bool Loop { get; set; }
    [Authored] public bool Mute { get; set; }
    /// <summary>True if the clip is played whenever the source is enabled.</summary>
    [Authored] public bool PlayOnStart { get; set; } = true;

    /// <summary>
    /// 0 for a 2D sound, which is the same everywhere. 1 for a 3D sound, which depends on the position of the source.
    /// </summary>
    [Authored] public float SpatialBlend { get; set => field = Math.Clamp(value, 0, 1); }
    /// <summary>Up to this distance, a 3D sound has its full volume.</summary>
    /// <remarks>Beyond it, the volume decreases linearly.</remarks>
    [Authored] public float MinDistance { get; set; } = 1;
    /// <summary>From this distance on, a 3D sound is silent.</summary>
    [Authored] public float MaxDistance { get; set; } = 10;

    /// <summary>
    /// The source is paused together with its group, and its volume is multiplied by the volume of the group.
    /// </summary>
    public AudioGroup? Group { get => _voice.Group; set => _voice.Group = value; }

    /// <summary>
    /// True while the clip or a one-shot is playing, and also while the clip waits for its scheduled start. False while
    /// paused.
    /// </summary>
    public bool IsPlaying
    {
        get
        {
            if (Group is { IsPaused: true }) return false;
            if (Current is { IsHeld: false }) return true;
            foreach (var oneShot in _oneShots)
                if (oneShot is { IsHeld: false, IsOver: false }) return true;
            return false;
        }
    }

    /// <summary>True if the clip or a one-shot is playing or paused.</summary>
    public bool IsPlayingOrPaused => Current is not null || _oneShots.Exists(static oneShot => !oneShot.IsOver);

    /// <summary>The position in the clip in seconds.</summary>
    public float Time
    {
        get => Clip is null ? 0 : (float)TimeSamples / Clip.Frequency;
        set => TimeSamples = Clip is null ? 0 : (int)Math.Round(value * (double)Clip.Frequency);
    }

    /// <summary>The position in the clip in samples.</summary>
    /// <remarks>If the clip is not playing, the next playback begins at this position.</remarks>
    public int TimeSamples
    {
        get => Current?.Position ?? _start;
        set
        {
            _start = Math.Clamp(value, 0, Math.Max(0, (Clip?.Samples ?? 0) - 1));
            if (Current is not { } old) return;
            _playback = new Playback(old.Clip, _start)
            {
                StartAt = old.StartAt,
                EndAt = old.EndAt,
                IsHeld = old.IsHeld,
                Loops = Loop
            };
            old.MustEnd = true;
            _start = 0;
            Begin(_playback);
        }
    }

    /// <summary>Continues a paused clip at the same position.</summary>
    /// <remarks>Any other clip begins at its start, unless another position has been set.</remarks>
    public void Play() => Play(null);

    public void PlayDelayed(float seconds) => PlayScheduled(AudioClock.Dsp + seconds);

    /// <summary>
    /// Starts the clip exactly at this time of the <see cref="AudioClock"/>, or immediately if the time has passed.
    /// </summary>
    public void PlayScheduled(double dsp) => Play(AudioClock.SampleAt(dsp));

    /// <summary>Stops the clip exactly at this time of the <see cref="AudioClock"/>.</summary>
    /// <remarks>The next playback begins at the start.</remarks>
    public void SetScheduledEnd(double dsp)
    {
        if (Current is { } now) now.EndAt = AudioClock.SampleAt(dsp);
    }

    /// <summary>Pauses the clip and all one-shots.</summary>
    /// <remarks>If the clip waits for its scheduled start, the remaining delay is paused, too.</remarks>
    public void Pause() => SetPaused(true);

    /// <summary>Resumes the clip and the one-shots if they were paused. Otherwise does nothing.</summary>
    public void UnPause() => SetPaused(false);

    public void Stop()
    {
        EndClip();
        foreach (var oneShot in _oneShots) oneShot.MustEnd = true;
        _oneShots.Clear();
    }

    /// <summary>Plays another sound at the same time, at the volume of this source.</summary>
    /// <remarks>One-shots never loop, and don't change the position in the clip.</remarks>
    public void PlayOneShot(AudioClip? clip, float volume = 1)
    {
        if (clip is null || !CanPlay()) return;
        AddSound(new Playback(clip, 0) { Volume = Math.Max(0, volume), MayBeDropped = true });
    }

    /// <summary>
    /// Plays a sound with the volume and filters of this source. Pausing the source also pauses the sound. Used for
    /// one-shots and for the sound of a video.
    /// </summary>
    internal void AddSound(Playback sound)
    {
        _oneShots.Add(sound);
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
            if (_playback is { IsOver: true }) _playback = null;
            return _playback;
        }
    }

    private void Play(long? startAt)
    {
        foreach (var oneShot in _oneShots) oneShot.IsHeld = false;
        if (Clip is null || !CanPlay()) return;
        if (Current is { } paused && (paused.IsHeld || Group is { IsPaused: true }))
        {
            if (startAt is { } later) paused.StartAt = later;
            paused.IsHeld = false;
            return;
        }
        if (_playback is not null) _playback.MustEnd = true;
        _playback = new Playback(Clip, _start) { StartAt = startAt ?? 0, Loops = Loop };
        _start = 0;
        Begin(_playback);
    }

    private bool CanPlay()
    {
        if (IsActiveAndEnabled) return true;
        Log.WarnOnce($"AudioSource \"{Name}\" is disabled, so it plays nothing; enable it first");
        return false;
    }

    private void Begin(Playback sound)
    {
        UpdateVoice();
        _voice.Begin(sound);
        AudioOutput.Register(this);
    }

    private void SetPaused(bool isPaused)
    {
        if (Current is { } now) now.IsHeld = isPaused;
        foreach (var oneShot in _oneShots) oneShot.IsHeld = isPaused;
    }

    private void EndClip()
    {
        if (_playback is not null) _playback.MustEnd = true;
        _playback = null;
        _start = 0;
    }

    // ---- Updates, once a frame while anything is playing ----

    /// <summary>Passes the current volume, pitch and filters to the mixer.</summary>
    /// <remarks>Returns false if nothing is left to play.</remarks>
    internal bool UpdateVoice()
    {
        float volume = Mute ? 0 : Volume * (Group?.Volume ?? 1), left = volume, right = volume;
        if (SpatialBlend > 0)
        {
            var gains = AudioListener.GetStereoGains(Transform.Position, MinDistance, MaxDistance);
            left *= 1 + SpatialBlend * (gains.Left - 1);
            right *= 1 + SpatialBlend * (gains.Right - 1);
        }
        (_voice.Left, _voice.Right, _voice.Pitch) = (left, right, Pitch);
        if (Object.Get<AudioSource>() == this) _voice.Filters = AudioOutput.FiltersOn(Object, _voice.Filters);

        if (Current is { } now) now.Loops = Loop;
        for (int i = _oneShots.Count - 1; i >= 0; i--)
            if (_oneShots[i].IsOver) _oneShots.RemoveAt(i);
        return _playback is not null || _oneShots.Count > 0;
    }

    /// <summary>Called when a clip is being unloaded.</summary>
    /// <remarks>Stops this source if it is playing the clip, and all one-shots that play it.</remarks>
    internal void StopClip(AudioClip unloaded)
    {
        if (ReferenceEquals(_playback?.Clip, unloaded)) EndClip();
        foreach (var oneShot in _oneShots)
            if (ReferenceEquals(oneShot.Clip, unloaded)) oneShot.MustEnd = true;
    }
}
