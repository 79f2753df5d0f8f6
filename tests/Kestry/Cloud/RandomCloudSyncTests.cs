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
/// Simulates a user with three devices in random sequences, during which the network and the account service fail. Once
/// both work again, all three devices and a new one must have the latest change of each value. If a device can't know
/// which one is later, the higher number must be kept.
/// </summary>
public sealed class RandomCloudSyncTests
{
    /// <param name="Status">
    /// The HTTP status that the device receives: 0 if the connection breaks, null if there is never a response.
    /// </param>
    /// <param name="IsProcessed">Whether the service carries out the request.</param>
    private sealed record Network(string Name, int? Status, bool IsProcessed);

    private const string Declared = """
        {"type": "CloudKeys", "_tableKeys": [{"TableName": "Game", "SaveKeys": [{"KeyName": "Stars"}, {"KeyName": "Coins", "IsEncrypted": true},
        {"KeyName": "Stage*", "IsWildcard": true}, {"KeyName": "Later"}]}, {"TableName": "Room", "SaveKeys": [{"KeyName": "Chair"}, {"KeyName": "Tour", "CancelRead": false}]}]}
        """;

    private static readonly Network s_online = new("online", 200, true);
    private static readonly Network s_offline = new("offline", 0, false);
    private static readonly Network s_partial = new("only the first key is stored", 200, true);
    private static readonly Network[] s_networks =
    [
        s_online, s_offline, s_partial,
        new("refused", 0, false), new("response lost", 0, true), new("404", 404, false),
        new("503", 503, false), new("503, but stored", 503, true), new("no response", null, false)
    ];

    /// <summary>
    /// "Coins" is encrypted, "Stage1" matches a wildcard, "Chair" is in another table, and only the new version of the
    /// app declares "Later". The app saves "Tour" by itself, so changes before the initial download don't take
    /// precedence over the cloud.
    /// </summary>
    private static readonly string[] s_keys = ["Stars", "Coins", "Stage1", "Chair", "Later", "Tour"];

