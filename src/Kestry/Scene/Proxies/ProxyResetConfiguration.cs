using System.Text;
using Kestry.Configurations;
using Kestry.Saving;
using Kestry.Serialization.Json;

namespace Kestry.Proxies.Configurations;

/// <summary>Requests to forget what was stored of some objects, so that they stand again as they were made. Each is carried out once on each device.</summary>
public sealed class ProxyResetConfiguration : FilterableConfiguration
{
    private const string ProcessedKey = "ProxyResetProcessedRequestIds";

    private readonly JsonSerializer _serializer = new();

    public override string Key => "ProxyResetRequests";
    public Data? ResetData { get; set; }

    protected override void LoadFromJsonFile(JsonFile document) =>
        ResetData = _serializer.FromBytes<Data>(Encoding.UTF8.GetBytes(document.ToJson())) is { Requests: not null } data ? data : null;

    /// <summary>Carries out those that are new to this device.</summary>
    public void Apply()
    {
        if (ResetData?.Requests is not { } requests) return;
        var processed = SaveManager.Instance.Load(ProcessedKey, "")!.Split(';').ToList();
        int known = processed.Count;
        foreach (var request in requests)
        {
            if (request?.ID is not { } id || processed.Contains(id)) continue;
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
