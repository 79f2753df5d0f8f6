using System.Globalization;
using Kestry.Advertisements;
using Kestry.Audio;
using Kestry.Debugging;
using Kestry.Saving;
using Kestry.Voiceovers;

namespace Kestry.Settings.Configurations;

/// <summary>What a parent has switched on or off. It is kept, and what is switched off falls silent at once.</summary>
public static class UserPreferences
{
    private const string LogTag = "KestrySettings", AdvertisementPromoKey = "AdvertisementPromoKey";

    static UserPreferences()
    {
        UseDefaultKeys();
        Statics.Resetting += static () =>
        {
            UseDefaultKeys();
            PreferenceLoaded = null;
            PreferenceSaved = null;
            PreferenceDeleted = null;
        };
    }

    /// <summary>With the key and the value.</summary>
    public static event Action<string, object?>? PreferenceLoaded;
    public static event Action<string, object>? PreferenceSaved;
    public static event Action<string>? PreferenceDeleted;

    // Under which names they are saved.
    public static string MusicEnabledKey { private get; set; } = "";
    public static string SoundEffectsEnabledKey { private get; set; } = "";
    public static string VoiceoversEnabledKey { private get; set; } = "";
    public static string MobileDataEnabledKey { private get; set; } = "";

    private static void UseDefaultKeys() =>
        (MusicEnabledKey, SoundEffectsEnabledKey, VoiceoversEnabledKey, MobileDataEnabledKey) = ("MusicEnabled", "SoundEffectsEnabled", "VoiceoversEnabled", "MobileDataEnabled");

    // ---- The switches ----

    public static bool MusicEnabled { get => Load<bool>(MusicEnabledKey, true); set => SetMusicEnabled(value, true); }
    public static bool SoundEffectsEnabled { get => Load<bool>(SoundEffectsEnabledKey, true); set => SetSoundEffectsEnabled(value, true); }
    public static bool VoiceoversEnabled { get => Load<bool>(VoiceoversEnabledKey, true); set => SetVoiceoversEnabled(value, true); }
    public static bool MobileDataEnabled { get => Load<bool>(MobileDataEnabledKey, false); set => Save(MobileDataEnabledKey, value); }
    public static bool AdvertisementsEnabled { get => AreAdvertisementsEnabled(); set => SetAdvertisementsEnabled(value); }

    /// <param name="saveState">Else it holds until the next start.</param>
    public static void SetMusicEnabled(bool isEnabled, bool saveState)
    {
        if (saveState) Save(MusicEnabledKey, isEnabled);
        AudioManager.Instance?.MuteMusic(!isEnabled);
    }

    public static void SetSoundEffectsEnabled(bool isEnabled, bool saveState)
    {
        if (saveState) Save(SoundEffectsEnabledKey, isEnabled);
        AudioManager.Instance?.MuteSFX(!isEnabled);
    }

    public static void SetVoiceoversEnabled(bool isEnabled, bool saveState)
    {
        if (saveState) Save(VoiceoversEnabledKey, isEnabled);
        AudioManager.Instance?.EnableVO(isEnabled);
        if (!VoiceoverManager.IsInstanceNull) VoiceoverManager.Instance.IsEnabled = isEnabled;
    }

    public static bool AreAdvertisementsEnabled() => Load<bool>(AdvertisementPromoKey, true);

    public static void SetAdvertisementsEnabled(bool isEnabled)
    {
        Save(AdvertisementPromoKey, isEnabled);
        AdvertisementHelper.AreAdvertisementsEnabled = isEnabled;
    }

    /// <summary>Has the program follow what is saved.</summary>
    public static void Load()
    {
        TransferLegacySettings();
        SetAdvertisementsEnabled(AreAdvertisementsEnabled());
        SetMusicEnabled(MusicEnabled, false);
        SetSoundEffectsEnabled(SoundEffectsEnabled, false);
        SetVoiceoversEnabled(VoiceoversEnabled, false);
    }

    // ---- Values of any kind ----

    public static T? Load<T>(string key, object? defaultValue)
    {
        var saves = SaveManager.Instance;
        var value = defaultValue is null ? default(T) : Convert.ChangeType(defaultValue, typeof(T), CultureInfo.InvariantCulture);       // 1 will do for a float
        if (typeof(T) == typeof(bool)) value = saves.Load(key, (bool)value!);
        else if (typeof(T) == typeof(float)) value = saves.Load(key, (float)value!);
        else if (typeof(T) == typeof(int)) value = saves.Load(key, (int)value!);
        else if (typeof(T) == typeof(string)) value = saves.Load(key, (string?)value);
        else Tracewell.LogErrorFormat(LogTag, "Unable to load object of type \"{0}\".", typeof(T).Name);
        Guard.Raise(PreferenceLoaded, key, value);
        return (T?)value;
    }

    /// <summary>What cannot be kept is named in the log.</summary>
    public static void Save(string? key, object? value)
    {
        if (string.IsNullOrEmpty(key))
        {
            Tracewell.LogError(LogTag, "Key is null or empty.");
            return;
        }
        switch (value)
        {
            case null:
                Tracewell.LogErrorFormat(LogTag, "Value for key \"{0}\" is null.", key);
                return;
            case bool truth: SaveManager.Instance.Save(key, truth); break;
            case float number: SaveManager.Instance.Save(key, number); break;
            case int whole: SaveManager.Instance.Save(key, whole); break;
            case string text: SaveManager.Instance.Save(key, text); break;
            default: Tracewell.LogErrorFormat(LogTag, "Unable to save object of type \"{0}\".", value.GetType().Name); break;
        }
        Guard.Raise(PreferenceSaved, key, value);
    }

    public static void Delete(string key)
    {
        SaveManager.Instance.Remove(key);
        Guard.Raise(PreferenceDeleted, key);
    }

    // ---- Earlier versions had other names ----

    public static void TransferLegacySettings()
    {
        TransferValue<bool>("isCellDataEnabled", MobileDataEnabledKey, false);
        TransferValue<bool>("isMusicOn", MusicEnabledKey, true);
        TransferValue<bool>("isSFXOn", SoundEffectsEnabledKey, true);
        TransferValue<bool>("isVOSFXOn", VoiceoversEnabledKey, true);
    }

    public static void TransferValue<T>(string fromKey, string toKey, object? defaultValue)
    {
        if (!Preferences.Has(fromKey) || string.IsNullOrEmpty(toKey) || toKey == fromKey) return;
        Save(toKey, Load<T>(fromKey, defaultValue));
        Delete(fromKey);
    }
}
