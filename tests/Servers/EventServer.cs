using Kestry.Serialization.Json;

namespace Servers;

/// <summary>Receives analytics events and appends them to a file, one event per line.</summary>
public sealed class EventServer(string file)
{
    /// <summary>Raised for each event, with its name and all data that the game has sent with it.</summary>
    public event Action<string, Hashtable>? Received;

    public HostResponse Answer(HostRequest request)
    {
        if (request.Method != "POST") return new HostResponse(405, []);
        var json = System.Text.Encoding.UTF8.GetString(request.Body);
        if (KestryJson.JSONDecode(json) is not ArrayList events) return new HostResponse(400, []);
        if (!events.Cast<object?>().All(IsEvent)) return new HostResponse(400, []);
        File.AppendAllLines(file, events.Cast<Hashtable>().Select(static e => e.ToJson()!));
        foreach (Hashtable e in events) Received?.Invoke((string)e["name"]!, e);
        return HostResponse.Ok("");
    }

    private static bool IsEvent(object? entry) => entry is Hashtable { Count: > 0 } table && table["name"] is string;
}
