using System.Globalization;
using System.Reflection;
using Kestry.Saving;
using Kestry.Saving.Experimental;
using Kestry.Saving.Experimental.Initialization;

namespace Kestry.Tests;

/// <summary>
/// An app saves all kinds of things, asks for them as this and as that, is updated, killed and started again, as chance has it: what was saved is there, whoever
/// asked for it in between.
/// </summary>
public sealed class RandomSaveSequenceTests
{
    private sealed record Step(string Text, Action<Life> Do)
    {
        public override string ToString() => Text;
    }

    private static readonly string[] plain = ["Coins", "Stars", "Name"], things = ["Hat", "Boat", "Map"];
    private static readonly Type[] kinds =
    [
        typeof(int), typeof(float), typeof(string), typeof(bool), typeof(long), typeof(double), typeof(DayOfWeek), typeof(DateTime), typeof(List<int>), typeof(RandomRecord.Plain<int>)
    ];

    private static List<Step> Invent(int seed)
    {
        var dice = new Random(seed);
        return [.. Enumerable.Range(0, dice.Next(4, 30)).Select(_ => Next(dice))];
    }

    private static Step Next(Random dice)
    {
        var (key, thing, kind, number) = (plain[dice.Next(plain.Length)], things[dice.Next(things.Length)], kinds[dice.Next(kinds.Length)], dice.Next(2, 1000));
        object value = dice.Next(4) switch { 0 => number, 1 => number / 8f, 2 => $"no. {number}", _ => 3_000_000_000L + number };
        var list = things.Where(_ => dice.Next(2) == 0).Concat(dice.Next(8) == 0 ? ["*"] : []).ToArray();
        return dice.Next(26) switch
        {
            < 4 => new($"{key} = {value.GetType().Name} {string.Create(CultureInfo.InvariantCulture, $"{value}")}", life => life.Save(key, value)),
            < 6 => new($"{key} is secure", _ => SaveManager.Instance.AddEncryptedKey(key)),
            < 9 => new($"who is {key}, as {kind.Name}?", _ => Ask(key, kind)),
            < 13 => new($"{thing} = record {number}", life => life.SaveRecord(thing, new RandomRecord(number).Next())),
            < 16 => new($"who is {thing}, as {kind.Name}?", life => life.AskService(thing, kind)),
            16 => new($"without {key}", life => life.Remove(key)),
            17 => new($"without {thing}", life => life.RemoveRecord(thing)),
            18 => new("without any things", life => life.RemoveRecords()),
            < 22 => new($"an update has {string.Join('+', list)} secure", life => life.Restart(list)),
            22 => new($"killed after a second, an update has {string.Join('+', list)} secure", life => life.Kill(list)),
            23 => new("the save file is damaged for a start", life => life.StartWithoutFile()),
            24 => new("the disk refuses for a while", life => life.RefuseForAWhile()),
            _ => new($"{thing} is secure, too", _ => SaveManager.Instance.AddEncryptedKey(thing))
        };
    }

    private static void Ask(string key, Type kind)
    {
        var saves = SaveManager.Instance;
        _ = kind == typeof(float) ? saves.Load(key, 0f) : kind == typeof(string) ? saves.Load(key, "") : kind == typeof(bool) ? saves.Load(key, false)
            : kind == typeof(long) ? saves.Load(key, 0L) : kind == typeof(double) ? saves.Load(key, 0.0) : (object?)saves.Load(key, 0);
    }

    private sealed class Life(Play play)
    {
        private readonly Dictionary<string, object> plain = [];
        private readonly Dictionary<string, (Type Kind, string Told)> records = [];
        private string[] secure = [];
        private SavingService service = Begin([]);

        private static SavingService Begin(string[] secure)
        {
            var service = new SavingService();
            service.AddStorage(SavingInitializer.CreateSecureStorage(secure));
            service.AddStorage(SavingInitializer.CreatePlayerPrefsStorage());
            return service;
        }

        public void Save(string key, object value)
        {
            switch (value)
            {
                case int whole: SaveManager.Instance.Save(key, whole); break;
                case float number: SaveManager.Instance.Save(key, number); break;
                case long large: SaveManager.Instance.Save(key, large); break;
                default: SaveManager.Instance.Save(key, (string)value); break;
            }
            plain[key] = value;
        }

        public void Remove(string key)
        {
            SaveManager.Instance.Remove(key);
            plain.Remove(key);
        }

        public void SaveRecord(string key, (Type Kind, object Value) record)
        {
            Call(nameof(SaveAs), record.Kind, service, key, record.Value);
            records[key] = (record.Kind, RandomRecord.Tell(record.Value));
        }

