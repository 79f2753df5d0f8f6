using Kestry.Settings.Configurations;
using Kestry.UI;

namespace Kestry.Settings;

/// <summary>Base class of rows with a switch. The switch shows the saved state, and saves each change.</summary>
public abstract class ToggleSwitchSection : SettingsSection
{
    [Authored] private KUIToggleSwitch? _switch = null;

    protected abstract bool LoadState();
    protected abstract void SaveState(bool isOn);

    protected override void OnWake()
    {
        base.OnWake();
        if (_switch != null) _switch.Value = LoadState();
    }

    protected override void RegisterDelegates()
    {
        base.RegisterDelegates();
        if (_switch != null) _switch.ValueChanged += SaveState;
    }

    protected override void UnregisterDelegates()
    {
        base.UnregisterDelegates();
        if (_switch != null) _switch.ValueChanged -= SaveState;
    }
}

public sealed class MusicSection : ToggleSwitchSection
{
    protected override bool LoadState() => UserPreferences.MusicEnabled;
    protected override void SaveState(bool isOn) => UserPreferences.SetMusicEnabled(isOn, true);
}

public sealed class SoundEffectsSection : ToggleSwitchSection
{
    protected override bool LoadState() => UserPreferences.SoundEffectsEnabled;
    protected override void SaveState(bool isOn) => UserPreferences.SetSoundEffectsEnabled(isOn, true);
}

public sealed class VoiceoversSection : ToggleSwitchSection
{
    protected override bool LoadState() => UserPreferences.VoiceoversEnabled;
    protected override void SaveState(bool isOn) => UserPreferences.SetVoiceoversEnabled(isOn, true);
}

/// <summary>Only shown if the player may turn off advertisements.</summary>
public sealed class AdvertisementsSection : ToggleSwitchSection
{
    protected override bool LoadState() => UserPreferences.AreAdvertisementsEnabled();
    protected override void SaveState(bool isOn) => UserPreferences.SetAdvertisementsEnabled(isOn);
    protected override bool IsSectionEnabled() =>
        base.IsSectionEnabled() && Advertisements.AdvertisementHelper.CanToggleAdvertisement;
}
