using System.Security.Cryptography;
using Kestry.Serialization.Json;
using Servers;

namespace Kestry.Tests;

/// <summary>The maker's configuration server at an address of its own, with a key pair whose public half it puts into the content.</summary>
internal sealed class DataServer
{
    public const string Address = "http://data.example/";

    // Making one takes longer than most tests.
    private static readonly RSA key = RSA.Create(2048);

    private readonly ConfigurationServer server;

    /// <summary>By key, as JSON text.</summary>
    public Dictionary<string, string> Documents { get; } = [];
    /// <summary>What was asked for, query by query, as it was written.</summary>
    public List<string[]> Questions { get; } = [];
    public List<string> Queries { get; } = [];
    public string Country { set => server.Country = value; }
    /// <summary>Changes a payload or the whole answer on its way.</summary>
    public Func<string, object?>? SpoilPayload { set => server.Spoil = value; }
    public Func<HostResponse, HostResponse?>? SpoilAnswer { get; set; }

    public DataServer(TestContent content)
    {
        server = new ConfigurationServer(key, name => Documents.GetValueOrDefault(name)) { Region = "Ontario" };
        content.Write("a/Online/Services.asset.json", new Hashtable { ["type"] = "OnlineServices", ["ProductionURL"] = Address, ["PublicKey"] = key.ToXmlString(false) }.ToJson()!);
        Reopen();
    }

    /// <summary>After the world began anew.</summary>
    public void Reopen() => WebHosts.Serve("data.example", Answer);

    private HostResponse? Answer(HostRequest call)
    {
        Queries.Add(call.Address.PathAndQuery);
        var wanted = call.Address.Query.TrimStart('?').Split('&').First(part => part.StartsWith("s="))[2..];
        Questions.Add([.. ((ArrayList)KestryJson.JSONDecode(Uri.UnescapeDataString(wanted))!).Cast<string>()]);
        var answer = server.Answer(call);
        return SpoilAnswer is null ? answer : SpoilAnswer(answer);
    }
}
