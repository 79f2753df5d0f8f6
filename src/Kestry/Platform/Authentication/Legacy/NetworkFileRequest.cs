using System.Net.Security;
using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;

namespace Kestry.Authentication.Legacy;

/// <summary>Requests a file that is only available in the publisher's internal network.</summary>
internal sealed class NetworkFileRequest
{
    public event Action<bool>? RequestComplete;

    public void Send()
    {
        var settings = App.Reachability == Reachability.LocalNetwork ? InternalDeviceSettings.Instance : null;
        if (settings is not { Host: { Length: > 0 } host })
        {
            Guard.Raise(RequestComplete, false);
            return;
        }
        var request = WebRequest.Get(new UriBuilder("https", host) { Path = "internaldevice.json" }.Uri);
        request.Certificates = new CertificateHandler(settings.HostKey);
        request.Completed += _ =>
        {
            Guard.Raise(RequestComplete, request.Status == 200);
            request.Dispose();
        };
        request.Send();
    }
}

/// <summary>Accepts a server if its certificate contains the expected public key.</summary>
/// <remarks>Nothing else in the certificate is checked.</remarks>
/// <param name="publicKey">In hexadecimal digits, as in the certificate.</param>
internal sealed class CertificateHandler(string publicKey) : Engine.CertificateHandler
{
    protected override bool Validate(byte[] certificate, SslPolicyErrors found) => Accepts(certificate);

    public bool Accepts(byte[] data)
    {
        ArgumentNullException.ThrowIfNull(data);
        try
        {
            using var certificate = X509CertificateLoader.LoadCertificate(data);
            if (publicKey.Length == 0) return false;
            return certificate.GetPublicKeyString().Equals(publicKey, StringComparison.OrdinalIgnoreCase);
        }
        catch (CryptographicException)
        {
            return false;
        }
    }
}
