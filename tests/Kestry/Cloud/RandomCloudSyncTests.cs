using System.Text;
using Kestry.Configurations;
using Kestry.Core;
using Kestry.Networking;
using Kestry.Saving;
using Kestry.Saving.Cloud;
using Kestry.Serialization.Json;
using Kestry.UserData;
using Servers;

namespace Kestry.Tests.Online;

/// <summary>
/// Simulates a user with three devices in random sequences, during which the network and the account service fail. Once both work again, all three devices
/// and a new one must have the latest change of each value.
/// </summary>
public sealed class RandomCloudSyncTests
{
    /// <param name="Status">The HTTP status that the device receives: 0 if the connection breaks, null if there is never a response.</param>
    /// <param name="IsProcessed">Whether the service carries out the request.</param>
    private sealed record Network(string Name, int? Status, bool IsProcessed);

    private static readonly Network online = new("online", 200, true), offline = new("offline", 0, false), partial = new("only the first key is stored", 200, true);
    private static readonly Network[] networks = [online, offline, partial, new("refused", 0, false), new("response lost", 0, true), new("404", 404, false), new("503", 503, false),
        new("503, but stored", 503, true), new("no response", null, false)];

    /// <summary>"Coins" is encrypted, "Stage1" matches a wildcard, "Chair" is in another table, and only the new version of the app declares "Later".</summary>
    private static readonly string[] keys = ["Stars", "Coins", "Stage1", "Chair", "Later"];
    private const string Declared = """
        {"type": "CloudKeys", "_tableKeys": [{"TableName": "Game", "SaveKeys": [{"KeyName": "Stars"}, {"KeyName": "Coins", "IsEncrypted": true},
        {"KeyName": "Stage*", "IsWildcard": true}, {"KeyName": "Later", "CancelRead": false}]}, {"TableName": "Room", "SaveKeys": [{"KeyName": "Chair", "CancelRead": false}]}]}
        """;

    private sealed record Step(string Text, Action<DeviceSimulation> Apply)
    {
        public override string ToString() => Text;
    }

    /// <summary>
    /// The seeds to test. To test others, set a range: CLOUD_SYNC_SEEDS=1000-1299 dotnet test tests/Kestry -c Release --filter RandomCloudSync
    /// </summary>
    public static TheoryData<int> Seeds()
    {
        if (Environment.GetEnvironmentVariable("CLOUD_SYNC_SEEDS") is not { Length: > 0 } range) return [1, 2, 6, 12, 16, 17, 105, 120];
        var limits = range.Split('-').Select(int.Parse).ToArray();
        return [.. Enumerable.Range(limits[0], limits[^1] - limits[0] + 1)];
    }

    [Theory, MemberData(nameof(Seeds))]
    public void Latest_changes_reach_all_devices_in_random_sequences(int seed)
    {
        var random = new Random(seed);
        RandomSequences.Run(Enumerable.Range(0, 4).Select(_ => CreateSteps(random)), FindError);
    }

    private static List<Step> CreateSteps(Random random) => [.. Enumerable.Range(1, random.Next(4, 30)).Select(number =>
    {
        int device = random.Next(3), value = random.Next(2) == 0 ? random.Next(2) : number, frames = random.Next(2) == 0 ? 1 : random.Next(2, 40), requests = random.Next(2) == 0 ? 1 : 99;
        var (key, net) = (keys[random.Next(keys.Length)], networks[random.Next(networks.Length)]);
        return random.Next(20) switch
        {
            < 8 => new Step($"{key} = {value}", simulation => simulation.Change(key, value)),
            < 12 => new($"{frames} frames", simulation => simulation.Wait(frames)),
            < 16 => new($"{net.Name} ({requests})", simulation => simulation.SetNetwork(net, requests)),
            16 => new($"kill, then {device}", simulation => simulation.SwitchTo(device, isKilled: true)),
            17 => new($"new device {device}", simulation => simulation.SwitchTo(device, isNew: true)),
            18 => new($"new version on {device}", simulation => simulation.SwitchTo(device, isUpgraded: true)),
            _ => new($"device {device}", simulation => simulation.SwitchTo(device))
        };
    })];

