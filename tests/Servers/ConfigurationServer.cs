using System.Security.Cryptography;
using System.Text;
using Kestry.Configurations;
using Kestry.Serialization.Json;

namespace Servers;

/// <summary>Gives the documents by which the game can be tuned, and signs each.</summary>
/// <param name="key">Whose public half the game knows.</param>
/// <param name="find">A document's text by its key, looked up anew each time; null for none.</param>
public sealed class ConfigurationServer(RSA key, Func<string, string?> find)
{
    /// <summary>Where it sees the devices.</summary>
    public string Country { get; set; } = "FR";
    public string Region { get; set; } = "";

    /// <summary>Changes a signed document on its way: another text, or something else altogether.</summary>
    public Func<string, object?>? Spoil { get; set; }

    /// <summary>A device asks for several documents at once, and names the hash of those that it has.</summary>
    public HostResponse Answer(HostRequest call)
    {
        var question = call.Address.Query.TrimStart('?').Split('&').FirstOrDefault(static part => part.StartsWith("s=", StringComparison.Ordinal)) ?? "";
        if (KestryJson.JSONDecode(Uri.UnescapeDataString(question[Math.Min(2, question.Length)..])) is not ArrayList entries) return new HostResponse(400, []);
        var answer = new Hashtable { ["IPLocationInfo"] = new Hashtable { ["country_iso_code"] = Country, ["subdivision_1_name"] = Region } };
        var keys = new ArrayList();
        foreach (var entry in entries.OfType<string>())
        {
            var (name, hash) = entry.Split(':', 2) is [var bare, var known] ? (bare, known) : (entry, "");
            keys.Add(name);
            if (find(name) is { } text) answer[name] = Give(text, hash);
        }
        answer["query"] = new Hashtable { ["s"] = keys };
        return HostResponse.Ok(answer.ToJson()!);
    }

    /// <summary>The document, a NUL and the signature. The text has no letter beyond ASCII: the game checks no other ones.</summary>
    public string Sign(string document) =>
        document + "\0" + Convert.ToBase64String(key.SignData(Encoding.ASCII.GetBytes(document), HashAlgorithmName.SHA256, RSASignaturePadding.Pkcs1));

    private object? Give(string text, string knownHash)
    {
        if (KestryJson.JSONDecode(text) is not Hashtable document) return new Hashtable { ["error"] = "the document is no table in braces" };
        document.Remove(DataServerClient.HashKey);
        var hash = Convert.ToHexStringLower(MD5.HashData(Encoding.ASCII.GetBytes(document.ToJson(sortKeysAlphabetically: true)!)));
        if (hash == knownHash) return DataServerClient.HashKey + ":same";
        document[DataServerClient.HashKey] = hash;
        var signed = Sign(document.ToJson()!);
        return Spoil is null ? signed : Spoil(signed);
    }
}
