using System.Security.Cryptography;

namespace Kestry.Downloads;

/// <summary>Calculates the hashes of files, in lower-case hexadecimal digits.</summary>
/// <remarks>The hash of a missing file is an empty string.</remarks>
public static class CryptographyHelper
{
    public static string Md5(string path) => Hash<MD5>(path);
    public static string Sha1(string path) => Hash<SHA1>(path);
    public static string Sha256(string path) => Hash<SHA256>(path);
    public static string Sha512(string path) => Hash<SHA512>(path);

    /// <summary>Supports all algorithms whose type has a static "Create" method without parameters.</summary>
    public static string Hash<T>(string path) where T : HashAlgorithm
    {
        if (!File.Exists(path)) return "";
        if (typeof(T).GetMethod("Create", []) is not { IsStatic: true } create)
        {
            Log.Info("MethodInfo is null. Returning Empty string");
            return "";
        }
        using var algorithm = (HashAlgorithm)create.Invoke(null, null)!;
        using var stream = new FileStream(path, FileMode.Open, FileAccess.Read, FileShare.ReadWrite | FileShare.Delete);
        return Convert.ToHexStringLower(algorithm.ComputeHash(stream));
    }
}
