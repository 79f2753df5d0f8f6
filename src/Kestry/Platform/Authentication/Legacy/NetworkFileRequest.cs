using System.Net.Security;
using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;

namespace Kestry.Authentication.Legacy;

/// <summary>Asks for a file that only the maker's own net has.</summary>
internal sealed class NetworkFileRequest
{
    public event Action<bool>? RequestComplete;

    public void Send()
    {
        if (App.Reachability != Reachability.LocalNetwork || InternalDeviceSettings.Instance is not { Host: { Length: > 0 } host } staff)
        {
            Guard.Raise(RequestComplete, false);
            return;
        }
        var request = WebRequest.Get(new UriBuilder("https", host) { Path = "internaldevice.json" }.Uri);
        request.Certificates = new CertificateHandler(staff.HostKey);
        request.Completed += _ =>
        {
            Guard.Raise(RequestComplete, request.Status == 200);
            request.Dispose();
        };
        request.Send();
    }
}

/// <summary>Knows a server by its public key alone.</summary>
/// <param name="publicKey">In hexadecimal digits, as it stands in the certificate.</param>
internal sealed class CertificateHandler(string publicKey) : Engine.CertificateHandler
{
    protected override bool Validate(byte[] certificate, SslPolicyErrors found) => Accepts(certificate);

    public bool Accepts(byte[] data)
    {
        ArgumentNullException.ThrowIfNull(data);
        try
        {
            using var certificate = X509CertificateLoader.LoadCertificate(data);
            return publicKey.Length > 0 && certificate.GetPublicKeyString().Equals(publicKey, StringComparison.OrdinalIgnoreCase);
        }
        catch (CryptographicException)
        {
            return false;
        }
    }
}
