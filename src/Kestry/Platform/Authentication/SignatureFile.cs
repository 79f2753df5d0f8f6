using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;
using System.Text;
using System.Xml;
using System.Xml.Linq;

namespace Kestry.Authentication;

/// <summary>A file that the maker has signed for a device of the staff.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public static class SignatureFile
{
    private const string KeyElement = "RSAKeyValue", SignatureElement = "Signature";

    /// <summary>The key that stands in the file itself proves nothing: the settings have the one that counts.</summary>
    public static bool IsValid(string filePath, string payload)
    {
        ArgumentNullException.ThrowIfNull(filePath);
        ArgumentNullException.ThrowIfNull(payload);
        if (!File.Exists(filePath) || InternalDeviceSettings.Instance is not { PublicKey: { Length: > 0 } publicKey }) return false;
        try
        {
            var signature = XDocument.Load(filePath).Descendants(KeyElement).Elements(SignatureElement).FirstOrDefault()?.Value;
            if (string.IsNullOrEmpty(signature)) return false;
            using var key = RSA.Create();
            key.FromXmlString(publicKey);
            return key.VerifyData(Encoding.UTF8.GetBytes(payload), Convert.FromBase64String(signature), HashAlgorithmName.SHA1, RSASignaturePadding.Pkcs1);
        }
        catch (Exception e) when (e is XmlException or FormatException or CryptographicException or IOException or UnauthorizedAccessException)
        {
            Log.Warning($"{filePath} is no signature file: {e.Message}");
            return false;
        }
    }

    /// <summary>Signs with the maker's certificate, which lies in no program that is given away. Without it nothing is written.</summary>
    public static void Write(string filePath, string payload, string password)
    {
        ArgumentNullException.ThrowIfNull(filePath);
        ArgumentNullException.ThrowIfNull(payload);
        ArgumentNullException.ThrowIfNull(password);
        var bundle = Path.Combine(App.PackagedFolder, "Credentials", "kestry.p12");
        if (!File.Exists(bundle)) return;
        using var certificate = X509CertificateLoader.LoadPkcs12FromFile(bundle, password);
        using var key = certificate.GetRSAPrivateKey()!;
        var document = XDocument.Parse(key.ToXmlString(includePrivateParameters: false));
        document.Root!.Add(new XElement(SignatureElement, Convert.ToBase64String(key.SignData(Encoding.UTF8.GetBytes(payload), HashAlgorithmName.SHA1, RSASignaturePadding.Pkcs1))));
        SafeFile.Write(filePath, document.ToString());
    }
}
