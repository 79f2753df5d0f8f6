using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;
using Kestry.Authentication;
using Kestry.Authentication.Services;
using Kestry.Platforms;
using Kestry.Serialization.Json;

namespace Kestry.Tests.Platforms;

/// <summary>The older ways to know a device of the staff.</summary>
public sealed class InternalDeviceTests : IDisposable
{
    private readonly Play play = new();
    private readonly TestContent content = new();

    public void Dispose()
    {
        content.Dispose();
        play.Dispose();
    }

    [Theory, InlineData(false, true), InlineData(true, false)]
    public void Only_a_file_that_the_maker_signed_counts(bool isForged, bool counts)
    {
        using var maker = RSA.Create(2048);
        using var other = RSA.Create(2048);
        content.Write("staff/Authentication/Staff.asset.json", new Hashtable { ["type"] = "InternalDeviceSettings", ["PublicKey"] = maker.ToXmlString(false) }.ToJson()!);
        var request = new CertificateRequest("CN=staff", isForged ? other : maker, HashAlgorithmName.SHA256, RSASignaturePadding.Pkcs1);
        using var certificate = request.CreateSelfSigned(DateTimeOffset.UnixEpoch, DateTimeOffset.UnixEpoch.AddYears(200));
        File.WriteAllBytes(Path.Combine(Directory.CreateDirectory(Path.Combine(App.PackagedFolder, "Credentials")).FullName, "kestry.p12"), certificate.Export(X509ContentType.Pkcs12, "word"));
        Phone.Current.InstalledPackages = [AndroidInternalAppAuthenticationService.InternalAppPackageId];
        var service = new AndroidAuthenticationService();
        service.Refresh();
        play.Step();
        Assert.False(service.IsAuthenticated);

        SignatureFile.Write(AndroidAuthenticationService.SignatureFilePath, AndroidAuthenticationService.Payload, "word");
        service.Refresh();
        play.Step();
        Assert.Equal(counts, service.IsAuthenticated);
    }

    [Theory, InlineData(200, Reachability.LocalNetwork, true), InlineData(404, Reachability.LocalNetwork, false), InlineData(200, Reachability.Carrier, false)]
    public void The_makers_own_net_knows_its_devices(int status, Reachability net, bool isInternal)
    {
        content.Write("staff/Authentication/Staff.asset.json", """{"type": "InternalDeviceSettings", "Host": "inside.example"}""");
        App.ReachabilitySource = () => net;
        WebHosts.Serve("inside.example", call => new HostResponse(call.Address.AbsolutePath == "/internaldevice.json" ? status : 404, []));
        using var service = new Authentication.Legacy.Services.AuthenticationService();
        int told = 0;
        service.Updated += _ => told++;
        service.Refresh();
        play.Step(2);
        Assert.Equal((isInternal, isInternal ? 1 : 0), (service.IsAuthenticated, told));
    }

    [Fact]
    public void A_server_is_known_by_its_key_alone()
    {
        using var key = RSA.Create(1024);
        using var certificate = new CertificateRequest("CN=inside", key, HashAlgorithmName.SHA256, RSASignaturePadding.Pkcs1).CreateSelfSigned(DateTimeOffset.UnixEpoch, DateTimeOffset.UnixEpoch.AddYears(200));
        var known = Convert.ToHexStringLower(key.ExportRSAPublicKey());
        Assert.Equal(280, known.Length);
        Assert.True(new Authentication.Legacy.CertificateHandler(known).Accepts(certificate.RawData));
        Assert.False(new Authentication.Legacy.CertificateHandler(known[1..]).Accepts(certificate.RawData));
        Assert.False(new Authentication.Legacy.CertificateHandler("").Accepts([1, 2, 3]));
    }
}
