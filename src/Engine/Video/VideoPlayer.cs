namespace Engine;

public enum VideoSource { Clip, Url }

/// <summary>Which clock a film keeps: the loudspeaker's, which goes on while the game's stands still, or the game's.</summary>
public enum VideoTimeSource { Audio, Game }

public enum VideoSoundOutput { AudioSource, Direct }

/// <summary>
/// Shows a film. What happens is told in a later frame step, never within the call that causes it, and always in this order: prepared, started,
/// a frame is ready, and in the end the loop point, or an error in place of all that is still to come.
/// </summary>
public sealed class VideoPlayer : Component
{
    /// <summary>So far, in seconds, the picture may fall behind before frames are left out of a film that would rather show them all.</summary>
    private const double Patience = 0.25;
    /// <summary>Further apart than this, sound and picture are heard to disagree.</summary>
    private const double Drift = 0.1;

    private readonly VideoSound sound = new();
    private readonly VideoPresenter screen;
    private VideoClip? film;
    private FrameReader? reader;
    private object? openFor;                                // the clip or address that is open or being opened
    private int opening;                                    // its number; what older ones bring is thrown away
    private bool wantsToPlay, hasStarted, mustTellStart, mustJump, isJumping, mustTellSeek;
    private double time, lastDsp, askedAt;

    public VideoPlayer() => screen = new VideoPresenter(this);

    // ---- What content and code may set ----

    [Authored] public VideoSource Source { get; set; }
    [Authored] public VideoClip? Clip { get; set; }
    /// <summary>A film file by its full name or as "file://...". Films are not played over a network.</summary>
    [Authored] public string Url { get; set; } = "";
    [Authored] public bool Looping { get; set; }
    /// <summary>Rather leaves out frames than shows them late.</summary>
    [Authored] public bool SkipOnDrop { get; set; }
    /// <summary>Begins with its first frame, however long that takes to prepare, and not where the film would be by then.</summary>
    [Authored] public bool WaitForFirstFrame { get; set; } = true;
    /// <summary>Tells of every frame.</summary>
    [Authored] public bool SendFrameReady { get; set; }
    [Authored] public float Speed { get; set => field = Math.Clamp(value, 0, 8); } = 1;
    [Authored] public VideoTimeSource TimeSource { get; set; }

    public bool CanSetSpeed => true;
    public bool CanSetTime => true;
    public bool CanSetSkip => true;
    public bool CanSetTimeSource => true;

    // ---- What it tells ----

    public event Action<VideoPlayer>? Prepared, Started, FrameDropped, SeekCompleted, LoopPointReached;
    public event Action<VideoPlayer, long>? FrameReady;
    /// <summary>Sound and picture had drifted apart; the time at which they met again.</summary>
    public event Action<VideoPlayer, double>? ClockResynced;
    public event Action<VideoPlayer, string>? Error;

    public bool IsPrepared => reader is not null;
    public bool IsPlaying { get; private set; }
    public bool IsPaused { get; private set; }
    /// <summary>The number of the frame that is shown; -1 before the first one.</summary>
    public long Frame { get; private set; } = -1;
    /// <summary>In seconds. Of an address nobody knows it.</summary>
    public double Length => Source == VideoSource.Clip && Clip != null ? Clip.Length : 0;
    /// <summary>Not of one whose sound is over, or that has none.</summary>
    public bool IsAudible => sound.IsPlaying;
    /// <summary>What is shown. It takes the film's size with the first frame.</summary>
    public Texture Texture { get; } = new();

    /// <summary>In seconds. Setting it, also before the film begins, is followed by <see cref="SeekCompleted"/>.</summary>
    public double Time
    {
        get => time;
        set
        {
            // The film that is still open may not be the one that this is meant for.
            time = Math.Clamp(value, 0, film is not null && Equals(openFor, Wanted) ? film.Length : double.MaxValue);
            mustJump = mustTellSeek = true;
            if (IsPlaying) BeginSound();
        }
    }

    // ---- Where it is seen ----

    [Authored] public VideoRenderMode Mode { get; set; } = VideoRenderMode.MaterialOverride;
    [Authored] public VideoAspect Aspect { get; set; } = VideoAspect.FitInside;
    /// <summary>For its planes.</summary>
    [Authored] public Camera? Camera { get; set; }
    [Authored] public float CameraAlpha { get; set; } = 1;
    [Authored] public RenderTexture? Target { get; set; }
    [Authored] public Renderer? Renderer { get; set; }
    /// <summary>The texture of the renderer's material that the film takes the place of.</summary>
    [Authored] public string Property { get; set; } = "_MainTex";

