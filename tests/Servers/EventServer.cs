using Kestry.Serialization.Json;

namespace Servers;

/// <summary>Takes what the game reports, and keeps it in a file: an event a line.</summary>
public sealed class EventServer(string file)
{
    /// <summary>An event's name, and all that came with it.</summary>
    public event Action<string, Hashtable>? Received;

    public HostResponse Answer(HostRequest call)
    {
        if (call.Method != "POST") return new HostResponse(405, []);
        if (KestryJson.JSONDecode(System.Text.Encoding.UTF8.GetString(call.Body)) is not ArrayList events || events.Cast<object?>().Any(static e => e is not Hashtable { Count: > 0 } told || told["name"] is not string)) return new HostResponse(400, []);
        File.AppendAllLines(file, events.Cast<Hashtable>().Select(static e => e.ToJson()!));
        foreach (Hashtable e in events) Received?.Invoke((string)e["name"]!, e);
        return HostResponse.Ok("");
    }
}
