using System.Security.Cryptography;
using System.Text;
using Kestry.Serialization.Json;

namespace Servers;

/// <summary>
/// Stores cloud saves: a folder for each player, with a file for each table. Anybody who knows a player's public ID can
/// read the values. Writing also requires the private ID.
/// </summary>
public sealed class AccountServer(string folder)
{
    public HostResponse Answer(HostRequest request)
    {
        var parameters = request.Method == "GET"
            ? ReadQuery(request.Address)
            : Encoding.UTF8.GetString(request.Body).HashtableFromJson();
        string userId = GetText("userId"), privateId = GetText("privateId"), accounts = GetText("accountTable");
        if (userId.Length > 0 && !IsName(userId)) return new HostResponse(400, []);
        if (accounts.Length > 0 && !IsName(accounts)) return new HostResponse(400, []);
        switch (GetText("operation"))
        {
            case "validate" when accounts.Length > 0 && privateId.Length > 0:
                if (IsKnown(accounts, userId, privateId)) return HostResponse.Ok(userId);
                bool canAssignNewId = GetText("canAssignNewId") == "True";
                return HostResponse.Ok(canAssignNewId ? Add(accounts, Guid.NewGuid().ToString(), privateId) : "");
            case "doesidexist" when accounts.Length > 0:
                return HostResponse.Ok(ReadTable(FileOf(accounts)).ContainsKey(userId).ToString());
            case "read" or "update" when userId.Length > 0:
                var table = GetText("content").HashtableFromJson();
                if (table["TableName"] is not string name || !IsName(name)) return new HostResponse(400, []);
                var keys = (table["SaveKeys"] as ArrayList ?? [])
                    .OfType<Hashtable>()
                    .Where(static key => key["KeyName"] is string)
                    .ToArray();
                if (GetText("operation") == "read") return HostResponse.Ok(Read(userId, name, keys).ToJson()!);
                if (!IsKnown(accounts, userId, privateId)) return new HostResponse(403, []);
                return HostResponse.Ok(Update(userId, name, keys).ToJson()!);
            default: return new HostResponse(400, []);
        }

        string GetText(string key) => parameters[key] as string ?? "";
    }

    /// <summary>Adds a player to an account table, and returns the user ID.</summary>
    public string Add(string accounts, string userId, string privateId)
    {
        var all = ReadTable(FileOf(accounts));
        all[userId] = Fingerprint(privateId);
        Write(FileOf(accounts), all);
        return userId;
    }

    // ---- Authentication ----

    private bool IsKnown(string accounts, string userId, string privateId) =>
        accounts.Length > 0 && ReadTable(FileOf(accounts))[userId] as string == Fingerprint(privateId);

    // Only hashes are stored, because the IDs themselves would give access to the players' values to anybody who reads
    // this file.
    private static string Fingerprint(string privateId) =>
        Convert.ToHexStringLower(SHA256.HashData(Encoding.UTF8.GetBytes(privateId)));

    // ---- Saved values ----

    private Hashtable Read(string userId, string table, Hashtable[] requestedKeys)
    {
        var stored = ReadTable(FileOf(userId, table));
        if (requestedKeys.Length == 0) return CreateTable(table, stored.Values);
        var keys = requestedKeys.Select(key => stored[key["KeyName"]!]).Where(static key => key is not null);
        return CreateTable(table, keys.ToArray());
    }

    /// <param name="keys">Each with its "KeyName", "Type" and "Value". Other keys in the table are not changed.</param>
    public Hashtable Update(string userId, string table, params Hashtable[] keys)
    {
        var stored = ReadTable(FileOf(userId, table));
        foreach (var key in keys) stored[key["KeyName"]!] = key;
        Write(FileOf(userId, table), stored);
        return CreateTable(table, keys);
    }

    private static Hashtable CreateTable(string name, ICollection keys) =>
        new() { ["TableName"] = name, ["SaveKeys"] = new ArrayList(keys) };

    // ---- Files ----

    private string FileOf(string accounts) => Path.Combine(folder, accounts + ".json");
    private string FileOf(string userId, string table) => Path.Combine(folder, "players", userId, table + ".json");

    private static Hashtable ReadTable(string file) =>
        File.Exists(file) ? File.ReadAllText(file).HashtableFromJson() : [];

    private static void Write(string file, Hashtable table)
    {
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        SafeFile.Write(file, KestryJson.JSONEncode(table, humanReadable: true, sortKeysAlphabetically: true)!);
    }

    // Names from requests are used as file names, so they must not contain path separators.
    private static bool IsName(string text) =>
        text.Length is > 0 and <= 100 && text.All(static c => char.IsAsciiLetterOrDigit(c) || c is '-' or '_');

    private static Hashtable ReadQuery(Uri address)
    {
        var query = new Hashtable();
        foreach (var part in address.Query.TrimStart('?').Split('&'))
            if (part.Split('=', 2) is [var name, var value]) query[name] = Uri.UnescapeDataString(value);
        return query;
    }
}
