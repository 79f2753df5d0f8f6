using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;
using Kestry.Authentication;
using Kestry.Authentication.Services;
using Kestry.Platforms;
using Kestry.Serialization.Json;

namespace Kestry.Tests.Platform;

/// <summary>
/// Tests the older ways to detect devices that belong to the publisher: by a signature file, or by access to the
/// publisher's network.
/// </summary>
public sealed class InternalDeviceTests : IDisposable
{
    private readonly Play _play = new();
    private readonly TestContent _content = new();

    public void Dispose()
    {
        _content.Dispose();
        _play.Dispose();
    }

    [Theory, InlineData(false, true), InlineData(true, false)]
    public void Internal_device_file_needs_the_signature_of_the_publisher(bool isForged, bool isAccepted)
    {
        using var publisherKey = RSA.Create(2048);
        using var otherKey = RSA.Create(2048);
        _content.Write("staff/Authentication/Staff.asset.json", new Hashtable { ["type"] = "InternalDeviceSettings", ["PublicKey"] = publisherKey.ToXmlString(false) }.ToJson()!);
        var signingKey = isForged ? otherKey : publisherKey;
        var request = new CertificateRequest("CN=staff", signingKey, HashAlgorithmName.SHA256, RSASignaturePadding.Pkcs1);
        var begin = DateTimeOffset.UnixEpoch;
        using var certificate = request.CreateSelfSigned(begin, begin.AddYears(200));
        var folder = Directory.CreateDirectory(Path.Combine(App.PackagedFolder, "Credentials")).FullName;
        File.WriteAllBytes(Path.Combine(folder, "kestry.p12"), certificate.Export(X509ContentType.Pkcs12, "word"));
        Phone.Current.InstalledPackages = [AndroidInternalAppAuthenticationService.InternalAppPackageId];
        var service = new AndroidAuthenticationService();
        service.Refresh();
        _play.Step();
        Assert.False(service.IsAuthenticated);

        SignatureFile.Write(AndroidAuthenticationService.SignatureFilePath, AndroidAuthenticationService.Payload, "word");
        service.Refresh();
        _play.Step();
        Assert.Equal(isAccepted, service.IsAuthenticated);
    }

    [Theory, InlineData(200, Reachability.LocalNetwork, true), InlineData(404, Reachability.LocalNetwork, false), InlineData(200, Reachability.Carrier, false)]
    public void Device_is_internal_if_it_reaches_the_publishers_internal_server(
        int status, Reachability reachability, bool isInternal)
    {
        _content.Write("staff/Authentication/Staff.asset.json", """{"type": "InternalDeviceSettings", "Host": "inside.example"}""");
        App.ReachabilitySource = () => reachability;
        WebHosts.Serve("inside.example", call => new HostResponse(call.Address.AbsolutePath == "/internaldevice.json" ? status : 404, []));
        using var service = new Authentication.Legacy.Services.AuthenticationService();
        int updates = 0;
        service.Updated += _ => updates++;
        service.Refresh();
        _play.Step(2);
        Assert.Equal((isInternal, isInternal ? 1 : 0), (service.IsAuthenticated, updates));
    }

    [Fact]
    public void Internal_server_certificate_is_checked_by_its_public_key_only()
    {
        using var key = RSA.Create(1024);
        var request = new CertificateRequest("CN=inside", key, HashAlgorithmName.SHA256, RSASignaturePadding.Pkcs1);
        var begin = DateTimeOffset.UnixEpoch;
        using var certificate = request.CreateSelfSigned(begin, begin.AddYears(200));
        var publicKey = Convert.ToHexStringLower(key.ExportRSAPublicKey());
        Assert.Equal(280, publicKey.Length);
        Assert.True(new Authentication.Legacy.CertificateHandler(publicKey).Accepts(certificate.RawData));
        Assert.False(new Authentication.Legacy.CertificateHandler(publicKey[1..]).Accepts(certificate.RawData));
        Assert.False(new Authentication.Legacy.CertificateHandler("").Accepts([1, 2, 3]));
    }
}
