namespace Engine;

public enum VideoSource { Clip, Url }

/// <summary>
/// The clock of a video: the audio clock, which continues while the game is paused, or the game clock.
/// </summary>
public enum VideoTimeSource { Audio, Game }

public enum VideoSoundOutput { AudioSource, Direct }

/// <summary>Plays a video. Events are raised in a later frame, never within the call that causes them.</summary>
/// <remarks>
/// The order of the events is always <see cref="Prepared"/>, <see cref="Started"/>, <see cref="FrameReady"/>, and
/// <see cref="LoopPointReached"/> at the end. After an <see cref="Error"/>, none of the others follows.
/// </remarks>
public sealed class VideoPlayer : Component
{
    /// <summary>
    /// A video that is late by more than this number of seconds drops frames, even if <see cref="SkipOnDrop"/> is
    /// false.
    /// </summary>
    private const double MaxDelay = 0.25;
    /// <summary>
    /// Maximum difference between sound and picture, in seconds. A larger one would be noticeable, so the sound is then
    /// moved to the time of the picture.
    /// </summary>
    private const double MaxDrift = 0.1;

    private readonly VideoSound _sound = new();
    private readonly VideoPresenter _presenter;
    private VideoClip? _openClip;
    private FrameReader? _reader;
    private object? _openSource;                            // the clip or URL that is open or being opened
    // Number of the last attempt to open a video; results of older attempts are discarded.
    private int _requestId;
    private bool _wantsToPlay, _hasStarted, _isStartEventPending, _isSeekPending, _isSeeking, _isSeekEventPending;
    private double _time, _lastDsp, _playCallTime;

    public VideoPlayer() => _presenter = new VideoPresenter(this);

    // ---- Settings ----

    [Authored] public VideoSource Source { get; set; }
    [Authored] public VideoClip? Clip { get; set; }
    /// <summary>The path of a video file, or its "file://" URL. Videos can't be played over a network.</summary>
    [Authored] public string Url { get; set; } = "";
    [Authored] public bool Looping { get; set; }
    /// <summary>True if a late video drops frames to catch up, instead of showing all of them.</summary>
    [Authored] public bool SkipOnDrop { get; set; }
    /// <summary>
    /// True if playback always begins with the first frame. If false, the video skips the time that has passed since
    /// <see cref="Play"/> was called.
    /// </summary>
    [Authored] public bool WaitForFirstFrame { get; set; } = true;
    /// <summary>True if <see cref="FrameReady"/> is raised for every frame, and not only for the first one.</summary>
    [Authored] public bool SendFrameReady { get; set; }
    [Authored] public float Speed { get; set => field = Math.Clamp(value, 0, 8); } = 1;
    [Authored] public VideoTimeSource TimeSource { get; set; }

    public bool CanSetSpeed => true;
    public bool CanSetTime => true;
    public bool CanSetSkip => true;
    public bool CanSetTimeSource => true;

    // ---- Events ----

    public event Action<VideoPlayer>? Prepared, Started, FrameDropped, SeekCompleted, LoopPointReached;
    public event Action<VideoPlayer, long>? FrameReady;
    /// <summary>
    /// Raised after sound and picture have been synchronized again, with the current time of the video.
    /// </summary>
    public event Action<VideoPlayer, double>? ClockResynced;
    public event Action<VideoPlayer, string>? Error;

    public bool IsPrepared => _reader is not null;
    public bool IsPlaying { get; private set; }
    public bool IsPaused { get; private set; }
    /// <summary>The index of the visible frame, or -1 before the first one.</summary>
    public long Frame { get; private set; } = -1;
    /// <summary>In seconds. 0 if the video is played from a URL, because its length is unknown.</summary>
    public double Length => Source == VideoSource.Clip && Clip != null ? Clip.Length : 0;
    /// <summary>True while the sound is playing. It may end before the video does.</summary>
    public bool IsAudible => _sound.IsPlaying;
    /// <summary>Contains the visible frame.</summary>
    /// <remarks>The texture is resized to the size of the video when the first frame is shown.</remarks>
    public Texture Texture { get; } = new();

