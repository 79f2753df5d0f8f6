using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;
using System.Text;
using System.Xml;
using System.Xml.Linq;

namespace Kestry.Authentication;

/// <summary>A file with the publisher's signature. It is used to detect devices that belong to the publisher.</summary>
/// <remarks>Not used by this app.</remarks>
public static class SignatureFile
{
    private const string KeyElement = "RSAKeyValue", SignatureElement = "Signature";

    /// <summary>
    /// Verifies the signature with the public key from the settings. The key in the file itself proves nothing, because
    /// anybody could have put it there.
    /// </summary>
    public static bool IsValid(string filePath, string payload)
    {
        ArgumentNullException.ThrowIfNull(filePath);
        ArgumentNullException.ThrowIfNull(payload);
        if (!File.Exists(filePath) || InternalDeviceSettings.Instance is not { PublicKey: { Length: > 0 } publicKey })
            return false;
        try
        {
            var signatures = XDocument.Load(filePath).Descendants(KeyElement).Elements(SignatureElement);
            var signature = signatures.FirstOrDefault()?.Value;
            if (string.IsNullOrEmpty(signature)) return false;
            using var key = RSA.Create();
            key.FromXmlString(publicKey);
            byte[] data = Encoding.UTF8.GetBytes(payload), signed = Convert.FromBase64String(signature);
            return key.VerifyData(data, signed, HashAlgorithmName.SHA1, RSASignaturePadding.Pkcs1);
        }
        catch (Exception e)
            when (e is XmlException or FormatException or CryptographicException
                or IOException or UnauthorizedAccessException)
        {
            Log.Warning($"{filePath} is not a valid signature file: {e.Message}");
            return false;
        }
    }

    /// <summary>Signs a file with the publisher's certificate, which is not part of any released app.</summary>
    /// <remarks>Without the certificate, no file is written.</remarks>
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
        var data = Encoding.UTF8.GetBytes(payload);
        var signature = key.SignData(data, HashAlgorithmName.SHA1, RSASignaturePadding.Pkcs1);
        document.Root!.Add(new XElement(SignatureElement, Convert.ToBase64String(signature)));
        SafeFile.Write(filePath, document.ToString());
    }
}
