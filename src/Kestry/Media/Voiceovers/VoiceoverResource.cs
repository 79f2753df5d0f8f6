using Kestry.Core;
using Kestry.Localization;

namespace Kestry.Voiceovers;

public enum VoiceoverInterruptPriority { VeryLow = -2000, Low = -1000, Default = 0, Medium = 0, High = 1000, VeryHigh = 2000 }

/// <summary>A line that can be said: where its sound comes from, and what it does when others speak.</summary>
#pragma warning disable CS0660, CS0661 // as a key an asset stands for itself alone
public abstract class VoiceoverResource : SettingsAsset
#pragma warning restore CS0660, CS0661
{
    [Authored] private float _delayDuration, _disableDuration, _postPlaybackDelayDuration, _playbackDuration;
    [Authored] private bool _isForced, _isQueueable;
    [Authored] private VoiceoverInterruptPriority _priority;
    [Authored] private string _localeOverride = "";

    /// <summary>By which it is looked up and recognised: that of its file.</summary>
    public string ResourceName { get => Name; set => Name = value; }

    public virtual VoiceoverInterruptPriority Priority { get => _priority; set => _priority = value; }
    /// <summary>Of whatever priority the line is that is being said, this one cuts it short.</summary>
    public virtual bool IsForced { get => _isForced; set => _isForced = value; }
    /// <summary>Rather waits its turn.</summary>
    public virtual bool IsQueueable { get => _isQueueable; set => _isQueueable = value; }

    /// <summary>In seconds, from the request until it may begin.</summary>
    public virtual float DelayDuration { get => _delayDuration; set => _delayDuration = value; }
    /// <summary>For so many seconds after it has been said, nobody hears it again.</summary>
    public virtual float DisableDuration { get => _disableDuration; set => _disableDuration = value; }
    /// <summary>Quiet seconds after it.</summary>
    public virtual float PostPlaybackDelayDuration { get => _postPlaybackDelayDuration; set => _postPlaybackDelayDuration = value; }
    /// <summary>In seconds; unless it is set, as long as its sound.</summary>
    public virtual float PlaybackDuration { get => GetPlaybackDuration(); set => _playbackDuration = value; }

    /// <summary>A language that is tried, too, and preferred.</summary>
    public string LocaleOverride { get => _localeOverride; set => _localeOverride = value; }

    /// <summary>Loaded now if need be; none when there is none.</summary>
    public virtual AudioClip? AudioClip => GetAudioClip();

    /// <summary>
    /// Whether both are the same line to a listener. Which clip they happen to have loaded doesn't matter: a line that was said must be
    /// recognised when it is asked for again.
    /// </summary>
    public virtual bool Equals(VoiceoverResource? other) =>
        other is not null && Name == other.Name && DelayDuration == other.DelayDuration && DisableDuration == other.DisableDuration
        && IsQueueable == other.IsQueueable && Priority == other.Priority;

    /// <summary>Whoever hears of a line is handed a copy, and knows it again.</summary>
    public static bool operator ==(VoiceoverResource? a, VoiceoverResource? b) => IsMissing(a) ? IsMissing(b) : !IsMissing(b) && a.Equals(b);
    public static bool operator !=(VoiceoverResource? a, VoiceoverResource? b) => !(a == b);

    /// <summary>As if it had never been said.</summary>
    public virtual void Reset() { }

    public abstract void OnStarted();
    public abstract void OnEnded();
    protected abstract AudioClip? GetAudioClip();

    protected virtual float GetPlaybackDuration()
    {
        if (_playbackDuration == 0 && GetAudioClip() is { } clip) _playbackDuration = clip.Length;
        return _playbackDuration;
    }

    /// <summary>The tag of the player's language; empty when nobody knows it.</summary>
    protected static string ActiveLocaleID => CoreServices.Get<ILocalizationService>()?.Locale?.ID ?? "";
}