    /// <summary>
    /// The current position in seconds. Can also be set before playback begins. If the video is already prepared,
    /// <see cref="SeekCompleted"/> is raised when the new position is visible.
    /// </summary>
    public double Time
    {
        get => _time;
        set
        {
            // If another video has been selected, its length is not known yet, so the time can't be limited.
            bool isOpen = _openClip is not null && Equals(_openSource, SelectedSource);
            _time = Math.Clamp(value, 0, isOpen ? _openClip!.Length : double.MaxValue);
            _isSeekPending = _isSeekEventPending = true;
            if (IsPlaying) BeginSound();
        }
    }

    // ---- Output ----

    [Authored] public VideoRenderMode Mode { get; set; } = VideoRenderMode.MaterialOverride;
    [Authored] public VideoAspect Aspect { get; set; } = VideoAspect.FitInside;
    /// <summary>
    /// The camera that shows the video if the mode is <see cref="VideoRenderMode.CameraFarPlane"/> or
    /// <see cref="VideoRenderMode.CameraNearPlane"/>.
    /// </summary>
    [Authored] public Camera? Camera { get; set; }
    [Authored] public float CameraAlpha { get; set; } = 1;
    [Authored] public RenderTexture? Target { get; set; }
    [Authored] public Renderer? Renderer { get; set; }
    /// <summary>The texture property of the renderer's material that is replaced by the video.</summary>
    [Authored] public string Property { get; set; } = "_MainTex";

    /// <summary>True if the target for the current mode is set.</summary>
    /// <remarks>Otherwise the video is not visible, but its frames are still available as a texture.</remarks>
    public bool HasOutput => Mode switch
    {
        VideoRenderMode.MaterialOverride => Renderer != null,
        VideoRenderMode.RenderTexture => Target != null,
        _ => Camera != null
    };

    // ---- Sound: only the track that was set last is played ----

    [Authored] public VideoSoundOutput Output { get => _sound.Output; set => _sound.Output = value; }

    /// <summary>If this is 0, the video is silent.</summary>
    /// <remarks>With any other value, its sound is played: the exact number makes no difference.</remarks>
    [Authored] public ushort ControlledTracks { get; set; } = 1;

    /// <summary>Selects a track, and plays it through an audio source.</summary>
    /// <remarks>
    /// The volume, mute setting and filters of the audio source apply to the sound of the video. Pausing the source
    /// pauses this sound.
    /// </remarks>
    public void TrackTarget(int track, AudioSource? source)
    {
        bool hasNewTarget = _sound.Target != source;
        _sound.Target = source;
        SelectTrack(track, hasNewTarget);
    }

    /// <summary>Selects a track and sets its volume.</summary>
    /// <remarks>The volume has no effect on a track that is played through an audio source.</remarks>
    public void TrackVolume(int track, float volume)
    {
        _sound.Volume = Math.Clamp(volume, 0, 1);
        SelectTrack(track, false);
    }

    private void SelectTrack(int track, bool hasNewTarget)
    {
        bool hasNewTrack = _sound.Track != track;
        _sound.Track = track;
        if (_openClip is { } clip && hasNewTrack) FrameLoop.Work(() => ReadSound(clip, track), read =>
        {
            if (_openClip != clip || _sound.Track != track) return;
            _sound.Open(read);
            if (IsPlaying) BeginSound();
        });
        else if (hasNewTarget && IsPlaying) BeginSound();
    }

    private void BeginSound()
    {
        if (ControlledTracks > 0) _sound.Begin(_time);
    }

    // ---- Playback ----