    private static string? FindError(List<Step> steps)
    {
        using var content = new TestContent();
        using var play = new Play().ExpectErrors();
        var simulation = new DeviceSimulation(play, content);
        foreach (var step in steps) step.Apply(simulation);
        return simulation.FindError();
    }

    private sealed class Device
    {
        public string Name { get; } = Guid.NewGuid().ToString();
        public bool IsUpgraded { get; set; }
        /// <summary>The expected value of each key: the last one that was set on this device or downloaded from the cloud.</summary>
        public Dictionary<string, int?> Values { get; } = [];
        /// <summary>The values in the cloud, as far as the device can know them.</summary>
        public Dictionary<string, int> Known { get; } = [];
        /// <summary>Whether the device has downloaded all tables. After that, other devices must not change its <see cref="SynchronizedKeys"/> any more.</summary>
        public bool HasDownloaded { get; set; }
        /// <summary>Keys whose values the device has downloaded or uploaded.</summary>
        public HashSet<string> SynchronizedKeys { get; } = [];
        /// <summary>Keys that were in the cloud when the device was used for the first time. It must download them.</summary>
        public string[]? ExpectedKeys { get; set; }
    }

    private sealed record Change(string Key, int Value, Device On, int Time)
    {
        public int ArrivedAt { get; set; } = int.MaxValue;
    }

    private sealed class DeviceSimulation
    {
        private readonly Play play;
        private readonly TestContent content;
        private readonly Device[] devices = [new(), new(), new(), new()];      // the last one is only used by FindError
        private readonly List<Change> changes = [];
        private readonly AccountServer service;
        private Device device = null!;
        private Network net = online;
        private int faultyRequests, updates;                     // number of requests until the network works again; number of uploads so far

        public DeviceSimulation(Play play, TestContent content)
        {
            (this.play, this.content, service) = (play, content, new AccountServer(Path.Combine(content.Path, "service")));
            service.Add("KestryAccountIDs", "user", "private");
            content.Write("cloud/Configs/CloudSaving.json", """{"Enabled": true, "Url": "http://cloud.example/", "BatchLimit": 1, "BatchTime": 4}""");
            SwitchTo(0, isKilled: true);
        }

        public void Change(string key, int value)
        {
            // A device does not upload a value that is equal to the last one it has received from the cloud. But another device may have changed the value in
            // the cloud since then, so the test leaves out such changes.
            if (device.Values.GetValueOrDefault(key) != value && device.Known.TryGetValue(key, out int known) && known == value) return;
            SaveManager.Instance.Save(key, value);
            if (device.Values.GetValueOrDefault(key) != value) changes.Add(new(key, value, device, changes.Count));
            device.Values[key] = value;
        }

        public void Wait(int frames) => play.Step(frames, 0.5f);

        public void SetNetwork(Network newNetwork, int requests)
        {
            (net, faultyRequests) = (newNetwork, requests);
            KestryInternetReachability.Refresh();
        }

        public void SwitchTo(int next, bool isKilled = false, bool isNew = false, bool isUpgraded = false)
        {
            Wait(1);                                        // saves the changes to disk
            if (isKilled) play.Crash();
            else play.Restart();
            if (isNew) devices[next] = new();
            device = devices[next];
            device.ExpectedKeys ??= [.. changes.Where(static change => change.ArrivedAt < int.MaxValue).Select(static change => change.Key)];
            App.UserFolder = Path.Combine(content.Path, device.Name);
            // The old version of the app saved no "IsSent" flags for values that it had downloaded. So the test deletes these flags before the upgrade.
            if (isUpgraded && !device.IsUpgraded && CloudSaving.IsReadComplete)
                foreach (var key in keys.Where(key => !changes.Exists(change => change.Key == key && change.On == device)))
                {
                    Preferences.Delete(key + "IsSent");
                    device.SynchronizedKeys.Remove(key);
                }
            device.IsUpgraded |= isUpgraded;
            content.Write("cloud/CloudSaving/CloudSaveKeys.asset.json", device.IsUpgraded ? Declared : Declared.Replace("Later", "Never"));
            App.ReachabilitySource = () => net == offline ? Reachability.None : Reachability.LocalNetwork;
            _ = KestryInternetReachability.Instance;
            WebHosts.Fallback = Respond;
            DataServerClient.IsOffline = true;              // uses the installed configuration as if the server had sent it
            UserDataManager.SaveString("CloudSaveId", "user");
            UserDataManager.SaveString(KestryUserData.PrivateIdKey, "private");
            var saving = new CloudSaving();
            saving.Initialize(static () => { }, static () => Assert.Fail("CloudKeys not found"));
            CoreServices.Set<ICloudSaving>(saving);
        }

