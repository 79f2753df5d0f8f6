using System.Security.Cryptography;
using Kestry.Serialization.Json;

namespace Kestry.Saving.Exceptions;

/// <summary>Thrown for a save file that was changed outside the app, or copied from another device.</summary>
public sealed class InvalidSignatureException(byte[]? signature, byte[]? expected, string? signedData)
    : Exception("The signature of the save file does not match its content.")
{
    /// <summary>The signature that would match the content.</summary>
    /// <remarks>It must stay secret, because it could be used to make a changed file valid.</remarks>
    public byte[]? Signature { get; set; } = signature;
    /// <summary>The signature that the file contains.</summary>
    public byte[]? ExpectedSignature { get; set; } = expected;
    public string? SignedData { get; set; } = signedData;

    /// <summary>The keys of the signed data, separated by commas, without their values.</summary>
    /// <remarks>Null if there is no data.</remarks>
    public string? SignedKeys
    {
        get
        {
            var keys = SignedData?.HashtableFromJson().Keys.Cast<string>();
            return keys is null ? null : string.Join(",", keys.Order(StringComparer.Ordinal));
        }
    }

    public override string ToString()
    {
        var signature = Signature is null ? "" : Digest(Signature);
        var expected = ExpectedSignature is null ? "" : Convert.ToBase64String(ExpectedSignature);
        return $"Signature=\"{signature}\", Expected=\"{expected}\", SignedData=\"{SignedKeys}\"";
    }

    internal static string Digest(byte[] signature) => Convert.ToHexString(SHA256.HashData(signature).AsSpan(0, 4));
}
