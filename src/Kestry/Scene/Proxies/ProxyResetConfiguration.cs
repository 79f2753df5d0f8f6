using Kestry.Configurations;
using Kestry.Extensions;
using Kestry.Saving;
using Kestry.Serialization.Json;

namespace Kestry.Proxies.Configurations;

/// <summary>Requests to forget what was stored of some objects, so that they stand again as they were made. Each is carried out once on each device.</summary>
public sealed class ProxyResetConfiguration : FilterableConfiguration
{
    private const string ProcessedKey = "ProxyResetProcessedRequestIds";

    public override string Key => "ProxyResetRequests";
    public Data? ResetData { get; set; }

    protected override void LoadFromJsonFile(JsonFile document) =>
        ResetData = document.Read<Hashtable[]>("Requests", null) is { } requests ? new() { Requests = [.. requests.OfType<Hashtable>().Select(Read)] } : null;

    private static Request Read(Hashtable request) => new() { ID = request.GetValue<string>("ID"), ProxyGuids = request.GetValue<string[]>("ProxyGuids") };

    /// <summary>
    /// Carries out those that are new to this device. While the child is in a place they wait for the next start: what stands there would be stored again as it stands.
    /// </summary>
    public void Apply()
    {
        if (ResetData?.Requests is not { } requests || Objects.FindActive<ObjectProxy>().Length > 0) return;
        var processed = SaveManager.Instance.Load(ProcessedKey, "")!.Split(';').ToList();
        int known = processed.Count;
        foreach (var request in requests)
        {
            if (request.ID is not { } id || processed.Contains(id)) continue;
            foreach (var proxy in request.ProxyGuids ?? [])
                if (!string.IsNullOrEmpty(proxy)) Scribe.Delete(ObjectProxyData.GetFilePath(SerializableGuid.FromContent(proxy)));  // whatever the text says, no other file is meant
            processed.Add(id);
        }
        if (processed.Count > known) SaveManager.Instance.Save(ProcessedKey, string.Join(';', processed), allowICloud: true);
    }

    [Known]
    public sealed class Data
    {
        public Request[]? Requests { get; set; }
    }

    [Known]
    public sealed class Request
    {
        public string? ID { get; set; }
        /// <summary>Also as content writes them, such as "Beach/RedBucket".</summary>
        public string[]? ProxyGuids { get; set; }
    }
}