    public void Prepare()
    {
        if (_reader is not null && Equals(_openSource, SelectedSource))
        {
            FrameLoop.Post(() => Guard.Raise(Prepared, this));
            return;
        }
        Close();
        _openSource = SelectedSource;
        var (source, startTime, track, id) = (_openSource, _time, _sound.Track, _requestId);
        FrameLoop.Work(() => Open(source, startTime, track), opened =>
        {
            if (id == _requestId) OnOpened(opened.Clip, opened.Reader, opened.Sound);
            else opened.Reader.Dispose();
        }, error =>
        {
            if (id == _requestId) Fail(error.Message);
        });
    }

    /// <summary>Starts the video, or continues it after a pause. Prepares it first if necessary.</summary>
    public void Play()
    {
        if (!IsActiveAndEnabled)
        {
            Log.Warning($"VideoPlayer \"{Name}\" is disabled, so it plays nothing; enable it first", this);
            return;
        }
        // Raises the event Error if no video is set.
        if (_openSource is null || !Equals(_openSource, SelectedSource)) Prepare();
        if (!_wantsToPlay) _playCallTime = AudioClock.Dsp;
        _wantsToPlay = true;
        if (IsPrepared && !IsPlaying) Begin();
    }

    /// <summary>Pauses the video. The current frame stays visible.</summary>
    public void Pause()
    {
        if (!_wantsToPlay) return;
        _wantsToPlay = IsPlaying = false;
        IsPaused = true;
        _sound.End();
    }

    /// <summary>Stops the video and returns to its start, without raising an event.</summary>
    public void Stop()
    {
        Close();
        _time = 0;
    }

    protected internal override void OnDisabled() => Stop();

    protected internal override void OnDestroyed() => Objects.DestroyNow(Texture);

    private object? SelectedSource => Source == VideoSource.Clip ? Clip : Url;

    /// <summary>Opens a video with its first frame and its sound. Runs on another thread.</summary>
    private static (VideoClip Clip, FrameReader Reader, AudioClip? Sound) Open(
        object? source, double startTime, int track)
    {
        var clip = source switch
        {
            VideoClip video => video,
            string { Length: > 0 } url => new VideoClip(PathOf(url)),
            _ => throw new InvalidDataException("no video is set")
        };
        var reader = new FrameReader(clip);
        reader.Begin((int)Math.Min(startTime * clip.FrameRate, clip.FrameCount - 1));
        reader.Wait();
        return (clip, reader, ReadSound(clip, track));
    }

    private static string PathOf(string url) =>
        !Uri.TryCreate(url, UriKind.Absolute, out var address) ? url
        : address.IsFile ? address.LocalPath
        : throw new InvalidDataException($"{url} is not a local file, and videos can't be played over a network");

    private static AudioClip? ReadSound(VideoClip clip, int track) =>
        track < clip.Tracks.Count ? clip.ReadSound(clip.Tracks[track]) : null;

    private void OnOpened(VideoClip opened, FrameReader openedReader, AudioClip? openedSound)
    {
        (_openClip, _reader) = (opened, openedReader);
        _time = Math.Min(_time, _openClip.Length);
        _isSeekPending = true;
        _sound.Open(openedSound);
        Guard.Raise(Prepared, this);
        if (_wantsToPlay && !IsPlaying && _reader is not null) Begin();
    }

    private void Begin()
    {
        if (!_hasStarted && !WaitForFirstFrame) _time += (AudioClock.Dsp - _playCallTime) * Speed;
        // A finished video is played again from the beginning. But if the position was set to the end during a pause,
        // the video ends when it is resumed.
        if (_time >= _openClip!.Length && !IsPaused) (_time, _isSeekPending) = (0, true);
        _isStartEventPending = !_hasStarted || !IsPaused;
        _hasStarted = IsPlaying = true;
        IsPaused = false;
        _lastDsp = AudioClock.Dsp;
        BeginSound();
    }

    private void Fail(string reason)
    {
        Log.Warning($"VideoPlayer \"{Name}\" can't play its video: {reason}", this);
        Close();
        Guard.Raise(Error, this, reason);
    }

