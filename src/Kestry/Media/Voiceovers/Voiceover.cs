using Kestry.Audio;

namespace Kestry.Voiceovers;

/// <summary>A voiceover whose clip is packaged with the app.</summary>
/// <remarks>Not used by this app.</remarks>
public class Voiceover : VoiceoverResource
{
    public const string AudioclipPathFormat = "Audio/VO/{0}", LocalizedAudioclipPathFormat = "Audio/VO/{0}/{1}";

    [Authored] private string _audioClipName = "";
    [Authored] private bool _isLocalized = true;
    /// <summary>If this clip is set by content or code, it is used for all languages.</summary>
    [Authored] private AudioClip? _audioClip;
    private AudioClip? _packagedClip;

    /// <summary>ID of the language for which <see cref="LocalizedAudioClip"/> was found.</summary>
    public string LocalizationKey = "";
    public AudioClip? LocalizedAudioClip;

    public string AudioClipName { get => _audioClipName; set => _audioClipName = value; }
    public bool IsLocalized { get => _isLocalized; set => _isLocalized = value; }

    public void SetAudioClip(AudioClip? clip)
    {
        _audioClip = clip;
        _audioClipName = clip?.Name ?? "";
    }

    public override bool Equals(VoiceoverResource? other) =>
        other is Voiceover voiceover && base.Equals(other) && IsLocalized == voiceover.IsLocalized;

    public override void OnStarted() { }
    public override void OnEnded() => Unload();
    protected override void OnDestroyed() => Unload();

    protected override AudioClip? GetAudioClip()
    {
        if (_audioClipName.Length == 0) _audioClipName = Name;
        if (_audioClip != null) return _audioClip;
        try
        {
            return Load();
        }
        catch (Exception e)
        {
            Log.Error($"Exception encountered: {e.Message}.\nStack Trace:\n{e.StackTrace}");
            return LocalizedAudioClip;
        }
    }

    private AudioClip? Load()
    {
        // Searches on each call, because the language or LocaleOverride may have changed. Loaded clips are cached, so
        // their files are not read again.
        string[] locales = _isLocalized ? [LocaleOverride, .. AudioManager.GetFallbackLocaleIdentifiers()] : [];
        if (locales.Any(TryLoad)) return LocalizedAudioClip;
        (LocalizedAudioClip, LocalizationKey) = (null, "");
        return _packagedClip ??= Home.Load<AudioClip>(string.Format(AudioclipPathFormat, _audioClipName));
    }

    private bool TryLoad(string locale)
    {
        if (locale.Length == 0) return false;
        var path = string.Format(LocalizedAudioclipPathFormat, locale, _audioClipName);
        if (Home.Load<AudioClip>(path) is not { } clip) return false;
        (LocalizedAudioClip, LocalizationKey) = (clip, locale);
        return true;
    }

    private void Unload()
    {
        if (_packagedClip is not null) Resources.Unload(_packagedClip);
        _packagedClip = null;
    }
}
