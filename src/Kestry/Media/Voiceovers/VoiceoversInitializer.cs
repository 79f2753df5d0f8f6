using Kestry.Initialization;

namespace Kestry.Voiceovers;

/// <summary>
/// Name and location of the asset bundles with the voiceovers of one language, relative to the folders of the app.
/// </summary>
[Known]
public sealed class AssetBundleSettings
{
    [Authored] private string _baseFileName = "voiceovers", _fileExtension = "bundle", _relativePath = "Bundles/";

    public string BaseFileName => _baseFileName;
    public string FileExtension => _fileExtension;
    public string RelativePath => _relativePath;
}

public sealed class VoiceoversSettings : ModuleSettings
{
    [Authored] private AssetBundleSettings _assetBundleSettings = new();
    [Authored] private bool _isAudioEnabled = true;

    public AssetBundleSettings AssetBundleSettings => _assetBundleSettings;
    /// <summary>Whether voiceovers are played. Other sounds are not affected.</summary>
    public bool IsAudioEnabled => _isAudioEnabled;
}

public sealed class VoiceoversInitializer : ModuleInitializer<VoiceoversSettings>
{
    /// <summary>Low enough that the consonants of a voiceover stay audible.</summary>
    private const float MusicVolume = 0.4f, EffectsVolume = 0.4f;

    public override bool IsModuleInitialized => !VoiceoverManager.IsInstanceNull;

    protected override void InitializeModule()
    {
        var manager = VoiceoverManager.Instance;
        manager.IsEnabled = Settings!.IsAudioEnabled;
        manager.MusicVolume = MusicVolume;
        manager.EffectsVolume = EffectsVolume;
        OnSuccess();
    }
}

/// <summary>
/// Plays a voiceover when <see cref="Play"/> is called. The content can make this method a listener of an event, such
/// as a tap on a button.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public sealed class VoiceoverBehaviour : Component
{
    [Authored] private VoiceoverResource? _voiceover = null;

    public void Play()
    {
        if (_voiceover != null && !VoiceoverManager.IsInstanceNull) VoiceoverManager.Instance.Play(_voiceover);
    }
}
