using System.Security.Cryptography;
using Kestry.Serialization.Json;
using Servers;

namespace Kestry.Tests;

/// <summary>Fake of the publisher's data server.</summary>
/// <remarks>Has its own address and key pair, and adds the public key to the content.</remarks>
internal sealed class FakeDataServer
{
    public const string Address = "http://data.example/";

    // Shared by all tests, because creating a key takes longer than most of them.
    private static readonly RSA s_key = RSA.Create(2048);

    private readonly ConfigurationServer _server;

    public FakeDataServer(TestContent content)
    {
        _server = new ConfigurationServer(s_key, name => Documents.GetValueOrDefault(name)) { Region = "Ontario" };
        content.Write("a/Online/Services.asset.json", new Hashtable { ["type"] = "OnlineServices", ["ProductionURL"] = Address, ["PublicKey"] = s_key.ToXmlString(false) }.ToJson()!);
        Start();
    }

    /// <summary>The documents by key, as JSON.</summary>
    public Dictionary<string, string> Documents { get; } = [];
    /// <summary>The keys in each query, followed by the hash if the device has sent one.</summary>
    public List<string[]> RequestedKeys { get; } = [];
    /// <summary>Path and parameters of each query.</summary>
    public List<string> Queries { get; } = [];
    public string Country { set => _server.Country = value; }
    /// <summary>Changes each document after it was signed.</summary>
    public Func<string, object?>? ChangePayload { set => _server.ModifyDocument = value; }
    /// <summary>Changes the whole response. Null stands for no response.</summary>
    public Func<HostResponse, HostResponse?>? ChangeResponse { get; set; }

    /// <summary>Has to be called again after each restart of the game.</summary>
    public void Start() => WebHosts.Serve("data.example", Respond);

    private HostResponse? Respond(HostRequest call)
    {
        Queries.Add(call.Address.PathAndQuery);
        var keys = call.Address.Query.TrimStart('?').Split('&').First(part => part.StartsWith("s="))[2..];
        RequestedKeys.Add([.. ((ArrayList)KestryJson.JSONDecode(Uri.UnescapeDataString(keys))!).Cast<string>()]);
        var response = _server.Answer(call);
        return ChangeResponse is null ? response : ChangeResponse(response);
    }
}
