using System.Security.Cryptography;
using Kestry.Serialization.Json;

namespace Kestry.Saving.Exceptions;

/// <summary>A save file was changed outside the program, or comes from another device.</summary>
public sealed class InvalidSignatureException(byte[]? signature, byte[]? expected, string? signedData) : Exception("the save file's signature does not fit its content")
{
    public byte[]? Signature { get; set; } = signature;
    public byte[]? ExpectedSignature { get; set; } = expected;
    public string? SignedData { get; set; } = signedData;

    /// <summary>Only the names of what was saved.</summary>
    public string? SignedKeys => SignedData is null ? null : string.Join(",", SignedData.HashtableFromJson().Keys.Cast<string>().Order(StringComparer.Ordinal));

    public override string ToString() =>
        $"Signature=\"{(Signature is null ? "" : Digest(Signature))}\", Expected=\"{(ExpectedSignature is null ? "" : Convert.ToBase64String(ExpectedSignature))}\", SignedData=\"{SignedKeys}\"";

    internal static string Digest(byte[] signature) => Convert.ToHexString(SHA256.HashData(signature).AsSpan(0, 4));
}
