using System.Globalization;
using System.Security.Cryptography;
using System.Text;
using Kestry.Extensions;
using Kestry.Saving.Exceptions;
using Kestry.Serialization.Json;

namespace Kestry.Saving.FileStorage;

public interface ISaveFile
{
    string FilePath { get; }
    bool ContainsKey(string key);
    void Load();
    float Load(string key, float defaultValue);
    int Load(string key, int defaultValue);
    string? Load(string key, string? defaultValue);
    void Remove(string key);
    bool Save();
    /// <summary>Sets a value in memory.</summary>
    /// <remarks>It is written to the file by the next <see cref="Save()"/> at the latest.</remarks>
    void Save(string key, object? value);
}

/// <summary>
/// Stores values in a JSON file, with a signature over the content and the device ID. A file that was changed outside
/// the app, or copied from another device, is rejected.
/// </summary>
public sealed class SignedSaveFile : ISaveFile
{
    private static class Format
    {
        public const string Signature = "Signature", Signed = "Signed", Data = "Data", Version = "Version";
        public const int CurrentVersion = 2;
    }

    private static readonly UTF8Encoding s_characterEncoding = new(encoderShouldEmitUTF8Identifier: true);

    private readonly string _filePath;
    private readonly string[] _salts;
    private Hashtable _content;

    /// <param name="salts">Texts that are included in the signature, such as the device ID.</param>
    public SignedSaveFile(string filePath, params string[] salts)
    {
        _filePath = filePath;
        _salts = salts;
        var signed = new Hashtable { [Format.Data] = new Hashtable(), [Format.Version] = Format.CurrentVersion };
        _content = new() { [Format.Signed] = signed };
        SetSignature(_content, ComputeSignature(_content, _salts));
    }

    public event Action<SignedSaveFile>? FileLoaded;
    public event Action<SignedSaveFile>? FileSaved;
    public event Action<SignedSaveFile, string>? KeyRemoved;
    public event Action<SignedSaveFile, string>? ValueSet;

    public string FilePath => _filePath;
    /// <summary>
    /// True if the file was loaded with a valid signature, upgraded from version 1, or written by this object.
    /// </summary>
    public bool IsTrusted { get; private set; }
    public int Version => _content[Format.Signed] is Hashtable signed ? signed.GetValue(Format.Version, 0) : -1;

    private Hashtable? Data => DataOf(_content);

    // ---- Values ----

    public bool ContainsKey(string key) => Data?.ContainsKey(key) == true;

    public void Save(string key, object? value)
    {
        if (Data is { } data && Set(data, key, value)) Guard.Raise(ValueSet, this, key);
    }

    // Converts the value to JSON and back, because the signature has to match the value that the next launch will read.
    // Otherwise, the file would be rejected.
    private static bool Set(Hashtable data, string key, object? value)
    {
        var read = value as string ?? KestryJson.JSONDecode(KestryJson.JSONEncode(value));
        if (read is null && value is not null)
        {
            Log.Error($"\"{key}\" cannot be set to {value} ({value.GetType()}), which has no JSON representation; the old value is kept");
            return false;
        }
        lock (data) data[key] = read;
        return true;
    }

    public void Remove(string key)
    {
        if (Data is not { } data || !data.ContainsKey(key)) return;
        lock (data) data.Remove(key);
        Guard.Raise(KeyRemoved, this, key);
    }

    public void Clear()
    {
        if (Data is { } data)
            lock (data) data.Clear();
    }

    public void SetSignedData(Hashtable table)
    {
        if (Data is not { } data) return;
        lock (data)
        {
            data.Clear();
            foreach (DictionaryEntry entry in table) Set(data, (string)entry.Key, entry.Value);
        }
    }

    public float Load(string key, float defaultValue) =>
        Data is { } data ? data.GetValue(key, defaultValue) : defaultValue;
    public int Load(string key, int defaultValue) => Data is { } data ? data.GetValue(key, defaultValue) : defaultValue;
    public string? Load(string key, string? defaultValue) =>
        Data is { } data ? data.GetValue(key, defaultValue) : defaultValue;

    // ---- The file ----

    public void Load() => LoadFrom(_filePath);

    /// <summary>Loads the content of another file, such as the backup.</summary>
    /// <remarks><see cref="Save()"/> still writes to <see cref="FilePath"/>.</remarks>
    internal void LoadFrom(string path)
    {
        if (ReadContentFromFile(path) is not { } content) return;
        IsTrusted = IsSignatureValid(content, _salts);
        if (IsTrusted)
        {
            _content = content;
            Guard.Raise(FileLoaded, this);
        }
        else if (!UpgradeFormat(content))
            throw new InvalidSignatureException(
                ComputeSignature(content, _salts),
                GetEmbeddedSignature(content),
                GetSignedDataJson(content));
    }

