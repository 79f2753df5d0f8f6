using System.Security.Cryptography;

namespace Kestry.Downloads;

/// <summary>Hashes of files in small hexadecimal digits; empty for a file that isn't there.</summary>
public static class CryptographyHelper
{
    public static string Md5(string path) => Hash(path, MD5.HashData);
    public static string Sha1(string path) => Hash(path, SHA1.HashData);
    public static string Sha256(string path) => Hash(path, SHA256.HashData);
    public static string Sha512(string path) => Hash(path, SHA512.HashData);

    private static string Hash(string path, Func<Stream, byte[]> hash)
    {
        if (!File.Exists(path)) return "";
        using var stream = new FileStream(path, FileMode.Open, FileAccess.Read, FileShare.ReadWrite | FileShare.Delete);
        return Convert.ToHexStringLower(hash(stream));
    }
}
