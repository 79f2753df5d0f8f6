namespace Kestry.Video;

/// <summary>The properties of an audio track in a video file, and the settings with which it is played.</summary>
[Known]
public sealed class VideoAudioTrackData
{
    [Authored] public string Name { get; set; } = "";
    [Authored] public bool IsEnabled { get; set; } = true;
    [Authored] public bool IsMuted { get; set; }
    [Authored] public float Volume { get; set; } = 1;
    /// <summary>The three-letter code in the video file.</summary>
    [Authored] public string Language { get; set; } = "";
    /// <summary>In Hz.</summary>
    [Authored] public uint SampleRate { get; set; }
    [Authored] public ushort ChannelCount { get; set; }

    public override string ToString() =>
        $"{nameof(VideoAudioTrackData)} (ChannelCount=\"{ChannelCount}\", IsEnabled=\"{IsEnabled}\", IsMuted=\"{IsMuted}\", Language=\"{Language}\", Name=\"{Name}\", SampleRate=\"{SampleRate}\", Volume=\"{Volume}\")";
}
