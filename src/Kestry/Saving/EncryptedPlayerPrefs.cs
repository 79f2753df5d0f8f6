using System.Globalization;
using System.Security.Cryptography;
using System.Text;
using Kestry.Saving.FileStorage;

namespace Kestry.Saving;

/// <summary>
/// Stores secure values while there is no usable save file. The values are encrypted and saved in the preferences. They
/// can only be read on the same device.
/// </summary>
public static class EncryptedPlayerPrefs
{
    public static void SetValue(string key, string value)
    {
        var plain = Encoding.UTF8.GetBytes(key.Length.ToString(CultureInfo.InvariantCulture) + value + App.DeviceId);
        Preferences.Set(GetHashString(key), Convert.ToBase64String(Cipher().Encrypt(plain)));
    }

    /// <summary>Null if there is no value, or if it was written on another device.</summary>
    public static string? GetValue(string key)
    {
        if (!Preferences.Has(GetHashString(key))) return null;
        try
        {
            var encrypted = Convert.FromBase64String(Preferences.GetText(GetHashString(key)));
            var text = Encoding.UTF8.GetString(Cipher().Decrypt(encrypted));
            int begin = key.Length.ToString(CultureInfo.InvariantCulture).Length;
            int end = text.Length - App.DeviceId.Length;
            return end < begin ? null : text[begin..end];
        }
        catch (Exception e) when (e is FormatException or CryptographicException)
        {
            return null;
        }
    }

    public static void RemoveKey(string key) => Preferences.Delete(GetHashString(key));

    // SHA-1 and RC2 are outdated, but existing preferences were written with them.
    private static string GetHashString(string input)
    {
        var text = SaltTokens.PreferencesPrefix + App.DeviceId + input + SaltTokens.PreferencesSuffix;
        return Convert.ToHexString(SHA1.HashData(Encoding.UTF8.GetBytes(text)));
    }

    private static Rc2 Cipher() =>
        new(Encoding.UTF8.GetBytes(App.DeviceId[..10]), Encoding.UTF8.GetBytes(App.DeviceId[^10..]).AsSpan(0, 8));
}