    private void Close()
    {
        _requestId++;
        _openSource = null;
        _sound.Open(null);
        _reader?.Dispose();
        _presenter.Hide();
        (_openClip, _reader, Frame) = (null, null, -1);
        IsPlaying = IsPaused = _wantsToPlay = _hasStarted = _isStartEventPending = _isSeekEventPending = false;
    }

    // ---- Updates; event handlers may stop or destroy the player ----

    protected internal override void Update()
    {
        if (_reader is null || !_hasStarted) return;
        if (_isStartEventPending)
        {
            _isStartEventPending = false;
            Guard.Raise(Started, this);
        }
        if (IsPlaying) Advance();
        if (_reader is not null) ShowDueFrame(_reader, _openClip!);
        if (Frame >= 0) _presenter.Refresh();
        if (IsPlaying && _time >= _openClip!.Length) ReachEnd();
    }

    private void Advance()
    {
        double now = AudioClock.Dsp, passed = TimeSource == VideoTimeSource.Audio ? now - _lastDsp : Clock.Delta;
        _lastDsp = now;
        _time += passed * Speed;
        _sound.Refresh(TimeSource == VideoTimeSource.Audio || Clock.UsesUnscaledTime ? Speed : Speed * Clock.TimeScale);
        if (!_sound.IsPlaying) return;
        if (TimeSource == VideoTimeSource.Audio) _time = _sound.Time;
        else if (Math.Abs(_sound.Time - _time) > MaxDrift)
        {
            BeginSound();
            Guard.Raise(ClockResynced, this, _time);
        }
    }

    private void ShowDueFrame(FrameReader frameReader, VideoClip clip)
    {
        if (FrameLoop.WaitsForWork) frameReader.Wait();
        if (!frameReader.IsReady) return;
        int due = (int)Math.Min(_time * clip.FrameRate + 1e-6, clip.FrameCount - 1);
        if (_isSeekPending)
        {
            // Seek only once. On a slow machine, another frame is already due when this one has been decoded, so the
            // video would seek again and again.
            (_isSeekPending, _isSeeking) = (false, true);
            if (frameReader.Frame != due)
            {
                frameReader.Begin(due);
                return;
            }
        }
        if (frameReader.Frame > due || frameReader.Frame == Frame && !_isSeeking) return;

        CopyToTexture(frameReader.Pixels, clip);
        _presenter.Show();
        bool isFirst = Frame < 0;
        Frame = frameReader.Frame;
        _isSeeking = false;
        int next = due - Frame > (SkipOnDrop ? 0 : MaxDelay * clip.FrameRate) ? due + 1 : (int)Frame + 1;
        int dropped = next - (int)Frame - 1;
        if (next < clip.FrameCount) frameReader.Begin(next);

        for (; dropped > 0; dropped--) Guard.Raise(FrameDropped, this);
        if (isFirst || SendFrameReady) Guard.Raise(FrameReady, this, Frame);
        if (!_isSeekEventPending) return;
        _isSeekEventPending = false;
        Guard.Raise(SeekCompleted, this);
    }

    private void CopyToTexture(Color32[] pixels, VideoClip clip)
    {
        if ((Texture.Width, Texture.Height) != (clip.Width, clip.Height)) Texture.Resize(clip.Width, clip.Height);
        var target = Texture.Pixels;
        for (int row = 0; row < clip.Height; row++)
            pixels.AsSpan(row * clip.Width, clip.Width).CopyTo(target[((clip.Height - 1 - row) * clip.Width)..]);
        Texture.Apply();
    }

    private void ReachEnd()
    {
        if (Looping)
        {
            (_time, _isSeekPending) = (0, true);
            BeginSound();
        }
        else
        {
            IsPlaying = _wantsToPlay = false;
            _sound.End();
        }
        Guard.Raise(LoopPointReached, this);
    }
}