    public bool Save()
    {
        IsTrusted = false;
        var bytes = Sign();
        try
        {
            SafeFile.Write(_filePath, bytes);
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            throw new IOException($"Failed to write content to file (\"{_filePath}\")", e);
        }
        IsTrusted = true;
        Guard.Raise(FileSaved, this);
        return true;
    }

    /// <summary>Signs the current values and returns the bytes to write to the file.</summary>
    internal byte[] Sign()
    {
        SetSignature(_content, ComputeSignature(_content, _salts));
        // Sort the keys, so that unchanged values result in the same bytes. A file with the same bytes is not written
        // again.
        var text = KestryJson.JSONEncode(_content, sortKeysAlphabetically: true)
            ?? throw new IOException($"A value in \"{_filePath}\" has no JSON representation.");
        return [.. s_characterEncoding.Preamble, .. s_characterEncoding.GetBytes(text)];
    }

    private static Hashtable? ReadContentFromFile(string path)
    {
        if (!File.Exists(path)) return null;
        try
        {
            var text = SafeFile.RetryIfLocked(() => File.ReadAllText(path, s_characterEncoding));
            return KestryJson.JSONDecode(text) as Hashtable;
        }
        catch (Exception e)
            when (e is IOException or UnauthorizedAccessException or FormatException or OverflowException)
        {
            throw new IOException($"Failed to read content from file (\"{path}\")", e);
        }
    }

    /// <summary>
    /// Upgrades a file of version 1 that contains fractional numbers. It is accepted once without a valid signature,
    /// and saved with a new one.
    /// </summary>
    /// <remarks>
    /// The old signature cannot be verified, because it was computed from another text format for fractional numbers.
    /// </remarks>
    private bool UpgradeFormat(Hashtable content)
    {
        if (content[Format.Signed] is not Hashtable signed || signed.GetValue(Format.Version, 0) != 1) return false;
        if (DataOf(content) is not { } data) return false;
        bool hasFractions = data.Values.Cast<object?>().Any(static value => value is double or float);
        if (!hasFractions) return false;
        _content = content;
        signed[Format.Version] = Format.CurrentVersion;
        try
        {
            Save();
        }
        catch (IOException e)
        {
            // Use the loaded values anyway. The old file is unchanged, and the next save tries again to write it in the
            // new format.
            Log.Warning($"{e.Message}: {e.InnerException?.Message}; the upgraded save data stays in memory until the next save");
        }
        IsTrusted = true;
        return true;
    }

    // ---- The signature ----

    private static bool IsSignatureValid(Hashtable content, string[] salts) =>
        GetEmbeddedSignature(content) is { } embedded
        && CryptographicOperations.FixedTimeEquals(embedded, ComputeSignature(content, salts));

    private static byte[] ComputeSignature(Hashtable content, string[] salts)
    {
        var input = new StringBuilder(SaltTokens.Prefix);
        if (content[Format.Signed] is Hashtable signed)
        {
            input.Append(signed.GetValue(Format.Version, 0).ToString(CultureInfo.InvariantCulture));
            if (DataOf(content) is { } data)
            {
                var keys = new string[data.Count];
                data.Keys.CopyTo(keys, 0);
                Array.Sort(keys, SignatureKeyOrder.Compare);
                foreach (var key in keys)
                {
                    input.Append(key);
                    if (data[key] is double number) input.Append(KestryJson.ToText(number));
                    else input.Append(CultureInfo.InvariantCulture, $"{data[key]}");
                }
            }
        }
        foreach (var salt in salts) input.Append(salt);
        return SHA256.HashData(Encoding.UTF8.GetBytes(input.Append(SaltTokens.Suffix).ToString()));
    }

    private static byte[]? GetEmbeddedSignature(Hashtable content)
    {
        if (content[Format.Signature] is not string { Length: > 0 } text) return null;
        var bytes = new byte[text.Length];
        return Convert.TryFromBase64String(text, bytes, out int length) ? bytes[..length] : null;
    }

    private static void SetSignature(Hashtable content, byte[] signature)
    {
        lock (content) content[Format.Signature] = Convert.ToBase64String(signature);
    }

    private static string? GetSignedDataJson(Hashtable content) => DataOf(content)?.ToJson();
    private static Hashtable? DataOf(Hashtable content) =>
        (content[Format.Signed] as Hashtable)?[Format.Data] as Hashtable;
}
