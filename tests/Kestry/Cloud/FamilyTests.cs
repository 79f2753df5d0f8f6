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
/// A family plays on three devices by turns, while the net and the account service fail as chance has it. Once all is well again, what somebody
/// changed last must be there, also on a new device.
/// </summary>
public sealed class FamilyTests
{
    /// <param name="Status">What the device hears of its request: 0 that the line broke, nothing at all when there is none.</param>
    /// <param name="IsTaken">The service has done what it was asked for.</param>
    private sealed record Net(string Name, int? Status, bool IsTaken);

    private static readonly Net fine = new("all is well", 200, true), offline = new("no net", 0, false), partly = new("only the first key is taken", 200, true);
    private static readonly Net[] nets = [fine, offline, partly, new("refused", 0, false), new("answer lost", 0, true), new("404", 404, false), new("503", 503, false),
        new("503, yet taken", 503, true), new("silence", null, false)];

    /// <summary>"Coins" is secure, "Stage1" fits to a pattern, "Chair" has a table of its own, and only the new version of the app declares "Later".</summary>
    private static readonly string[] keys = ["Stars", "Coins", "Stage1", "Chair", "Later"];
    private const string Declared = """
        {"type": "CloudKeys", "_tableKeys": [{"TableName": "Game", "SaveKeys": [{"KeyName": "Stars"}, {"KeyName": "Coins", "IsEncrypted": true},
        {"KeyName": "Stage*", "IsWildcard": true}, {"KeyName": "Later", "CancelRead": false}]}, {"TableName": "Room", "SaveKeys": [{"KeyName": "Chair", "CancelRead": false}]}]}
        """;

    private sealed record Step(string Text, Action<Family> Do)
    {
        public override string ToString() => Text;
    }

    [Theory, InlineData(1), InlineData(2), InlineData(6), InlineData(12), InlineData(16)]
    public void What_was_changed_last_is_there_in_the_end(int chance)
    {
        var dice = new Random(chance);
        RandomSequences.Run(Enumerable.Range(0, 4).Select(_ => Invent(dice)), FaultOf);
    }

    private static List<Step> Invent(Random dice) => [.. Enumerable.Range(1, dice.Next(4, 30)).Select(number =>
    {
        int device = dice.Next(3), value = dice.Next(2) == 0 ? dice.Next(2) : number, frames = dice.Next(2) == 0 ? 1 : dice.Next(2, 40), requests = dice.Next(2) == 0 ? 1 : 99;
        var (key, net) = (keys[dice.Next(keys.Length)], nets[dice.Next(nets.Length)]);
        return dice.Next(20) switch
        {
            < 8 => new Step($"{key} = {value}", family => family.Change(key, value)),
            < 12 => new($"{frames} frames", family => family.Wait(frames)),
            < 16 => new($"{net.Name} ({requests})", family => family.Disturb(net, requests)),
            16 => new($"kill, then {device}", family => family.TurnOn(device, isKilled: true)),
            17 => new($"new device {device}", family => family.TurnOn(device, isNew: true)),
            18 => new($"new version on {device}", family => family.TurnOn(device, isUpgraded: true)),
            _ => new($"device {device}", family => family.TurnOn(device))
        };
    })];

    private static string? FaultOf(List<Step> story)
    {
        using var content = new TestContent();
        using var play = new Play().ExpectErrors();
        var family = new Family(play, content);
        foreach (var step in story) step.Do(family);
        return family.FindFault();
    }

    private sealed class Device
    {
        public string Name { get; } = Guid.NewGuid().ToString();
        public bool IsUpgraded { get; set; }
        /// <summary>What somebody did there last, or what the service had when the device read it.</summary>
        public Dictionary<string, int?> Values { get; } = [];
        /// <summary>What the service has, as far as the device can know.</summary>
        public Dictionary<string, int> Known { get; } = [];
        /// <summary>What the service had when the device was turned on for the first time.</summary>
        public string[]? Awaited { get; set; }
    }

    private sealed record Change(string Key, int Value, Device On, int Time)
    {
        public int ArrivedAt { get; set; } = int.MaxValue;
    }

    private sealed class Family
    {
        private readonly Play play;
        private readonly TestContent content;
        private readonly Device[] devices = [new(), new(), new(), new()];      // the last comes in the end
        private readonly List<Change> changes = [];
        private readonly AccountServer service;
        private Device device = null!;
        private Net net = fine;
        private int disturbed, updates;                     // requests

        public Family(Play play, TestContent content)
        {
            (this.play, this.content, service) = (play, content, new AccountServer(Path.Combine(content.Path, "service")));
            service.Add("KestryAccountIDs", "user", "private");
            content.Write("cloud/Configs/CloudSaving.json", """{"Enabled": true, "Url": "http://cloud.example/", "BatchLimit": 1, "BatchTime": 4}""");
            TurnOn(0, isKilled: true);
        }

        public void Change(string key, int value)
        {
            // Whoever goes back to what the service had before anything was sent has changed nothing: another device may be right.
            if (device.Values.GetValueOrDefault(key) != value && device.Known.TryGetValue(key, out int known) && known == value) return;
            SaveManager.Instance.Save(key, value);
            if (device.Values.GetValueOrDefault(key) != value) changes.Add(new(key, value, device, changes.Count));
            device.Values[key] = value;
        }

