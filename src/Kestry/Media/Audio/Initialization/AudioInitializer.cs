using Kestry.Initialization;

namespace Kestry.Audio.Initialization;

public sealed class AudioSettings : ModuleSettings
{
    [Authored] private bool _isMusicEnabled = true, _isNativeAudioEnabled = true, _isSoundEffectsEnabled = true, _isVoiceoversEnabled = true, _isVoiceoverLocalized = true;
    [Authored] private bool _isVoiceOverAddressable = false;

    public bool IsMusicEnabled => _isMusicEnabled;
    /// <summary>Has no effect.</summary>
    public bool IsNativeAudioEnabled => _isNativeAudioEnabled;
    public bool IsSoundEffectsEnabled => _isSoundEffectsEnabled;
    public bool IsVoiceoversEnabled => _isVoiceoversEnabled;
    public bool IsVoiceoverLocalized => _isVoiceoverLocalized;
    public bool IsVoiceOverAddressable => _isVoiceOverAddressable;
}

public sealed class AudioInitializer : ModuleInitializer<AudioSettings>
{
    public override bool IsModuleInitialized => !AudioManager.IsInstanceNull;

    protected override void InitializeModule()
    {
        var manager = AudioManager.Instance;
        manager.IsMusicMuted = !Settings!.IsMusicEnabled;
        manager.IsSFXMuted = !Settings.IsSoundEffectsEnabled;
        manager.IsVOEnabled = Settings.IsVoiceoversEnabled;
        manager.UseLocalizedVO = Settings.IsVoiceoverLocalized;
        manager.UseAddressableVO = Settings.IsVoiceOverAddressable;
        if (manager.Get<AudioManagerPauseHandler>() is null) manager.Object.Add<AudioManagerPauseHandler>();
        OnSuccess();
    }
}
