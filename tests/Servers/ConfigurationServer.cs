using System.Security.Cryptography;
using System.Text;
using Kestry.Configurations;
using Kestry.Serialization.Json;

namespace Servers;

/// <summary>Serves the remote configuration of the game, and signs each document.</summary>
/// <param name="key">The private key for the signatures. The game knows its public key.</param>
/// <param name="find">
/// Returns the text of a document, or null if it does not exist. Called for each request, so that documents can be
/// edited.
/// </param>
public sealed class ConfigurationServer(RSA key, Func<string, string?> find)
{
    /// <summary>The country that the server reports for all devices.</summary>
    public string Country { get; set; } = "FR";
    public string Region { get; set; } = "";

    /// <summary>Modifies a signed document before it is sent.</summary>
    /// <remarks>The result can also be something other than text.</remarks>
    public Func<string, object?>? ModifyDocument { get; set; }

    /// <summary>Responds to a request for several documents.</summary>
    /// <remarks>The device also sends the hashes of the documents that it already has.</remarks>
    public HostResponse Answer(HostRequest request)
    {
        var parameters = request.Address.Query.TrimStart('?').Split('&');
        var list = Array.Find(parameters, static part => part.StartsWith("s=", StringComparison.Ordinal)) ?? "";
        var json = Uri.UnescapeDataString(list[Math.Min(2, list.Length)..]);
        if (KestryJson.JSONDecode(json) is not ArrayList entries) return new HostResponse(400, []);
        var response = new Hashtable { ["IPLocationInfo"] = new Hashtable { ["country_iso_code"] = Country, ["subdivision_1_name"] = Region } };
        var keys = new ArrayList();
        foreach (var entry in entries.OfType<string>())
        {
            var parts = entry.Split(':', 2);
            var name = parts[0];
            var hash = parts.Length > 1 ? parts[1] : "";
            keys.Add(name);
            if (find(name) is { } text) response[name] = CreatePayload(text, hash);
        }
        response["query"] = new Hashtable { ["s"] = keys };
        return HostResponse.Ok(response.ToJson()!);
    }

    /// <summary>Returns the document, a NUL character and the signature.</summary>
    /// <remarks>The document must be ASCII: the game cannot verify other characters.</remarks>
    public string Sign(string document)
    {
        var bytes = Encoding.ASCII.GetBytes(document);
        var signature = key.SignData(bytes, HashAlgorithmName.SHA256, RSASignaturePadding.Pkcs1);
        return document + "\0" + Convert.ToBase64String(signature);
    }

    private object? CreatePayload(string text, string knownHash)
    {
        if (KestryJson.JSONDecode(text) is not Hashtable document) return new Hashtable { ["error"] = "the document is not a JSON object" };
        document.Remove(DataServerClient.HashKey);
        var sorted = document.ToJson(sortKeysAlphabetically: true)!;
        var hash = Convert.ToHexStringLower(MD5.HashData(Encoding.ASCII.GetBytes(sorted)));
        if (hash == knownHash) return DataServerClient.HashKey + ":same";
        document[DataServerClient.HashKey] = hash;
        var signed = Sign(document.ToJson()!);
        return ModifyDocument is null ? signed : ModifyDocument(signed);
    }
}
