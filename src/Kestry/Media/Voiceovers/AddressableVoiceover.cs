using Kestry.Audio;
using Kestry.Core;
using Kestry.Debugging;
using Kestry.Localization;

namespace Kestry.Voiceovers;

/// <summary>
/// A voiceover whose clip is loaded from the content system when it is played, and released afterwards.
/// </summary>
public class AddressableVoiceover : VoiceoverResource
{
    public const string AudioClipPathFormat = "Audio/VO/{0}";

    [Authored] protected bool _isLocalized = true;
    [Authored] protected string _audioClipName = "";
    /// <summary>ID of the player's language at the time when the clip was loaded.</summary>
    protected string _localeID = "";
    private AudioClip? _audioClip;

    public bool IsLocalized => _isLocalized;
    public string AudioClipName { get => _audioClipName; set => _audioClipName = value; }
    /// <summary>The key of the loaded clip, or an empty string.</summary>
    public string AudioClipPath { get; private set; } = "";
    public string LocaleID => _localeID;

    public override bool Equals(VoiceoverResource? other) =>
        other is AddressableVoiceover voiceover && base.Equals(other) && IsLocalized == voiceover.IsLocalized;

    public override void OnStarted() { }
    public override void OnEnded() => Release();
    protected override void OnDestroyed() => Release();

    protected override AudioClip? GetAudioClip()
    {
        if (_audioClipName.Length == 0) _audioClipName = Name;
        if (ActiveLocaleID != _localeID) Release();
        if (_audioClip != null) return _audioClip;
        _localeID = ActiveLocaleID;
        try
        {
            if (Load()) PlaybackDuration = _audioClip!.Length;
        }
        catch (Exception e)
        {
            Log.Error($"AddressableVoiceover encountered an error loading '{Name}' AudioClip. ErrorMessage: {e.Message}", e);
        }
        return _audioClip;
    }

    private bool Load()
    {
        if (_isLocalized)
        {
            if (LocaleOverride.Length > 0 && TryLoad(LocaleOverride)) return true;
            if (CoreServices.Get<ILocalizationService>() is { Locale: null }) Log.ErrorOnce("Current Locale is null");
            foreach (var locale in AudioManager.GetFallbackLocaleIdentifiers())
                if (TryLoad(locale)) return true;
        }
        return TryLoad("");
    }

    /// <param name="locale">Empty for the clip that is shared by all languages.</param>
    private bool TryLoad(string locale)
    {
        var clipName = locale.Length == 0 ? _audioClipName : $"{locale}/{_audioClipName}";
        var path = string.Format(AudioClipPathFormat, clipName);
        var key = Home.KeyOf(path);
        try
        {
            (_audioClip, AudioClipPath) = (SharedClips.Acquire(key), key);
            return true;
        }
        catch (InvalidOperationException e)
        {
            if (locale.Length == 0) Log.WarnOnce($"Voiceover {Name} not found. Exception: {(e.InnerException ?? e).Message}");
            else Tracewell.LogFormat(nameof(AddressableVoiceover), "Voiceover {0} not found for locale {1}, checking fallbacks. Exception: {2}", Name, locale, e);
            if (Home.At(path).FirstOrDefault(static file => file.Kind != ".ogg") is { } unusable)
                Log.WarnOnce($"{unusable} is not played, because voiceovers have to be .ogg files");
            return false;
        }
    }

    private void Release()
    {
        if (AudioClipPath.Length > 0) SharedClips.Release(AudioClipPath);
        (_audioClip, AudioClipPath) = (null, "");
    }
}
