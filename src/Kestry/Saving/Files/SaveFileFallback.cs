using System.Globalization;
using Kestry.Extensions;

namespace Kestry.Saving.FileStorage;

/// <summary>Stands in for a save file that cannot be used: until there is one again, its values lie hidden among the preferences.</summary>
internal sealed class SaveFileFallback : ISaveFile
{
    public string FilePath => "";

    public bool ContainsKey(string key) => EncryptedPlayerPrefs.GetValue(key) is not null;
    public void Remove(string key) => EncryptedPlayerPrefs.RemoveKey(key);
    public void Save(string key, object? value) => EncryptedPlayerPrefs.SetValue(key, value is bool truth ? truth ? "1" : "0" : string.Create(CultureInfo.InvariantCulture, $"{value}"));

    public float Load(string key, float defaultValue) => As(key, defaultValue);
    public int Load(string key, int defaultValue) => As(key, defaultValue);
    public string? Load(string key, string? defaultValue) => EncryptedPlayerPrefs.GetValue(key) ?? defaultValue;

    public void Load() { }

    public bool Save()
    {
        Preferences.Save();
        return true;
    }

    /// <summary>
    /// What the file has counts: whoever played without it began anew. As a text a value reads back as whatever it was.
    /// </summary>
    public static void MoveInto(SignedSaveFile file, string key)
    {
        if (EncryptedPlayerPrefs.GetValue(key) is not { } hidden) return;
        if (!file.ContainsKey(key)) file.Save(key, hidden);
        EncryptedPlayerPrefs.RemoveKey(key);
    }

    private static T As<T>(string key, T defaultValue) => IDictionaryExtensions.TryConvert(EncryptedPlayerPrefs.GetValue(key), out T? value) ? value! : defaultValue;
}
