using Kestry.Core;
using Kestry.Proxies;
using Kestry.Saving.FileStorage;
using Kestry.Serialization.MessagePack;

namespace Bench;

/// <summary>The cost of writing and reading saved games.</summary>
public static class Saving
{
    [Measure]
    public static void Save_file()
    {
        var folder = Directory.CreateTempSubdirectory("trotlings-bench");
        try
        {
            var path = Path.Combine(folder.FullName, "appSaveFile.ssf");
            var file = new SignedSaveFile(path, "device");
            for (int i = 0; i < 2000; i++) file.Save($"Places/{i % 7}/Thing{i}", i % 3 == 0 ? i : i % 3 == 1 ? i / 7f : $"text {i}");
            var (save, _) = Measurements.Time(() => file.Save(), 200, 200);
            var (load, _) = Measurements.Time(() => new SignedSaveFile(path, "device").Load(), 200, 200);
            Measurements.Report("saving: writing 2,000 keys", save, "ms", double.NaN);
            Measurements.Report("saving: writing and reading 2,000 keys", save + load, "ms", 15);
        }
        finally
        {
            folder.Delete(recursive: true);
        }
    }

    [Measure]
    public static void Proxy_records()
    {
        Kestry.StoredRecords.Register();
        var serializer = new MessagePackSerializer();
        var records = Enumerable.Range(0, 300).Select(i => new ObjectProxyData
        {
            Name = $"Thing {i}", AssetReference = new("0123456789abcdef0123456789abcdef"), Position = new(i, 0, i), Tags = ["Prop"]
        }).ToArray();
        var (write, bytes) = Measurements.Time(() =>
        {
            foreach (var record in records) serializer.ToBytes(record);
        });
        Measurements.Report("saving: serializing 300 proxy records", write, "ms", 5);
        Measurements.Report("saving: serializing a proxy record, allocated", bytes / 300.0, "bytes", double.NaN);
        var stored = records.Select(serializer.ToBytes).ToArray();
        var (read, _) = Measurements.Time(() =>
        {
            foreach (var record in stored) serializer.FromBytes<ObjectProxyData>(record);
        });
        Measurements.Report("saving: deserializing 300 proxy records", read, "ms", double.NaN);
    }

    [Measure]
    public static void Service_lookup()
    {
        CoreServices.Set<IDisposable>(new MemoryStream());
        var (_, bytes) = Measurements.Time(() =>
        {
            for (int i = 0; i < 1000; i++) CoreServices.Get<IDisposable>();
        });
        Measurements.Report("services: 1,000 lookups, allocated", bytes, "bytes", 1);
    }
}