    /// <summary>
    /// The seeds to test. To test others, set a range: CLOUD_SYNC_SEEDS=1000-1299 dotnet test tests/Kestry -c Release
    /// --filter RandomCloudSync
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
        var sequences = Enumerable.Range(0, 8).Select(index =>
            index < 4 ? CreateSteps(random) : AddRestoredDevices(CreateSteps(random), random));
        RandomSequences.Run(sequences, FindError);
    }

    /// <summary>The shortest sequences that have failed, from the output of the random tests.</summary>
    [Theory]
    [InlineData("Later = 19; new version on 2; Later = 8")]                       // an update begins to synchronize a value that was only saved on the devices
    [InlineData("Stars = 500; 9 frames; backup restored on 1; 1 frames; 503 (1); 9 frames")]
    [InlineData("9 frames; new version on 0; 1 frames; 503 (1); 9 frames")]
    [InlineData("5 frames; Tour = 7; backup restored on 1; Tour = 6")]
    [InlineData("1 frames; new version on 0; 2 frames; Stars = 0; 25 frames; refused (99); device 0; Stars = 17; backup restored on 1; Stars = 21")]        // a change between the downloads of two tables
    [InlineData("Coins = 3; 8 frames; new device 0; Coins = 0; new device 1")]
    public void Latest_changes_reach_all_devices_in_known_sequences(string steps) =>
        Assert.Null(FindError([.. steps.Split("; ")]));

    /// <summary>
    /// Adds what happens to a family when a tablet breaks: the child plays on a new one, which only has the IDs from
    /// the backup. The service may fail for a single request then. The app may also be updated, and synchronize a value
    /// that was only saved on the devices until then.
    /// </summary>
    private static List<string> AddRestoredDevices(List<string> steps, Random random)
    {
        for (int count = random.Next(1, 4); count > 0; count--)
        {
            var added = new List<string> { $"{s_keys[random.Next(4, s_keys.Length)]} = {random.Next(1, 30)}" };
            if (random.Next(2) == 0) added.Add($"{s_networks[random.Next(s_networks.Length)].Name} (1)");
            added.Add($"{(random.Next(2) == 0 ? "backup restored" : "new version")} on {random.Next(3)}");
            steps.InsertRange(random.Next(steps.Count + 1), added);
        }
        return steps;
    }

    private static List<string> CreateSteps(Random random)
    {
        int count = random.Next(4, 30);
        return [.. Enumerable.Range(1, count).Select(number => CreateStep(random, number))];
    }

    private static string CreateStep(Random random, int number)
    {
        int device = random.Next(3);
        int value = random.Next(2) == 0 ? random.Next(2) : number;
        int frames = random.Next(2) == 0 ? 1 : random.Next(2, 40);
        int requests = random.Next(2) == 0 ? 1 : 99;
        var (key, net) = (s_keys[random.Next(5)], s_networks[random.Next(s_networks.Length)]);
        return random.Next(20) switch
        {
            < 8 => $"{key} = {value}",
            < 12 => $"{frames} frames",
            < 16 => $"{net.Name} ({requests})",
            16 => $"crash, then device {device}",
            17 => $"new device {device}",
            18 => $"new version on {device}",
            _ => $"device {device}"
        };
    }

    private static string? FindError(List<string> steps)
    {
        using var content = new TestContent();
        using var play = new Play().ExpectErrors();
        var simulation = new DeviceSimulation(play, content);
        foreach (var step in steps) Run(step, simulation);
        return simulation.FindError();
    }

    private static void Run(string step, DeviceSimulation simulation)
    {
        var words = step.Split(' ');
        int number = int.Parse(words[^1] == "frames" ? words[0] : words[^1].Trim('(', ')'));
        if (words is [var key, "=", _])
            simulation.Change(key, number);
        else if (words is [_, "frames"])
            simulation.Wait(number);
        else if (Array.Find(s_networks, net => step.StartsWith(net.Name + " (", StringComparison.Ordinal)) is { } net)
            simulation.SetNetwork(net, number);
        else
        {
            simulation.SwitchTo(
                number,
                isCrashed: words[0] == "crash,",
                isNew: step.StartsWith("new device", StringComparison.Ordinal),
                isRestored: words[0] == "backup",
                isUpgraded: step.StartsWith("new version", StringComparison.Ordinal));
        }
    }

    private sealed class Device
    {
        public string Name { get; } = Guid.NewGuid().ToString();
        public bool IsUpgraded { get; set; }
        /// <summary>
        /// The expected value of each key: the last one that was set on this device or downloaded from the cloud.
        /// </summary>
        public Dictionary<string, int?> Values { get; } = [];
        /// <summary>The values in the cloud, as far as the device can know them.</summary>
        public Dictionary<string, int> Known { get; } = [];
        /// <summary>Whether the device has downloaded all tables since its installation.</summary>
        public bool HasDownloaded { get; set; }
        /// <summary>True until the device has downloaded all tables that its version of the app declares.</summary>
        public bool IsDownloadDue { get; set; } = true;
        /// <summary>Keys whose values the device has downloaded or uploaded.</summary>
        /// <remarks>Other devices must not replace them any more, except by higher numbers.</remarks>
        public HashSet<string> SynchronizedKeys { get; } = [];
        /// <summary>Keys that were changed on the device and not uploaded yet.</summary>
        /// <remarks>Their values take precedence over the cloud.</remarks>
        public HashSet<string> ChangedKeys { get; } = [];
        /// <summary>Keys that were in the cloud when the device was used for the first time.</summary>
        /// <remarks>It must download them.</remarks>
        public string[]? ExpectedKeys { get; set; }
    }

    private sealed record Change(string Key, int Value, Device On, int Time)
    {
        public int ArrivedAt { get; set; } = int.MaxValue;
        /// <summary>Whether a higher number from the cloud has replaced the value before it was uploaded.</summary>
        public bool IsReplaced { get; set; }
    }

    private sealed class DeviceSimulation
    {
        private readonly Play _play;
        private readonly TestContent _content;
        private readonly Device[] _devices = [new(), new(), new(), new()];     // the last one is only used by FindError
        private readonly List<Change> _changes = [];
        private readonly AccountServer _service;
        private Device _device = null!;
        private Network _net = s_online;
        private int _faultyRequests;                             // number of requests until the network works again
        private int _updates;                                    // number of uploads so far

        public DeviceSimulation(Play play, TestContent content)
        {
            (_play, _content, _service) = (play, content, new AccountServer(Path.Combine(content.Path, "service")));
            _service.Add("KestryAccountIDs", "user", "private");
            content.Write("cloud/Configs/CloudSaving.json", """{"Enabled": true, "Url": "http://cloud.example/", "BatchLimit": 1, "BatchTime": 4}""");
            SwitchTo(0, isCrashed: true);
        }

        public void Change(string key, int value)
        {
            // A device does not upload a value that is equal to the last one it has received from the cloud. But
            // another device may have changed the value in the cloud since then, so the test leaves out such changes.
            bool isKnown = _device.Known.TryGetValue(key, out int known) && known == value;
            if (isKnown && _device.Values.GetValueOrDefault(key) != value) return;
            SaveManager.Instance.Save(key, value);
            if (_device.Values.GetValueOrDefault(key) == value) return;
            _changes.Add(new(key, value, _device, _changes.Count));
            _device.Values[key] = value;
            // Otherwise, the device can't know whether the change is newer than the value in the cloud.
            bool isUpToDate = !_device.IsDownloadDue || _device.SynchronizedKeys.Contains(key);
            bool isBeforeFirstDownload = !_device.HasDownloaded && key != "Tour";
            if (IsDeclared(key) && (isUpToDate || isBeforeFirstDownload)) _device.ChangedKeys.Add(key);
        }

        private bool IsDeclared(string key) => key != "Later" || _device.IsUpgraded;

        /// <summary>The changes that the player has made on the current device.</summary>
        private IEnumerable<Change> OwnChanges(string key) =>
            _changes.Where(change => change.Key == key && change.On == _device);

        public void Wait(int frames) => _play.Step(frames, 0.5f);

        public void SetNetwork(Network newNetwork, int requests)
        {
            (_net, _faultyRequests) = (newNetwork, requests);
            KestryInternetReachability.Refresh();
        }

        public void SwitchTo(
            int next, bool isCrashed = false, bool isNew = false, bool isRestored = false, bool isUpgraded = false)
        {
            Wait(1);                                        // saves the changes to disk
            if (isCrashed) _play.Crash();
            else _play.Restart();
            var last = _device;
            if (isNew || isRestored) _devices[next] = new();
            _device = _devices[next];
            var folder = Path.Combine(_content.Path, _device.Name);
            if (isRestored) Assert.NotEqual(0, Backup.Restore(Path.Combine(_content.Path, last.Name), folder));
            var arrivedChanges = _changes.Where(static change => change.ArrivedAt < int.MaxValue);
            _device.ExpectedKeys ??= [.. arrivedChanges.Select(static change => change.Key)];
            App.UserFolder = folder;
            // The old version of the app saved no "IsSent" flags for values that it had downloaded. So the test deletes
            // these flags before the upgrade.
            if (isUpgraded && !_device.IsUpgraded && CloudSaving.IsReadComplete)
                foreach (var key in s_keys.Where(key => !OwnChanges(key).Any()))
                {
                    Preferences.Delete(key + "IsSent");
                    _device.SynchronizedKeys.Remove(key);
                }
            _device.IsDownloadDue |= isUpgraded && !_device.IsUpgraded;
            _device.IsUpgraded |= isUpgraded;
            _content.Write("cloud/CloudSaving/CloudSaveKeys.asset.json", _device.IsUpgraded ? Declared : Declared.Replace("Later", "Never"));
            App.ReachabilitySource = () => _net == s_offline ? Reachability.None : Reachability.LocalNetwork;
            _ = KestryInternetReachability.Instance;
            WebHosts.Fallback = Respond;
            DataServerClient.IsOffline = true;              // as if the server had sent the installed configuration
            if (!isRestored)                                // otherwise, the backup has contained these IDs
            {
                UserDataManager.SaveString("CloudSaveId", "user");
                UserDataManager.SaveString(KestryUserData.PrivateIdKey, "private");
            }
            var saving = new CloudSaving();
            saving.Initialize(static () => { }, static () => Assert.Fail("CloudKeys not found"));
            CoreServices.Set<ICloudSaving>(saving);
            // Apps often save all their values again, even if they have not changed.
            saving.ReadComplete += static () =>
            {
                foreach (var key in s_keys)
                    if (ValueOf(key) is { } value) SaveManager.Instance.Save(key, value);
            };
        }

        private HostResponse? Respond(HostRequest call)
        {
            var current = _net;
            if (current != s_offline && --_faultyRequests <= 0) _net = s_online;
            var request = Encoding.UTF8.GetString(call.Body);
            if (request.Contains("\"update\""))
            {
                _updates++;
                foreach (var key in s_keys.Where(request.Contains)) _device.Known.Remove(key);
            }
            if (current == s_partial && request.IndexOf("},{", StringComparison.Ordinal) is > 0 and var end)
                call = call with { Body = Encoding.UTF8.GetBytes(request[..end] + "}]}\"}") };
            var response = current.IsProcessed ? _service.Answer(call) : null;
            if (current.Status != 200) return current.Status is { } status ? new HostResponse(status, []) : null;
            if (call.Method != "PUT") return response;
            var table = Encoding.UTF8.GetString(response!.Body).HashtableFromJson();
            var keys = ((ArrayList)table["SaveKeys"]!).Cast<Hashtable>();
            var values = keys.ToDictionary(static key => (string)key["KeyName"]!, static key => Convert.ToInt32(key["Value"]));
            foreach (var (key, value) in values.Where(pair => IsDeclared(pair.Key)))
            {
                _device.Known[key] = value;
                var own = OwnChanges(key).LastOrDefault();
                if (own?.Value == value) own.ArrivedAt = Math.Min(own.ArrivedAt, _changes.Count);
                if (_device.Values.GetValueOrDefault(key) == value) _device.ChangedKeys.Remove(key);
            }
            if (request.Contains("\"read\"")) Download((string)table["TableName"]!, values);
            _device.SynchronizedKeys.UnionWith(values.Keys.Where(IsDeclared));
            return response;
        }

        private void Download(string table, Dictionary<string, int> values)
        {
            foreach (var key in s_keys.Where(key => (key is "Chair" or "Tour") == (table == "Room")))
            {
                if (!IsDeclared(key) || _device.ChangedKeys.Contains(key)) continue;
                int? own = _device.Values.GetValueOrDefault(key);
                int? inCloud = values.TryGetValue(key, out int value) ? value : null;
                if (inCloud > own || own is null)
                {
                    var waitingChanges = OwnChanges(key).Where(static change => change.ArrivedAt == int.MaxValue);
                    foreach (var change in waitingChanges) change.IsReplaced = true;
                    _device.Values[key] = inCloud;
                }
                else if (own != inCloud && (inCloud is null || !_device.SynchronizedKeys.Contains(key)))
                {
                    // The device uploads a value that it has never synchronized, like a new change.
                    _changes.Add(new(key, own.Value, _device, _changes.Count));
                    _device.ChangedKeys.Add(key);
                }
            }
            if (table != "Room") return;                        // not the last table
            (_device.HasDownloaded, _device.IsDownloadDue) = (true, false);
            // What the player has saved since the download of the first table is uploaded.
            var savedKeys = s_keys.Where(key => IsDeclared(key) && _device.Values.GetValueOrDefault(key) is not null);
            var newKeys = savedKeys.Where(key => !_device.SynchronizedKeys.Contains(key) && !values.ContainsKey(key));
            _device.ChangedKeys.UnionWith(newKeys);
        }

        /// <summary>Lets each device synchronize twice without errors, then a new one.</summary>
        /// <remarks>Compares their values, and returns null if all are right.</remarks>
        public string? FindError()
        {
            SetNetwork(s_online, 0);
            for (int frames = 0; _device.IsDownloadDue; frames++)
            {
                if (frames == 500) return "the download was not repeated";
                Wait(1);
            }
            for (int i = 0; i <= 7; i++)
            {
                Wait(14);
                var lost = Array.Find(s_keys, key => ValueOf(key) != _device.Values.GetValueOrDefault(key));
                if (lost is not null) return $"{lost} has the wrong value";
                var missed = i > 3 ? Array.Find(_device.ExpectedKeys!, static key => ValueOf(key) is null) : null;
                if (missed is not null) return $"{missed} was not downloaded";
                if (i == 3) _updates = 0;                   // all changes are uploaded by now, so no more may follow
                if (i < 7) SwitchTo(i < 6 ? i % 3 : 3, isUpgraded: true);
            }
            return _updates > 0 ? "the uploads never end"
                : Array.Find(s_keys, key => !IsValidResult(key, ValueOf(key))) is { } missing ? $"{missing} is wrong on a new device"
                : _play.LogErrors.FirstOrDefault(static error => error.Contains("Exception"));
        }

        private static int? ValueOf(string key)
        {
            bool isSaved = SaveManager.Instance.ContainsEncryptedKey(key) || Preferences.Has(key);
            return isSaved ? SaveManager.Instance.Load(key, 0) : null;
        }

        /// <summary>
        /// Returns whether the value can be the final one. It can't if the same device has changed it later, or if
        /// another device has changed it after the upload.
        /// </summary>
        private bool IsValidResult(string key, int? value)
        {
            var all = _changes.FindAll(change => change.Key == key);
            var last = all.FindAll(change => !all.Exists(later => Replaces(later, change)));
            return value is null ? last.TrueForAll(IsLost) : last.Exists(change => change.Value == value);

            bool Replaces(Change later, Change change)
            {
                if (later.Time <= change.Time || IsLost(later)) return false;
                return later.On == change.On || change.ArrivedAt <= later.Time;
            }

            // A change that was never uploaded is lost together with its device.
            bool IsLost(Change change) =>
                change.IsReplaced || change.ArrivedAt == int.MaxValue && !_devices.Contains(change.On);
        }
    }
}
