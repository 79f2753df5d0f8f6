using Kestry.Assets;
using Kestry.Audio;
using Kestry.Core;
using Kestry.Initialization;
using Kestry.Platforms;

namespace Kestry.Voiceovers;

/// <summary>A line whose sound lies in a bundle with all lines of a language. They share it, and change it together.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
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

    /// <summary>What was downloaded comes before what the program brought along.</summary>
    private static string? FindFile()
    {
        if (FrameworkSettings.Instance?.Get<VoiceoversSettings>()?.AssetBundleSettings is not { } settings) return null;
        var folder = Path.Combine(settings.RelativePath, PlatformDirectoryResolver.GetPlatformName(App.Platform));
        foreach (var locale in AudioManager.GetFallbackLocaleIdentifiers())
        {
            var name = $"{settings.BaseFileName}.{locale}{(settings.FileExtension.Length > 0 ? "." + settings.FileExtension : "")}";
            var downloaded = Path.Combine(App.PersistentFolder, folder, name);
            if (File.Exists(downloaded)) return downloaded;
            var packaged = Path.Combine(App.PackagedFolder, folder, name);
            if (CoreServices.Get<IApplicationService>()?.StreamingAssets.FileExists(packaged) == true) return packaged;
        }
        return null;
    }
}
