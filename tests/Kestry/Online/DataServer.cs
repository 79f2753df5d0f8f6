using System.Security.Cryptography;
using System.Text;
using Kestry.Serialization.Json;

namespace Kestry.Tests;

/// <summary>Answers as the real one does, and signs with a key pair of its own, whose public half it puts into the content.</summary>
internal sealed class DataServer
{
    public const string Address = "http://data.example/";

    private readonly RSA key = RSA.Create(2048);

    /// <summary>By key, as JSON text.</summary>
    public Dictionary<string, string> Documents { get; } = [];
    /// <summary>What was asked for, query by query, as it was written.</summary>
    public List<string[]> Questions { get; } = [];
    public List<string> Queries { get; } = [];
    public string Country { get; set; } = "FR";
    /// <summary>Changes a payload or the whole answer on its way.</summary>
    public Func<string, object?>? SpoilPayload { get; set; }
    public Func<WebAnswer, WebAnswer?>? SpoilAnswer { get; set; }

    public DataServer(ContentFolder content)
    {
        content.Write("a/Online/Services.asset.json", new Hashtable { ["type"] = "OnlineServices", ["ProductionURL"] = Address, ["PublicKey"] = key.ToXmlString(false) }.ToJson()!);
        WebHosts.Serve("data.example", Answer);
    }

    /// <summary>After the world began anew.</summary>
    public void Reopen() => WebHosts.Serve("data.example", Answer);

    public string Sign(string document) => document + "\0" + Convert.ToBase64String(key.SignData(Encoding.ASCII.GetBytes(document), HashAlgorithmName.SHA256, RSASignaturePadding.Pkcs1));

    private WebAnswer? Answer(WebCall call)
    {
        Queries.Add(call.Address.PathAndQuery);
        var wanted = call.Address.Query.TrimStart('?').Split('&').First(part => part.StartsWith("s="))[2..];
        string[] entries = [.. ((ArrayList)KestryJson.JSONDecode(Uri.UnescapeDataString(wanted))!).Cast<string>()];
        Questions.Add(entries);
        var answer = new Hashtable { ["IPLocationInfo"] = new Hashtable { ["country_iso_code"] = Country, ["subdivision_1_name"] = "Ontario" } };
        foreach (var entry in entries)
        {
            var (name, hash) = (entry.Split(':')[0], entry.Split(':').ElementAtOrDefault(1));
            if (!Documents.TryGetValue(name, out var document)) answer[name] = new Hashtable { ["error"] = "there is no such document" };
            else if (hash is not null && document.Contains($"\":hash\":\"{hash}\"")) answer[name] = ":hash:same";
            else answer[name] = SpoilPayload is null ? Sign(document) : SpoilPayload(Sign(document));
        }
        answer["query"] = new Hashtable { ["s"] = new ArrayList(entries.Select(entry => entry.Split(':')[0]).ToArray()) };
        var all = WebAnswer.Ok(answer.ToJson()!);
        return SpoilAnswer is null ? all : SpoilAnswer(all);
    }
}
