using Kestry.Configurations;
using Kestry.Initialization;
using Kestry.Networking;
using Servers;

namespace Kestry.Tests.Online;

public sealed class DevelopmentServersTests : IDisposable
{
    private readonly Play _play = new();
    private readonly TestContent _content = new();
    private readonly string _originalFolder = DevelopmentServers.Folder;

    public DevelopmentServersTests()
    {
        DevelopmentServers.Folder = Path.Combine(App.UserFolder, "servers");
        _content.Write("a/Online/Services.asset.json", """{"type": "OnlineServices", "ProductionURL": "https://maker.example/"}""");
        _content.Write("a/Settings.asset.json", """{"type": "ConfigurationsSettings", "_isOffline": true}""");
        _content.Write("a/Initialization/FrameworkSettings.asset.json", """{"type": "FrameworkSettings", "_settings": ["Settings"]}""");
    }

    public void Dispose()
    {
        DevelopmentServers.Folder = _originalFolder;
        _content.Dispose();
        _play.Dispose();
    }

    private static bool IsOffline => FrameworkSettings.Instance!.Get<ConfigurationsSettings>()!.IsOffline;

    [Fact]
    public void Game_is_online_while_its_development_servers_are_running()
    {
        var servers = new PublisherServers(Path.Combine(App.UserFolder, "source"));
        var listener = servers.Open();
        DevelopmentServers.Connect();
        var services = OnlineServices.Instance!;
        Assert.Equal(
            (listener.Address.AbsoluteUri, servers.Key.ToXmlString(false), false),
            (services.ProductionURL, services.PublicKey, IsOffline));
        KestryInternetReachability.PrewarmInstance();
        Assert.True(KestryInternetReachability.IsInternetReachable);
        listener.Dispose();
        DevelopmentServers.CheckRunning(listener.Address.Port);
        _play.Step();
        Assert.False(KestryInternetReachability.IsInternetReachable);
    }

    [Theory, InlineData(null), InlineData("https://elsewhere.example/"), InlineData("nonsense")]
    public void Only_development_servers_on_this_machine_are_used(string? address)
    {
        new PublisherServers(Path.Combine(App.UserFolder, "source")).Open().Dispose();
        if (address is null) File.Delete(DevelopmentServers.AddressFile);
        else File.WriteAllText(DevelopmentServers.AddressFile, address);
        DevelopmentServers.Connect();
        Assert.Equal(("https://maker.example/", true), (OnlineServices.Instance!.ProductionURL, IsOffline));
    }
}