        public void Wait(int frames) => play.Step(frames, 0.5f);

        public void Disturb(Net how, int requests)
        {
            (net, disturbed) = (how, requests);
            KestryInternetReachability.Refresh();
        }

        public void TurnOn(int next, bool isKilled = false, bool isNew = false, bool isUpgraded = false)
        {
            Wait(1);                                        // what was changed is on the disk
            if (isKilled) play.Crash();
            else play.Restart();
            if (isNew) devices[next] = new();
            device = devices[next];
            device.Awaited ??= [.. changes.Where(static change => change.ArrivedAt < int.MaxValue).Select(static change => change.Key)];
            App.UserFolder = Path.Combine(content.Path, device.Name);
            // The old version did not note which values it had read.
            if (isUpgraded && !device.IsUpgraded && CloudSaving.IsReadComplete)
                foreach (var key in keys.Where(key => !changes.Exists(change => change.Key == key && change.On == device))) Preferences.Delete(key + "IsSent");
            device.IsUpgraded |= isUpgraded;
            content.Write("cloud/CloudSaving/CloudSaveKeys.asset.json", device.IsUpgraded ? Declared : Declared.Replace("Later", "Never"));
            App.ReachabilitySource = () => net == offline ? Reachability.None : Reachability.LocalNetwork;
            _ = KestryInternetReachability.Instance;
            WebHosts.Fallback = Answer;
            DataServerClient.IsOffline = true;              // the packaged document counts as served
            UserDataManager.SaveString("CloudSaveId", "user");
            UserDataManager.SaveString(KestryUserData.PrivateIdKey, "private");
            var saving = new CloudSaving();
            saving.Initialize(static () => { }, static () => Assert.Fail("there are keys"));
            CoreServices.Set<ICloudSaving>(saving);
        }

        private HostResponse? Answer(HostRequest call)
        {
            var how = net;
            if (how != offline && --disturbed <= 0) net = fine;
            var question = Encoding.UTF8.GetString(call.Body);
            if (question.Contains("\"update\""))
            {
                updates++;
                foreach (var key in keys.Where(question.Contains)) device.Known.Remove(key);
            }
            if (how == partly && question.IndexOf("},{", StringComparison.Ordinal) is > 0 and var end) call = call with { Body = Encoding.UTF8.GetBytes(question[..end] + "}]}\"}") };
            var answer = how.IsTaken ? service.Answer(call) : null;
            if (how.Status != 200) return how.Status is { } status ? new HostResponse(status, []) : null;
            if (call.Method == "PUT") Hear(Encoding.UTF8.GetString(answer!.Body).HashtableFromJson());
            return answer;
        }

        /// <summary>The device learns what the service has.</summary>
        private void Hear(Hashtable table)
        {
            foreach (Hashtable key in (ArrayList)table["SaveKeys"]!)
            {
                var (name, value) = ((string)key["KeyName"]!, Convert.ToInt32(key["Value"]));
                var own = changes.FindLast(change => change.Key == name && change.On == device);
                device.Known[name] = value;
                if (own?.Value == value) own.ArrivedAt = Math.Min(own.ArrivedAt, changes.Count);
                if (own is not { ArrivedAt: int.MaxValue }) device.Values[name] = value;
            }
        }

        /// <summary>All is well again: each device is on for a while, twice, and then there is a new one.</summary>
        public string? FindFault()
        {
            Disturb(fine, 0);
            for (int i = 0; i <= 7; i++)
            {
                Wait(14);
                if (Array.Find(keys, key => key != "Later" && ValueOf(key) != device.Values.GetValueOrDefault(key)) is { } lost) return $"{lost} is not what it was";
                if (i > 3 && Array.Find(device.Awaited!, static key => ValueOf(key) is null) is { } missed) return $"{missed} never came";
                if (i == 3) updates = 0;                    // all has been told by now
                if (i < 7) TurnOn(i < 6 ? i % 3 : 3, isUpgraded: true);
            }
            return updates > 0 ? "there is no end of sending"
                : Array.Find(keys, key => !IsLast(key, ValueOf(key))) is { } missing ? $"{missing} is wrong on a new device"
                : play.LogErrors.FirstOrDefault(static error => error.Contains("Exception"));
        }

        private static int? ValueOf(string key) => SaveManager.Instance.ContainsEncryptedKey(key) || Preferences.Has(key) ? SaveManager.Instance.Load(key, 0) : null;

        /// <summary>No change came after it had arrived. Of "Later" nobody can tell: the old version does not send it.</summary>
        private bool IsLast(string key, int? value)
        {
            var all = changes.FindAll(change => change.Key == key);
            var last = all.FindAll(change => !all.Exists(later => later.Time > change.Time && !IsGone(later) && (later.On == change.On || key != "Later" && change.ArrivedAt <= later.Time)));
            return value is null ? last.TrueForAll(IsGone) : last.Exists(change => change.Value == value);

            bool IsGone(Change change) => change.ArrivedAt == int.MaxValue && !devices.Contains(change.On);     // with its device
        }
    }
}