        private HostResponse? Respond(HostRequest call)
        {
            var current = net;
            if (current != offline && --faultyRequests <= 0) net = online;
            var request = Encoding.UTF8.GetString(call.Body);
            if (request.Contains("\"update\""))
            {
                updates++;
                foreach (var key in keys.Where(request.Contains)) device.Known.Remove(key);
            }
            if (current == partial && request.IndexOf("},{", StringComparison.Ordinal) is > 0 and var end) call = call with { Body = Encoding.UTF8.GetBytes(request[..end] + "}]}\"}") };
            var response = current.IsProcessed ? service.Answer(call) : null;
            if (current.Status != 200) return current.Status is { } status ? new HostResponse(status, []) : null;
            if (call.Method == "PUT") UpdateKnownValues(Encoding.UTF8.GetString(response!.Body).HashtableFromJson());
            device.HasDownloaded |= request.Contains("\"read\"") && request.Contains("Room");        // the last table
            return response;
        }

        /// <summary>Called when the device receives the values in the cloud.</summary>
        private void UpdateKnownValues(Hashtable table)
        {
            foreach (Hashtable key in (ArrayList)table["SaveKeys"]!)
            {
                var (name, value) = ((string)key["KeyName"]!, Convert.ToInt32(key["Value"]));
                var own = changes.FindLast(change => change.Key == name && change.On == device);
                device.Known[name] = value;
                if (own?.Value == value) own.ArrivedAt = Math.Min(own.ArrivedAt, changes.Count);
                bool isKept = !device.SynchronizedKeys.Add(name) && device.HasDownloaded;
                if (own is not { ArrivedAt: int.MaxValue } && (!isKept || value > device.Values.GetValueOrDefault(name))) device.Values[name] = value;
            }
        }

        /// <summary>Lets each device synchronize twice without errors, then a new one. Compares their values, and returns null if all are right.</summary>
        public string? FindError()
        {
            SetNetwork(online, 0);
            for (int i = 0; i <= 7; i++)
            {
                Wait(14);
                if (Array.Find(keys, key => key != "Later" && ValueOf(key) != device.Values.GetValueOrDefault(key)) is { } lost) return $"{lost} has the wrong value";
                if (i > 3 && Array.Find(device.ExpectedKeys!, static key => ValueOf(key) is null) is { } missed) return $"{missed} was not downloaded";
                if (i == 3) updates = 0;                    // all changes have been uploaded by now, so there must be no further uploads
                if (i < 7) SwitchTo(i < 6 ? i % 3 : 3, isUpgraded: true);
            }
            return updates > 0 ? "the uploads never end"
                : Array.Find(keys, key => !IsValidResult(key, ValueOf(key))) is { } missing ? $"{missing} is wrong on a new device"
                : play.LogErrors.FirstOrDefault(static error => error.Contains("Exception"));
        }

        private static int? ValueOf(string key) => SaveManager.Instance.ContainsEncryptedKey(key) || Preferences.Has(key) ? SaveManager.Instance.Load(key, 0) : null;

        /// <summary>
        /// Returns whether the value can be the final one. It can't if the same device has changed it later, or if another device has changed it after the
        /// upload. The old version of the app does not upload the key "Later", so changes of this key on different devices have no order.
        /// </summary>
        private bool IsValidResult(string key, int? value)
        {
            var all = changes.FindAll(change => change.Key == key);
            var last = all.FindAll(change => !all.Exists(later => later.Time > change.Time && !IsLost(later) && (later.On == change.On || key != "Later" && change.ArrivedAt <= later.Time)));
            return value is null ? last.TrueForAll(IsLost) : last.Exists(change => change.Value == value);

            bool IsLost(Change change) => change.ArrivedAt == int.MaxValue && !devices.Contains(change.On);     // never uploaded, and its device is gone
        }
    }
}
