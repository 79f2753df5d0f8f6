namespace Kestry.Video;

[Flags]
public enum VideoResourceControlFlags { None = 0, FullscreenButton = 1, SkipButton = 2, PauseButton = 4, Slider = 8 }

public static class ErrorCodes
{
    /// <summary>There is no such track.</summary>
    public const ushort IndexNotFound = 0xFFFF;
}

/// <summary>A film: where it comes from, how it plays, and what a viewer may do meanwhile.</summary>
public class VideoResource : SettingsAsset
{
    public const string ViewCountKeyFormat = "{0}_ViewCount";

    [Authored] private VideoAudioTrackData[] _audioTracks = [];
    [Authored] private ushort _controlledAudioTrackCount = 1;
    [Authored] private VideoClip? _clip = null;
    [Authored] private bool _sendFrameReadyEvents = false, _waitForFirstFrame = true;
    [Authored] private float _playbackSpeed = 1;
    [Authored] private double _startTime = 0;
    [Authored] private VideoTimeSource _timeSource = VideoTimeSource.Audio;
    [Authored] private float _uiControlsHideDelay = 3, _uiControlsShowDelay = 3;

    // ---- The film ----

    [Authored] public VideoSource Source { get; set; } = VideoSource.Clip;
    public VideoClip? Clip { get => GetVideoClip(); set => SetClip(value); }
    [Authored] public string Url { get; set; } = "";
    /// <summary>A sound of its own, for a film that has none.</summary>
    [Authored] public AudioClip? AudioClip { get; set; }
    public VideoAudioTrackData[] AudioTracks => _audioTracks;
    public ushort ControlledAudioTrackCount => _controlledAudioTrackCount;

    // ---- How it plays ----

    [Authored] public VideoAspect AspectRatio { get; set; } = VideoAspect.FitInside;
    [Authored] public bool IsLooping { get; set; }
    [Authored] public bool SkipOnDrop { get; set; }
    /// <summary>Of all frames, and not only of the first.</summary>
    public bool SendFrameReadyEvents => _sendFrameReadyEvents;
    public bool WaitForFirstFrame => _waitForFirstFrame;
    public float PlaybackSpeed => _playbackSpeed;
    /// <summary>In seconds.</summary>
    public double StartTime => _startTime;
    public VideoTimeSource TimeSource => _timeSource;

    // ---- What surrounds it ----

    [Authored] public bool GLClearOnLoad { get; set; } = true;
    [Authored] public Color ClearOnLoadColor { get; set; } = Color.White;
    [Authored] public bool GLClearOnClose { get; set; } = true;
    [Authored] public Color ClearOnCloseColor { get; set; }
    [Authored] public Color BackgroundColor { get; set; }

    // ---- What a viewer may do ----

    [Authored] public VideoResourceControlFlags UIControlsMask { get; set; } = VideoResourceControlFlags.FullscreenButton | VideoResourceControlFlags.SkipButton;
    /// <summary>So often it must have been seen to its end.</summary>
    [Authored] public int ViewsBeforeSkipEnabled { get; set; } = 1;
    /// <summary>Otherwise the buttons come after a tap.</summary>
    [Authored] public bool IsUIVisibleOnPlaybackStart { get; set; }
    /// <summary>In seconds; 0 for never.</summary>
    public float UIControlsHideDelay => _uiControlsHideDelay;
    public float UIControlsShowDelay => _uiControlsShowDelay;

    // Pictures of buttons; where there is none, the button keeps its own.
    [Authored] public Sprite? SkipButtonSprite { get; set; }
    [Authored] public Sprite? SkipButtonSpriteOnPress { get; set; }
    [Authored] public Sprite? PauseButtonSprite { get; set; }
    [Authored] public Sprite? PauseButtonSpriteOnPress { get; set; }
    [Authored] public Sprite? PlayButtonSprite { get; set; }
    [Authored] public Sprite? PlayButtonSpriteOnPress { get; set; }
    [Authored] public Sprite? SliderHandleSprite { get; set; }
    [Authored] public Sprite? SliderBackgroundSprite { get; set; }
    [Authored] public Sprite? SliderFillSprite { get; set; }

    // ---- Its name, and how often it was seen ----

    /// <summary>That of its film, once it has one.</summary>
    public override string Name { get => GetName(); set => SetName(value); }

    public string ViewCountKey => string.Format(ViewCountKeyFormat, Name);
    /// <summary>To its end.</summary>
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

    // ---- Its clip and tracks ----

    protected virtual VideoClip? GetVideoClip() => _clip;

    public void SetClip(VideoClip? clip)
    {
        _clip = clip;
        UpdateAudioTracksData(clip);
    }

    public ushort GetAudioLanguageIndex(string? language) => GetAudioLanguageIndex(Clip, language);

    /// <summary>The last track in that language, or <see cref="ErrorCodes.IndexNotFound"/>.</summary>
    public ushort GetAudioLanguageIndex(VideoClip? clip, string? language)
    {
        if (clip == null || string.IsNullOrEmpty(language)) return ErrorCodes.IndexNotFound;
        for (int i = Math.Min(clip.Tracks.Count, _audioTracks.Length) - 1; i >= 0; i--)
            if (_audioTracks[i].Language.Equals(language, StringComparison.OrdinalIgnoreCase)) return (ushort)i;
        return ErrorCodes.IndexNotFound;
    }

    public static VideoAudioTrackData[] GetAudioTracksData(VideoClip? clip) => clip == null ? [] : [.. clip.Tracks.Select(static (track, i) => new VideoAudioTrackData
    {
        Name = $"Track {i} ({track.Channels} ch, {track.Frequency} Hz) [{track.Language}]",
        Language = track.Language,
        SampleRate = (uint)track.Frequency,
        ChannelCount = (ushort)track.Channels
    })];

    protected override void OnFieldsRestored() => OnClipLoaded(_clip);

    /// <summary>Content need not list what the film says by itself.</summary>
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
