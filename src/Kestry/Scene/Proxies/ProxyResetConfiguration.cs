using Kestry.Configurations;
using Kestry.Extensions;
using Kestry.Saving;
using Kestry.Serialization.Json;

namespace Kestry.Proxies.Configurations;

/// <summary>
/// Remote configuration that deletes the saved data of objects, so that they return to their authored state. Each
/// request is carried out once per device.
/// </summary>
public sealed class ProxyResetConfiguration : FilterableConfiguration
{
    private const string ProcessedKey = "ProxyResetProcessedRequestIds";

    public override string Key => "ProxyResetRequests";
    public Data? ResetData { get; set; }

    protected override void LoadFromJsonFile(JsonFile document)
    {
        var requests = document.Read<Hashtable[]>("Requests", null);
        ResetData = requests is null ? null : new() { Requests = [.. requests.OfType<Hashtable>().Select(Read)] };
    }

    private static Request Read(Hashtable request) =>
        new() { ID = request.GetValue<string>("ID"), ProxyGuids = request.GetValue<string[]>("ProxyGuids") };

    /// <summary>Deletes the saved data of all objects that are listed in a request.</summary>
    /// <remarks>Each request is carried out once on each device.</remarks>
    public void Apply()
    {
        // If a stage is loaded, its objects save their state again after it was deleted. So wait for the next launch.
        if (ResetData?.Requests is not { } requests || Objects.FindActive<ObjectProxy>().Length > 0) return;
        var processed = SaveManager.Instance.Load(ProcessedKey, "")!.Split(';').ToList();
        int previousCount = processed.Count;
        foreach (var request in requests)
        {
            if (request.ID is not { } id || processed.Contains(id)) continue;
            foreach (var proxy in request.ProxyGuids ?? [])
                // Each name is converted to a GUID before it becomes part of a path, so the configuration can't delete
                // any other files.
                if (!string.IsNullOrEmpty(proxy))
                    Scribe.Delete(ObjectProxyData.GetFilePath(SerializableGuid.FromContent(proxy)));
            processed.Add(id);
        }
        if (processed.Count > previousCount)
            SaveManager.Instance.Save(ProcessedKey, string.Join(';', processed), allowICloud: true);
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
        /// <summary>
        /// The IDs of proxies: GUIDs, or names such as "Beach/RedBucket", which are converted to GUIDs.
        /// </summary>
        /// <remarks>
        /// If a proxy has a <c>_formerID</c>, list both IDs. Otherwise, the data for the former ID is used again.
        /// </remarks>
        public string[]? ProxyGuids { get; set; }
    }
}