    /// <summary>What its mode asks for is there. Otherwise only code sees the film, in its <see cref="Texture"/>.</summary>
    public bool HasOutput => Mode switch
    {
        VideoRenderMode.MaterialOverride => Renderer != null,
        VideoRenderMode.RenderTexture => Target != null,
        _ => Camera != null
    };

    // ---- Sound: of the tracks one is heard, the one that was spoken of last ----

    [Authored] public VideoSoundOutput Output { get => sound.Output; set => sound.Output = value; }

    /// <summary>With none the film is silent.</summary>
    [Authored] public ushort ControlledTracks { get; set; } = 1;

    /// <summary>The source's volume, mute, filters and pause then hold for the film, too.</summary>
    public void TrackTarget(int track, AudioSource? source)
    {
        bool isOther = sound.Target != source;
        sound.Target = source;
        Choose(track, isOther);
    }

    /// <summary>For sound that goes out directly.</summary>
    public void TrackVolume(int track, float volume)
    {
        sound.Volume = Math.Clamp(volume, 0, 1);
        Choose(track, false);
    }

    private void Choose(int track, bool isElsewhere)
    {
        bool isOther = sound.Track != track;
        sound.Track = track;
        if (film is { } open && isOther) FrameLoop.Work(() => ReadSound(open, track), read =>
        {
            if (film != open || sound.Track != track) return;
            sound.Open(read);
            if (IsPlaying) BeginSound();
        });
        else if (isElsewhere && IsPlaying) BeginSound();
    }

    private void BeginSound()
    {
        if (ControlledTracks > 0) sound.Begin(time);
    }

    // ---- Its life ----

    public void Prepare()
    {
        if (reader is not null && Equals(openFor, Wanted))
        {
            FrameLoop.Post(() => Guard.Raise(Prepared, this));
            return;
        }
        Close();
        openFor = Wanted;
        var (wanted, from, track, number) = (openFor, time, sound.Track, opening);
        FrameLoop.Work(() => Open(wanted, from, track), opened =>
        {
            if (number == opening) Take(opened.Film, opened.Reader, opened.Sound);
            else opened.Reader.Dispose();
        }, error =>
        {
            if (number == opening) Fail(error.Message);
        });
    }

    /// <summary>Prepares first if need be; after a pause it goes on.</summary>
    public void Play()
    {
        if (!IsActiveAndEnabled)
        {
            Log.Warning($"The film on \"{Name}\" was told to play while it is switched off; it does not play", this);
            return;
        }
        if (openFor is null || !Equals(openFor, Wanted)) Prepare();             // where there is no film, it says so
        if (!wantsToPlay) askedAt = AudioClock.Dsp;
        wantsToPlay = true;
        if (IsPrepared && !IsPlaying) Begin();
    }

    /// <summary>The frame stays.</summary>
    public void Pause()
    {
        if (!wantsToPlay) return;
        wantsToPlay = IsPlaying = false;
        IsPaused = true;
        sound.End();
    }

    /// <summary>Back to the start, and nothing is told.</summary>
    public void Stop()
    {
        Close();
        time = 0;
    }

    protected internal override void OnDisabled() => Stop();

    protected internal override void OnDestroyed() => Objects.DestroyNow(Texture);

    private object? Wanted => Source == VideoSource.Clip ? Clip : Url;

    /// <summary>On another thread: the film with its first frame and its sound.</summary>
    private static (VideoClip Film, FrameReader Reader, AudioClip? Sound) Open(object? wanted, double from, int track)
    {
        var film = wanted switch
        {
            VideoClip clip => clip,
            string { Length: > 0 } url => new VideoClip(FileOf(url)),
            _ => throw new InvalidDataException("there is no film to show")
        };
        var reader = new FrameReader(film);
        reader.Begin((int)Math.Min(from * film.FrameRate, film.FrameCount - 1));
        reader.Wait();
        return (film, reader, ReadSound(film, track));
    }

    private static string FileOf(string url) =>
        !Uri.TryCreate(url, UriKind.Absolute, out var address) ? url
        : address.IsFile ? address.LocalPath
        : throw new InvalidDataException($"{url} is no file, and films are not played over a network");

    private static AudioClip? ReadSound(VideoClip film, int track) => track < film.Tracks.Count ? film.ReadSound(film.Tracks[track]) : null;

