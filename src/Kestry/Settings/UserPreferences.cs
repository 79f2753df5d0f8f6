using System.Globalization;
using Kestry.Advertisements;
using Kestry.Audio;
using Kestry.Debugging;
using Kestry.Saving;
using Kestry.Voiceovers;

namespace Kestry.Settings.Configurations;

/// <summary>The options that parents can turn on or off. Changes are saved, and take effect immediately.</summary>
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

    /// <summary>Raised with the key and the value.</summary>
    public static event Action<string, object?>? PreferenceLoaded;
    public static event Action<string, object>? PreferenceSaved;
    public static event Action<string>? PreferenceDeleted;

    // The keys under which the options are saved.
    public static string MusicEnabledKey { private get; set; } = "";
    public static string SoundEffectsEnabledKey { private get; set; } = "";
    public static string VoiceoversEnabledKey { private get; set; } = "";
    public static string MobileDataEnabledKey { private get; set; } = "";

    private static void UseDefaultKeys()
    {
        MusicEnabledKey = "MusicEnabled";
        SoundEffectsEnabledKey = "SoundEffectsEnabled";
        VoiceoversEnabledKey = "VoiceoversEnabled";
        MobileDataEnabledKey = "MobileDataEnabled";
    }

    // ---- Options ----

    public static bool MusicEnabled
    {
        get => Load<bool>(MusicEnabledKey, true);
        set => SetMusicEnabled(value, true);
    }

    public static bool SoundEffectsEnabled
    {
        get => Load<bool>(SoundEffectsEnabledKey, true);
        set => SetSoundEffectsEnabled(value, true);
    }

    public static bool VoiceoversEnabled
    {
        get => Load<bool>(VoiceoversEnabledKey, true);
        set => SetVoiceoversEnabled(value, true);
    }

    /// <summary>This option is saved, but has no effect in this app.</summary>
    public static bool MobileDataEnabled
    {
        get => Load<bool>(MobileDataEnabledKey, false);
        set => Save(MobileDataEnabledKey, value);
    }

    public static bool AdvertisementsEnabled
    {
        get => AreAdvertisementsEnabled();
        set => SetAdvertisementsEnabled(value);
    }

    /// <param name="saveState">If false, the change only lasts until the app quits.</param>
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

    /// <summary>Applies the saved options.</summary>
    public static void Load()
    {
        TransferLegacySettings();
        SetAdvertisementsEnabled(AreAdvertisementsEnabled());
        SetMusicEnabled(MusicEnabled, false);
        SetSoundEffectsEnabled(SoundEffectsEnabled, false);
        SetVoiceoversEnabled(VoiceoversEnabled, false);
    }

    // ---- Values of any type ----

    public static T? Load<T>(string key, object? defaultValue)
    {
        var saves = SaveManager.Instance;
        object? value = defaultValue ?? default(T);
        // Callers may pass an int as the default of a float.
        if (value is not (T or null)) value = Convert.ChangeType(value, typeof(T), CultureInfo.InvariantCulture);
        if (typeof(T) == typeof(bool)) value = saves.Load(key, (bool)value!);
        else if (typeof(T) == typeof(float)) value = saves.Load(key, (float)value!);
        else if (typeof(T) == typeof(int)) value = saves.Load(key, (int)value!);
        else if (typeof(T) == typeof(string)) value = saves.Load(key, (string?)value);
        else Tracewell.LogErrorFormat(LogTag, "Unable to load object of type \"{0}\".", typeof(T).Name);
        Guard.Raise(PreferenceLoaded, key, value);
        return (T?)value;
    }

    /// <summary>Saves a bool, float, int or string. Logs an error if the value has another type.</summary>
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
            case bool flag: SaveManager.Instance.Save(key, flag); break;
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

    // ---- Keys of earlier versions ----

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
