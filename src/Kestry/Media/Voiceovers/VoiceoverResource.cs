using Kestry.Core;
using Kestry.Localization;

namespace Kestry.Voiceovers;

public enum VoiceoverInterruptPriority
{
    VeryLow = -2000,
    Low = -1000,
    Default = 0,
    Medium = 0,
    High = 1000,
    VeryHigh = 2000
}

/// <summary>Base class of voiceovers.</summary>
/// <remarks>Determines where the clip is loaded from, and how the voiceover behaves while others are playing.</remarks>
// Equals(object) and GetHashCode are not overridden, because dictionaries have to compare these assets by reference.
#pragma warning disable CS0660, CS0661
public abstract class VoiceoverResource : SettingsAsset
#pragma warning restore CS0660, CS0661
{
    [Authored] private float _delayDuration, _disableDuration, _postPlaybackDelayDuration, _playbackDuration;
    [Authored] private bool _isForced, _isQueueable;
    [Authored] private VoiceoverInterruptPriority _priority;
    [Authored] private string _localeOverride = "";

    /// <summary>The name of the asset's file. Voiceovers are found and compared by this name.</summary>
    public string ResourceName { get => Name; set => Name = value; }

    public virtual VoiceoverInterruptPriority Priority { get => _priority; set => _priority = value; }
    /// <summary>Interrupts the current voiceover, even if that one has a higher priority.</summary>
    /// <remarks>Ignored if <see cref="IsQueueable"/> is set.</remarks>
    public virtual bool IsForced { get => _isForced; set => _isForced = value; }
    /// <summary>Waits until the current voiceover has ended, instead of interrupting it or being ignored.</summary>
    public virtual bool IsQueueable { get => _isQueueable; set => _isQueueable = value; }

    /// <summary>Seconds between the request and the earliest possible start.</summary>
    public virtual float DelayDuration { get => _delayDuration; set => _delayDuration = value; }
    /// <summary>Seconds after the end during which the voiceover can't be repeated.</summary>
    public virtual float DisableDuration { get => _disableDuration; set => _disableDuration = value; }

    /// <summary>Seconds after the end of this voiceover during which only queued voiceovers can start.</summary>
    public virtual float PostPlaybackDelayDuration
    {
        get => _postPlaybackDelayDuration;
        set => _postPlaybackDelayDuration = value;
    }

    /// <summary>In seconds. Defaults to the length of the clip.</summary>
    public virtual float PlaybackDuration { get => GetPlaybackDuration(); set => _playbackDuration = value; }

    /// <summary>ID of a language that is preferred to the player's language. Empty for none.</summary>
    public string LocaleOverride { get => _localeOverride; set => _localeOverride = value; }

    /// <summary>Loads the clip if necessary. Null if there is none.</summary>
    public virtual AudioClip? AudioClip => GetAudioClip();

    /// <summary>
    /// Compares the names and settings, but not the loaded clips: a voiceover that was played must be recognised when
    /// it is requested again.
    /// </summary>
    public virtual bool Equals(VoiceoverResource? other)
    {
        if (other is null || Name != other.Name) return false;
        if (DelayDuration != other.DelayDuration || DisableDuration != other.DisableDuration) return false;
        return IsQueueable == other.IsQueueable && Priority == other.Priority;
    }

    /// <summary>Compares by value, because callbacks receive a copy of the voiceover that was requested.</summary>
    public static bool operator ==(VoiceoverResource? a, VoiceoverResource? b) =>
        IsMissing(a) ? IsMissing(b) : !IsMissing(b) && a.Equals(b);
    public static bool operator !=(VoiceoverResource? a, VoiceoverResource? b) => !(a == b);

    /// <summary>Forgets which voiceovers have been played.</summary>
    public virtual void Reset() { }

    public abstract void OnStarted();
    public abstract void OnEnded();
    protected abstract AudioClip? GetAudioClip();

    protected virtual float GetPlaybackDuration()
    {
        if (_playbackDuration == 0 && GetAudioClip() is { } clip) _playbackDuration = clip.Length;
        return _playbackDuration;
    }

    /// <summary>ID of the player's language, or an empty string if it is unknown.</summary>
    protected static string ActiveLocaleID => CoreServices.Get<ILocalizationService>()?.Locale?.ID ?? "";
}
