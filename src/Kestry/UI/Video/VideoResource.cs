namespace Kestry.Video;

/// <summary>
/// The <c>FullscreenButton</c> is invisible and fills the screen, so that a tap beside the other controls skips the
/// video.
/// </summary>
[Flags]
public enum VideoResourceControlFlags { None = 0, FullscreenButton = 1, SkipButton = 2, PauseButton = 4, Slider = 8 }

public static class ErrorCodes
{
    /// <summary>Returned if there is no matching track.</summary>
    public const ushort IndexNotFound = 0xFFFF;
}

/// <summary>A video: its source, how it is played, and which controls the viewer has.</summary>
public class VideoResource : SettingsAsset
{
    public const string ViewCountKeyFormat = "{0}_ViewCount";

    [Authored] private VideoAudioTrackData[] _audioTracks = [];
    /// <summary>With 0, the video is silent. All other numbers have the same effect.</summary>
    [Authored] private ushort _controlledAudioTrackCount = 1;
    [Authored] private VideoClip? _clip = null;
    [Authored] private bool _sendFrameReadyEvents = false, _waitForFirstFrame = true;
    [Authored] private float _playbackSpeed = 1;
    [Authored] private double _startTime = 0;
    [Authored] private VideoTimeSource _timeSource = VideoTimeSource.Audio;
    [Authored] private float _uiControlsHideDelay = 3, _uiControlsShowDelay = 3;

    // ---- Source ----

    [Authored] public VideoSource Source { get; set; } = VideoSource.Clip;
    public VideoClip? Clip { get => GetVideoClip(); set => SetClip(value); }
    [Authored] public string Url { get; set; } = "";
    /// <summary>A separate soundtrack, for a video without sound.</summary>
    [Authored] public AudioClip? AudioClip { get; set; }
    public VideoAudioTrackData[] AudioTracks => _audioTracks;
    public ushort ControlledAudioTrackCount => _controlledAudioTrackCount;

    // ---- Playback: explained at the properties of VideoPlayer with similar names ----

    [Authored] public VideoAspect AspectRatio { get; set; } = VideoAspect.FitInside;
    [Authored] public bool IsLooping { get; set; }
    [Authored] public bool SkipOnDrop { get; set; }
    /// <summary>If true, an event is raised for every frame, not only for the first one.</summary>
    public bool SendFrameReadyEvents => _sendFrameReadyEvents;
    public bool WaitForFirstFrame => _waitForFirstFrame;
    public float PlaybackSpeed => _playbackSpeed;
    /// <summary>In seconds.</summary>
    public double StartTime => _startTime;
    public VideoTimeSource TimeSource => _timeSource;

    // ---- Background ----

    // VideoView fills the screen with a colour when it opens and closes, VideoPlayerView during the video.
    [Authored] public bool GLClearOnLoad { get; set; } = true;
    [Authored] public Color ClearOnLoadColor { get; set; } = Color.White;
    [Authored] public bool GLClearOnClose { get; set; } = true;
    [Authored] public Color ClearOnCloseColor { get; set; }
    [Authored] public Color BackgroundColor { get; set; }

    // ---- Controls ----

    [Authored] public VideoResourceControlFlags UIControlsMask { get; set; } = VideoResourceControlFlags.FullscreenButton | VideoResourceControlFlags.SkipButton;
    /// <summary>How often the video must have been watched to the end before it can be skipped.</summary>
    [Authored] public int ViewsBeforeSkipEnabled { get; set; } = 1;
    /// <summary>If false, the controls only appear after a tap.</summary>
    [Authored] public bool IsUIVisibleOnPlaybackStart { get; set; }
    /// <summary>In seconds. With 0, the controls are never hidden.</summary>
    public float UIControlsHideDelay => _uiControlsHideDelay;
    /// <summary>Seconds until the controls appear, if <see cref="IsUIVisibleOnPlaybackStart"/> is true.</summary>
    public float UIControlsShowDelay => _uiControlsShowDelay;

    // Sprites of the controls. If one is null, the control keeps its own sprite.
    [Authored] public Sprite? SkipButtonSprite { get; set; }
    [Authored] public Sprite? SkipButtonSpriteOnPress { get; set; }
    [Authored] public Sprite? PauseButtonSprite { get; set; }
    [Authored] public Sprite? PauseButtonSpriteOnPress { get; set; }
    [Authored] public Sprite? PlayButtonSprite { get; set; }
    [Authored] public Sprite? PlayButtonSpriteOnPress { get; set; }
    [Authored] public Sprite? SliderHandleSprite { get; set; }
    [Authored] public Sprite? SliderBackgroundSprite { get; set; }
    [Authored] public Sprite? SliderFillSprite { get; set; }

    // ---- Name and view count ----

    /// <summary>The name of the video clip or, if there is none, of this asset.</summary>
    public override string Name { get => GetName(); set => SetName(value); }

    public string ViewCountKey => string.Format(ViewCountKeyFormat, Name);
    /// <summary>How often the video was watched to the end.</summary>
    public int ViewCount { get => GetViewCount(0); set => SetViewCount(value); }
    public bool IsSkippable => ViewCount >= ViewsBeforeSkipEnabled;

    public string GetName() => _clip != null ? _clip.Name : base.Name;

    public void SetName(string name)
    {
        base.Name = name;
        if (_clip != null) _clip.Name = name;
    }

    public int GetViewCount(int defaultValue) => Preferences.GetInt(ViewCountKey, defaultValue);

    public void SetViewCount(int count)
    {
        Preferences.Set(ViewCountKey, count);
        Preferences.Save();
    }

    // ---- Clip and audio tracks ----

    protected virtual VideoClip? GetVideoClip() => _clip;

    public void SetClip(VideoClip? clip)
    {
        _clip = clip;
        UpdateAudioTracksData(clip);
    }

    public ushort GetAudioLanguageIndex(string? language) => GetAudioLanguageIndex(Clip, language);

    /// <summary>
    /// Returns the last audio track in a language, or <see cref="ErrorCodes.IndexNotFound"/> if there is none.
    /// </summary>
    public ushort GetAudioLanguageIndex(VideoClip? clip, string? language)
    {
        if (clip == null || string.IsNullOrEmpty(language)) return ErrorCodes.IndexNotFound;
        for (int i = Math.Min(clip.Tracks.Count, _audioTracks.Length) - 1; i >= 0; i--)
            if (_audioTracks[i].Language.Equals(language, StringComparison.OrdinalIgnoreCase)) return (ushort)i;
        return ErrorCodes.IndexNotFound;
    }

    public static VideoAudioTrackData[] GetAudioTracksData(VideoClip? clip) =>
        clip == null ? [] : [.. clip.Tracks.Select(static (track, i) => new VideoAudioTrackData
    {
        Name = $"Track {i} ({track.Channels} ch, {track.Frequency} Hz) [{track.Language}]",
        Language = track.Language,
        SampleRate = (uint)track.Frequency,
        ChannelCount = (ushort)track.Channels
    })];

    protected override void OnFieldsRestored() => OnClipLoaded(_clip);

    /// <summary>Reads the list of audio tracks from the clip.</summary>
    /// <remarks>Keeps the list that a content file has set, if there is one.</remarks>
    protected void OnClipLoaded(VideoClip? clip)
    {
        if (clip != null && _audioTracks.Length == 0) UpdateAudioTracksData(clip);
    }

    private void UpdateAudioTracksData(VideoClip? clip)
    {
        _audioTracks = GetAudioTracksData(clip);
        _controlledAudioTrackCount = (ushort)_audioTracks.Length;
    }
}
