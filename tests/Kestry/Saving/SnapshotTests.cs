using System.IO.Compression;
using Kestry.Saving.Experimental;

namespace Kestry.Tests;

public sealed class SnapshotTests
{
    private static string Folder(string name) => Path.Combine(App.PersistentFolder, "Snapshot", name);

    private static SnapshotSavingService CreateService()
    {
        var service = new SnapshotSavingService();
        service.AddStorage(Saving.Experimental.Initialization.SavingInitializer.CreatePlayerPrefsStorage());
        return service;
    }

    [Fact]
    public void Saved_state_can_be_restored_from_archived_snapshots()
    {
        using var play = new Play();
        var service = CreateService();
        service.Save("Place", "Saltmere Bay");
        service.Save("Gifts", new List<int> { 1, 2 });
        service.Snapshot();
        service.StartSnapshotRecording();
        service.Save("Shimmers", 12345);
        service.Save("Shimmers", 6);
        service.SaveSnapshotRecording();
        service.Save("Place", "elsewhere");
        service.Save("Shimmers", 7);
        Assert.Equal(("elsewhere", 7), (service.Load("Place", ""), service.Load("Shimmers", 0)));

        File.WriteAllText(Path.Combine(Folder("Zips"), "Notes.txt"), "which state is which");
        var later = CreateService();
        later.LoadSnapshots();
        Assert.Equal(("Saltmere Bay", 6), (later.Load("Place", ""), later.Load("Shimmers", 0)));
        Assert.Equal([1, 2], later.Load<List<int>>("Gifts", null)!);
        Assert.Equal("usual", later.Load("Unknown", "usual"));
    }

    [Fact]
    public void Recorded_snapshot_contains_all_keys_except_removed_ones()
    {
        using var play = new Play();
        var store = new SnapshotKeyValueStorage();
        store.StartRecording();
        store.Set("Wish", "a whale");
        store.Set("Gifts", 2);
        store.Remove("Wish");
        store.SaveRecording();
        store.Clear();
        store.Load();
        Assert.Equal((false, 2), (store.ContainsKey("Wish"), store.Get<int>("Gifts")));
    }

    [Fact]
    public void Snapshots_cannot_write_files_outside_their_folder()
    {
        using var play = new Play();
        var service = CreateService();
        Assert.Throws<ArgumentException>(() => service.Save("../../Preferences.json", "gone"));
        using (var archive = ZipFile.Open(Path.Combine(Folder("Zips"), "2024-03-05T14-07-09.zip"), ZipArchiveMode.Create))
        using (var writer = new StreamWriter(archive.CreateEntry("../../../DeviceId").Open())) writer.Write("another");
        var device = App.DeviceId;
        Assert.ThrowsAny<IOException>(service.LoadSnapshots);
        Assert.Equal(device, File.ReadAllText(Path.Combine(App.PersistentFolder, "DeviceId")));
    }
}
