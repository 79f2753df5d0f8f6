using Kestry.Assets;
using Kestry.Audio;
using Kestry.Core;
using Kestry.Initialization;
using Kestry.Platforms;

namespace Kestry.Voiceovers;

/// <summary>
/// A voiceover whose clip is in an asset bundle with all voiceovers of one language. All instances share the bundle,
/// which is replaced when the language changes.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public sealed class AssetBundleVoiceover : VoiceoverResource
{
    private static Bundle? s_assetBundle;
    private static string s_localeID = "";

    [Authored] private string _audioClipName = "";
    private AudioClip? _audioClip;

    static AssetBundleVoiceover() => Statics.Resetting += static () => (s_assetBundle, s_localeID) = (null, "");

    public override void OnStarted() { }
    public override void OnEnded() => _audioClip = null;

    protected override AudioClip? GetAudioClip()
    {
        if (_audioClipName.Length == 0) _audioClipName = Name;
        if (ActiveLocaleID != s_localeID)
        {
            s_assetBundle?.Unload(objects: true);
            (s_assetBundle, s_localeID, _audioClip) = (null, ActiveLocaleID, null);
        }
        if (s_assetBundle is null && FindFile() is { } file) s_assetBundle = AssetBundleUtility.LoadFromFile(file);
        if (_audioClip == null) _audioClip = s_assetBundle?.Load<AudioClip>(_audioClipName);
        return _audioClip;
    }

    /// <summary>Finds the bundle for the player's language, or for a fallback language.</summary>
    /// <remarks>A downloaded bundle is preferred to the packaged one.</remarks>
    private static string? FindFile()
    {
        if (FrameworkSettings.Instance?.Get<VoiceoversSettings>()?.AssetBundleSettings is not { } settings) return null;
        var folder = Path.Combine(settings.RelativePath, PlatformDirectoryResolver.GetPlatformName(App.Platform));
        var extension = settings.FileExtension.Length > 0 ? "." + settings.FileExtension : "";
        foreach (var locale in AudioManager.GetFallbackLocaleIdentifiers())
        {
            var name = $"{settings.BaseFileName}.{locale}{extension}";
            var downloaded = Path.Combine(App.PersistentFolder, folder, name);
            if (File.Exists(downloaded)) return downloaded;
            var packaged = Path.Combine(App.PackagedFolder, folder, name);
            if (CoreServices.Get<IApplicationService>()?.StreamingAssets.FileExists(packaged) == true) return packaged;
        }
        return null;
    }
}