    private void Take(VideoClip opened, FrameReader itsReader, AudioClip? itsSound)
    {
        (film, reader) = (opened, itsReader);
        time = Math.Min(time, film.Length);
        mustJump = true;
        sound.Open(itsSound);
        Guard.Raise(Prepared, this);
        if (wantsToPlay && !IsPlaying && reader is not null) Begin();
    }

    private void Begin()
    {
        if (!hasStarted && !WaitForFirstFrame) time += (AudioClock.Dsp - askedAt) * Speed;
        if (time >= film!.Length && !IsPaused) (time, mustJump) = (0, true);           // one that was wound there is over
        mustTellStart = !hasStarted || !IsPaused;
        hasStarted = IsPlaying = true;
        IsPaused = false;
        lastDsp = AudioClock.Dsp;
        BeginSound();
    }

    private void Fail(string why)
    {
        Log.Warning($"The film on \"{Name}\" cannot be shown: {why}", this);
        Close();
        Guard.Raise(Error, this, why);
    }

    private void Close()
    {
        opening++;
        openFor = null;
        sound.Open(null);
        reader?.Dispose();
        screen.Hide();
        (film, reader, Frame) = (null, null, -1);
        IsPlaying = IsPaused = wantsToPlay = hasStarted = mustTellStart = mustTellSeek = false;
    }

    // ---- Each frame of the game; whoever is told something may stop or destroy the player ----

    protected internal override void Update()
    {
        if (reader is null || !hasStarted) return;
        if (mustTellStart)
        {
            mustTellStart = false;
            Guard.Raise(Started, this);
        }
        if (IsPlaying) Advance();
        if (reader is not null) ShowWhatIsDue(reader, film!);
        if (Frame >= 0) screen.Refresh();
        if (IsPlaying && time >= film!.Length) ReachEnd();
    }

    private void Advance()
    {
        double now = AudioClock.Dsp, passed = TimeSource == VideoTimeSource.Audio ? now - lastDsp : Clock.Delta;
        lastDsp = now;
        time += passed * Speed;
        sound.Refresh(TimeSource == VideoTimeSource.Audio || Clock.UsesUnscaledTime ? Speed : Speed * Clock.TimeScale);
        if (!sound.IsPlaying) return;
        if (TimeSource == VideoTimeSource.Audio) time = sound.Time;
        else if (Math.Abs(sound.Time - time) > Drift)
        {
            BeginSound();
            Guard.Raise(ClockResynced, this, time);
        }
    }

    private void ShowWhatIsDue(FrameReader ahead, VideoClip shown)
    {
        if (FrameLoop.WaitsForWork) ahead.Wait();
        if (!ahead.IsReady) return;
        int due = (int)Math.Min(time * shown.FrameRate + 1e-6, shown.FrameCount - 1);
        if (mustJump)
        {
            (mustJump, isJumping) = (false, true);           // once: until that frame is read, a slow game is past it
            if (ahead.Frame != due)
            {
                ahead.Begin(due);
                return;
            }
        }
        if (ahead.Frame > due || ahead.Frame == Frame && !isJumping) return;

        CopyToTexture(ahead.Pixels, shown);
        screen.Show();
        bool isFirst = Frame < 0;
        Frame = ahead.Frame;
        isJumping = false;
        int next = due - Frame > (SkipOnDrop ? 0 : Patience * shown.FrameRate) ? due + 1 : (int)Frame + 1;
        int dropped = next - (int)Frame - 1;
        if (next < shown.FrameCount) ahead.Begin(next);

        for (; dropped > 0; dropped--) Guard.Raise(FrameDropped, this);
        if (isFirst || SendFrameReady) Guard.Raise(FrameReady, this, Frame);
        if (!mustTellSeek) return;
        mustTellSeek = false;
        Guard.Raise(SeekCompleted, this);
    }

    private void CopyToTexture(Color32[] pixels, VideoClip shown)
    {
        if ((Texture.Width, Texture.Height) != (shown.Width, shown.Height)) Texture.Resize(shown.Width, shown.Height);
        var into = Texture.Pixels;
        for (int row = 0; row < shown.Height; row++)
            pixels.AsSpan(row * shown.Width, shown.Width).CopyTo(into[((shown.Height - 1 - row) * shown.Width)..]);
        Texture.Apply();
    }

    private void ReachEnd()
    {
        if (Looping)
        {
            (time, mustJump) = (0, true);
            BeginSound();
        }
        else
        {
            IsPlaying = wantsToPlay = false;
            sound.End();
        }
        Guard.Raise(LoopPointReached, this);
    }
}
