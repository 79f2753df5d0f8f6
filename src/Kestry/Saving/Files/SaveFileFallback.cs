using System.Globalization;
using Kestry.Extensions;

namespace Kestry.Saving.FileStorage;

/// <summary>
/// Replaces a save file that cannot be used: stores its values encrypted in the preferences until there is a usable
/// file again.
/// </summary>
internal sealed class SaveFileFallback : ISaveFile
{
    public string FilePath => "";

    public bool ContainsKey(string key) => EncryptedPlayerPrefs.GetValue(key) is not null;
    public void Remove(string key) => EncryptedPlayerPrefs.RemoveKey(key);
    public void Save(string key, object? value) => EncryptedPlayerPrefs.SetValue(key, TextOf(value));

    public float Load(string key, float defaultValue) => Get(key, defaultValue);
    public int Load(string key, int defaultValue) => Get(key, defaultValue);
    public string? Load(string key, string? defaultValue) => EncryptedPlayerPrefs.GetValue(key) ?? defaultValue;

    public void Load() { }

    public bool Save()
    {
        Preferences.Save();
        return true;
    }

    /// <summary>Moves a value from the preferences to the save file.</summary>
    /// <remarks>If the save file already has a value, keeps that one.</remarks>
    public static void MoveToFile(SignedSaveFile file, string key)
    {
        // Always a string; the save file converts it when a number is loaded.
        if (EncryptedPlayerPrefs.GetValue(key) is not { } value) return;
        // The preferences were only used while the save file was unusable and the player had to start over. So the
        // file's value is older, but has more progress.
        if (!file.ContainsKey(key)) file.Save(key, value);
        EncryptedPlayerPrefs.RemoveKey(key);
    }

    private static string TextOf(object? value)
    {
        if (value is bool flag) return flag ? "1" : "0";
        return string.Create(CultureInfo.InvariantCulture, $"{value}");
    }

    private static T Get<T>(string key, T defaultValue) =>
        IDictionaryExtensions.TryConvert(EncryptedPlayerPrefs.GetValue(key), out T? value) ? value! : defaultValue;
}
