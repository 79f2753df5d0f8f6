using System.Security.Cryptography;
using System.Text;
using Kestry.Serialization.Json;

namespace Servers;

/// <summary>
/// Keeps parts of saved games for players who may come back on another device: a folder for each player, a file for each table. Anybody who knows a
/// player's public id may read; only who knows the private one, too, may write.
/// </summary>
public sealed class AccountServer(string folder)
{
    public HostResponse Answer(HostRequest call)
    {
        var question = call.Method == "GET" ? ReadQuery(call.Address) : Encoding.UTF8.GetString(call.Body).HashtableFromJson();
        string userId = Text("userId"), privateId = Text("privateId"), accounts = Text("accountTable");
        if (userId.Length > 0 && !IsName(userId) || accounts.Length > 0 && !IsName(accounts)) return new HostResponse(400, []);
        switch (Text("operation"))
        {
            case "validate" when accounts.Length > 0 && privateId.Length > 0:
                if (!IsKnown(accounts, userId, privateId)) userId = Text("canAssignNewId") == "True" ? Add(accounts, Guid.NewGuid().ToString(), privateId) : "";
                return HostResponse.Ok(userId);
            case "doesidexist" when accounts.Length > 0: return HostResponse.Ok(ReadTable(FileOf(accounts)).ContainsKey(userId).ToString());
            case "read" or "update" when userId.Length > 0 && Text("content").HashtableFromJson() is var table && table["TableName"] is string name && IsName(name):
                var sent = (table["SaveKeys"] as ArrayList ?? []).OfType<Hashtable>().Where(static key => key["KeyName"] is string).ToArray();
                if (Text("operation") == "read") return HostResponse.Ok(Read(userId, name, sent).ToJson()!);
                return IsKnown(accounts, userId, privateId) ? HostResponse.Ok(Update(userId, name, sent).ToJson()!) : new HostResponse(403, []);
            default: return new HostResponse(400, []);
        }

        string Text(string key) => question[key] as string ?? "";
    }

    /// <summary>A player who came here in another way.</summary>
    public string Add(string accounts, string userId, string privateId)
    {
        var all = ReadTable(FileOf(accounts));
        all[userId] = Fingerprint(privateId);
        Write(FileOf(accounts), all);
        return userId;
    }

    // ---- Who is it? ----

    private bool IsKnown(string accounts, string userId, string privateId) => accounts.Length > 0 && ReadTable(FileOf(accounts))[userId] as string == Fingerprint(privateId);

    // The id itself opens the player's values to whoever reads this file.
    private static string Fingerprint(string privateId) => Convert.ToHexStringLower(SHA256.HashData(Encoding.UTF8.GetBytes(privateId)));

    // ---- What the player has ----

    private Hashtable Read(string userId, string table, Hashtable[] wanted)
    {
        var stored = ReadTable(FileOf(userId, table));
        return Table(table, wanted.Length == 0 ? stored.Values : wanted.Select(key => stored[key["KeyName"]!]).Where(static key => key is not null).ToArray());
    }

    /// <param name="sent">Each with its "KeyName", "Type" and "Value". The others stay.</param>
    public Hashtable Update(string userId, string table, params Hashtable[] sent)
    {
        var stored = ReadTable(FileOf(userId, table));
        foreach (var key in sent) stored[key["KeyName"]!] = key;
        Write(FileOf(userId, table), stored);
        return Table(table, sent);
    }

    private static Hashtable Table(string name, ICollection keys) => new() { ["TableName"] = name, ["SaveKeys"] = new ArrayList(keys) };

    // ---- Files ----

    private string FileOf(string accounts) => Path.Combine(folder, accounts + ".json");
    private string FileOf(string userId, string table) => Path.Combine(folder, "players", userId, table + ".json");

    private static Hashtable ReadTable(string file) => File.Exists(file) ? File.ReadAllText(file).HashtableFromJson() : [];

    private static void Write(string file, Hashtable table)
    {
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        SafeFile.Write(file, KestryJson.JSONEncode(table, humanReadable: true, sortKeysAlphabetically: true)!);
    }

    // They come from outside and name files.
    private static bool IsName(string text) => text.Length is > 0 and <= 100 && text.All(static c => char.IsAsciiLetterOrDigit(c) || c is '-' or '_');

    private static Hashtable ReadQuery(Uri address)
    {
        var query = new Hashtable();
        foreach (var part in address.Query.TrimStart('?').Split('&'))
            if (part.Split('=', 2) is [var name, var value]) query[name] = Uri.UnescapeDataString(value);
        return query;
    }
}