        public void AskService(string key, Type kind) => Call(nameof(LoadAs), kind, service, key);

        public void RemoveRecord(string key)
        {
            service.DeleteKey(key);
            records.Remove(key);
        }

        /// <summary>And all preferences with them.</summary>
        public void RemoveRecords()
        {
            foreach (var key in plain.Keys.ToArray()) Remove(key);
            foreach (var key in things) service.DeleteKey(key);
            service.DeleteAll();
            records.Clear();
        }

        public void Restart(string[] secure)
        {
            play.Restart();
            service = Begin(this.secure = secure);
        }

        public void Kill(string[] secure)
        {
            play.StepFor(1);
            play.Crash();
            service = Begin(this.secure = secure);
        }

        public void StartWithoutFile()
        {
            play.Restart();
            var folder = Path.Combine(App.PersistentFolder, "SaveManager");
            var files = Directory.Exists(folder) ? Directory.GetFiles(folder).ToDictionary(static file => file, File.ReadAllBytes) : [];
            foreach (var file in files.Keys) File.WriteAllText(file, """{"Signed": {"Data": {"Coins": 1}, "Version": 2}, "Signature": "nobody's"}""");
            service = Begin(secure);
            foreach (var key in RandomSaveSequenceTests.plain) Ask(key, typeof(int));
            foreach (var key in things) AskService(key, typeof(int));
            play.StepFor(1);
            play.Restart();
            foreach (var (file, bytes) in files) File.WriteAllBytes(file, bytes);
            service = Begin(secure);
        }

        /// <summary>It is tried again, so that a kill right after that costs nothing.</summary>
        public void RefuseForAWhile()
        {
            string[] inTheWay = [Path.Combine(App.PersistentFolder, "Preferences.json.new"), Path.Combine(App.PersistentFolder, "SaveManager", "appSaveFile.ssf.new")];
            // In the next frame, when what is being written now lies there: its files have these names until they are whole.
            FrameLoop.Post(() => Array.ForEach(inTheWay, static path => Directory.CreateDirectory(path)));
            play.StepFor(1, 0.1f);
            foreach (var path in inTheWay) Directory.Delete(path);
            play.StepFor(2, 0.1f);
            play.Crash();
            service = Begin(secure);
        }

        public string? FindFault()
        {
            foreach (var key in RandomSaveSequenceTests.plain)
            {
                var saves = SaveManager.Instance;
                var saved = plain.GetValueOrDefault(key, "nothing");
                object? read = saved switch { int => saves.Load(key, -1), float => saves.Load(key, -1f), long => saves.Load(key, -1L), _ => saves.Load(key, "nothing") };
                if (!saved.Equals(read)) return $"{key} was {saved} and is {read}";
            }
            foreach (var key in things)
            {
                if (!records.TryGetValue(key, out var saved)) saved = (typeof(string), "nothing");
                var read = RandomRecord.Tell(Call(nameof(LoadAs), saved.Kind, service, key));
                if (saved.Told != read) return $"{key} was {saved.Told} and is {read}";
            }
            return null;
        }

        private static void SaveAs<T>(SavingService service, string key, T value) => service.Save(key, value);
        private static T? LoadAs<T>(SavingService service, string key) => service.Load<T>(key, default);
        private static object? Call(string name, Type kind, params object[] given) =>
            typeof(Life).GetMethod(name, BindingFlags.NonPublic | BindingFlags.Static)!.MakeGenericMethod(kind).Invoke(null, given);
    }

    private static string? FaultOf(List<Step> story)
    {
        var play = new Play().ExpectErrors();
        try
        {
            var life = new Life(play);
            foreach (var step in story)
            {
                step.Do(life);
                if (life.FindFault() is { } fault) return $"{step.Text}: {fault}";
            }
            life.Restart([]);
            return life.FindFault() is { } last ? $"in the end: {last}" : null;
        }
        catch (Exception e)
        {
            return $"{e.GetBaseException().GetType().Name} {e.GetBaseException().Message}";
        }
        finally
        {
            play.Dispose();
        }
    }

    [Theory, InlineData(1), InlineData(21)]
    public void What_was_saved_is_there(int chance) => RandomSequences.Run(Enumerable.Range(chance, 10).Select(Invent), FaultOf);

    [Fact, Trait("Length", "Trial")]
    public void What_was_saved_is_there_after_many_lives() => RandomSequences.Run(Enumerable.Range(1, 600).Select(Invent), FaultOf);
}
