using Kestry.Configurations;
using Kestry.Core;
using Kestry.Initialization;
using Kestry.KestryNetwork;
using Kestry.Networking;
using Kestry.Platforms;

namespace Kestry.Tests.KestryNetwork;

/// <summary>Starts one of the publisher's apps, with six other apps that it can promote.</summary>
internal sealed class CrossPromotionFixture : IDisposable
{
    private readonly TestContent _content = new();

    /// <param name="installed">Codes of the other apps that are installed on this device.</param>
    public CrossPromotionFixture(params string[] installed)
    {
        foreach (var configuration in (string[])["AdvertisementHelper", "ABTest"]) Write("Configs/" + configuration, """{"Enabled": false}""");
        Write("Configs/KestryNetwork", """{"BaseURI": "https://toys.example/{0}"}""");
        Write("Initialization/FrameworkSettings.asset", """{"type": "FrameworkSettings", "_settings": ["Settings"]}""");
        Write("Settings.asset", """{"type": "KestryNetworkSettings", "ProjectID": "TOY"}""");
        Write("Network.asset", """{"type": "KestryNetworkInitializer"}""");
        DataServerClient.IsOffline = true;
        App.ReachabilitySource = static () => Reachability.LocalNetwork;
        DataServerClient.PrewarmInstance();
        KestryInternetReachability.PrewarmInstance();
        var installedPackages = KestryAndroidPackageIds.All.Where(package => installed.Contains(package.Value));
        Phone.Current.InstalledPackages = [App.Identifier, .. installedPackages.Select(static package => package.Key)];
        Resources.Load<KestryNetworkInitializer>("Network")!.Initialize();
        var media = new CrossPromotionService();
        media.Initialize();
        CoreServices.Set<ICrossPromotionService>(media);
        var apps = ((string[])["BBA", "CCO", "LLO", "MGA", "PPO", "TWH"]).Select(static code =>
            $$"""  "{{code}}": {"StoreKey": "toy.{{code}}", "IconURI": [{"URI": "{{code}}_icon.png"}], "EndCardText": "The {{code}}"}  """);
        Read<KestryNetworkCreativesConfiguration>("{\"Creatives\": {" + string.Join(',', apps) + "}}");
    }

    public Play Play { get; } = new();

    public void Write(string path, string text) => _content.Write($"test/{path}.json", text);

    public static T Read<T>(string text) where T : DynamicConfiguration
    {
        var configuration = DynamicConfiguration.Create<T>();
        configuration.LoadFromJsonString(text);
        return configuration;
    }

    public void Dispose()
    {
        Play.Dispose();
        _content.Dispose();
    }
}
