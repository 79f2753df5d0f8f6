using System.Globalization;
using System.Reflection;
using Kestry.Saving;
using Kestry.Saving.Experimental;
using Kestry.Saving.Experimental.Initialization;

namespace Kestry.Tests;

/// <summary>
/// Simulates an app that saves random values, loads them as various types, is updated, killed and restarted. No saved
/// value may be lost, whatever was loaded in between.
/// </summary>
public sealed class RandomSaveSequenceTests
{
    private sealed record Step(string Text, Action<SimulatedApp> Run)
    {
        public override string ToString() => Text;
    }

    /// <summary>Keys that are saved by <see cref="SaveManager"/>, and by <see cref="SavingService"/>.</summary>
    private static readonly string[] s_valueKeys = ["Coins", "Stars", "Name"], s_recordKeys = ["Hat", "Boat", "Map"];
    private static readonly Type[] s_loadedTypes =
    [
        typeof(int), typeof(float), typeof(string), typeof(bool), typeof(long), typeof(double), typeof(DayOfWeek), typeof(DateTime), typeof(List<int>), typeof(RandomRecord.PublicField<int>)
    ];

    private static List<Step> CreateSteps(int seed)
    {
        var random = new Random(seed);
        return [.. Enumerable.Range(0, random.Next(4, 30)).Select(_ => CreateStep(random))];
    }

    private static Step CreateStep(Random random)
    {
        var key = s_valueKeys[random.Next(s_valueKeys.Length)];
        var recordKey = s_recordKeys[random.Next(s_recordKeys.Length)];
        var type = s_loadedTypes[random.Next(s_loadedTypes.Length)];
        int number = random.Next(2, 1000);
        object value = random.Next(4) switch
        {
            0 => number,
            1 => number / 8f,
            2 => $"no. {number}",
            _ => 3_000_000_000L + number
        };
        var secureKeys = s_recordKeys.Where(_ => random.Next(2) == 0).Concat(random.Next(8) == 0 ? ["*"] : []).ToArray();
        return random.Next(26) switch
        {
            < 4 => new(
                $"save {key} = {value.GetType().Name} {string.Create(CultureInfo.InvariantCulture, $"{value}")}",
                app => app.Save(key, value)),
            < 6 => new($"make {key} secure", _ => SaveManager.Instance.AddEncryptedKey(key)),
            < 9 => new($"load {key} as {type.Name}", _ => Load(key, type)),
            < 13 => new($"save {recordKey} = record {number}", app => app.SaveRecord(recordKey, new RandomRecord(number).Next())),
            < 16 => new($"load {recordKey} as {type.Name}", app => app.LoadRecord(recordKey, type)),
            16 => new($"remove {key}", app => app.Remove(key)),
            17 => new($"remove {recordKey}", app => app.RemoveRecord(recordKey)),
            18 => new("remove everything", app => app.RemoveAll()),
            < 22 => new($"restart with secure keys {string.Join('+', secureKeys)}", app => app.Restart(secureKeys)),
            22 => new($"crash after a second, restart with secure keys {string.Join('+', secureKeys)}", app => app.Crash(secureKeys)),
            23 => new("launch once with a damaged save file", app => app.LaunchWithDamagedFile()),
            24 => new("block writing for a while", app => app.BlockWriting()),
            _ => new($"make {recordKey} secure", _ => SaveManager.Instance.AddEncryptedKey(recordKey))
        };
    }

    private static void Load(string key, Type type)
    {
        var saves = SaveManager.Instance;
        if (type == typeof(float)) saves.Load(key, 0f);
        else if (type == typeof(string)) saves.Load(key, "");
        else if (type == typeof(bool)) saves.Load(key, false);
        else if (type == typeof(long)) saves.Load(key, 0L);
        else if (type == typeof(double)) saves.Load(key, 0.0);
        else saves.Load(key, 0);
    }

    private sealed class SimulatedApp(Play play)
    {
        private readonly Dictionary<string, object> _expectedValues = [];
        private readonly Dictionary<string, (Type Type, string Description)> _expectedRecords = [];
        private string[] _secureKeys = [];
        private SavingService _service = CreateService([]);

        private static SavingService CreateService(string[] secureKeys)
        {
            var service = new SavingService();
            service.AddStorage(SavingInitializer.CreateSecureStorage(secureKeys));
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
            _expectedValues[key] = value;
        }

        public void Remove(string key)
        {
            SaveManager.Instance.Remove(key);
            _expectedValues.Remove(key);
        }

        public void SaveRecord(string key, (Type Type, object Value) record)
        {
            Call(nameof(SaveAs), record.Type, _service, key, record.Value);
            _expectedRecords[key] = (record.Type, RandomRecord.Describe(record.Value));
        }

        public void LoadRecord(string key, Type type) => Call(nameof(LoadAs), type, _service, key);

        public void RemoveRecord(string key)
        {
            _service.DeleteKey(key);
            _expectedRecords.Remove(key);
        }

        /// <summary>Also deletes all preferences.</summary>
        public void RemoveAll()
        {
            foreach (var key in _expectedValues.Keys.ToArray()) Remove(key);
            foreach (var key in s_recordKeys) _service.DeleteKey(key);
            _service.DeleteAll();
            _expectedRecords.Clear();
        }

        public void Restart(string[] secureKeys)
        {
            play.Restart();
            _service = CreateService(_secureKeys = secureKeys);
        }

        public void Crash(string[] secureKeys)
        {
            play.StepFor(1);
            play.Crash();
            _service = CreateService(_secureKeys = secureKeys);
        }

        public void LaunchWithDamagedFile()
        {
            play.Restart();
            var folder = Path.Combine(App.PersistentFolder, "SaveManager");
            var paths = Directory.Exists(folder) ? Directory.GetFiles(folder) : [];
            var files = paths.ToDictionary(static file => file, File.ReadAllBytes);
            foreach (var file in files.Keys) File.WriteAllText(file, """{"Signed": {"Data": {"Coins": 1}, "Version": 2}, "Signature": "nobody's"}""");
            _service = CreateService(_secureKeys);
            foreach (var key in s_valueKeys) Load(key, typeof(int));
            foreach (var key in s_recordKeys) LoadRecord(key, typeof(int));
            play.StepFor(1);
            play.Restart();
            foreach (var (file, bytes) in files) File.WriteAllBytes(file, bytes);
            _service = CreateService(_secureKeys);
        }

        /// <summary>
        /// Blocks the save files for a second, waits until writing was retried, and simulates a crash. This must lose
        /// no values.
        /// </summary>
        public void BlockWriting()
        {
            string[] obstacles = [Path.Combine(App.PersistentFolder, "Preferences.json.new"), Path.Combine(App.PersistentFolder, "SaveManager", "appSaveFile.ssf.new")];
            // Each save file is first written to a temporary file with the suffix ".new". A folder with the same name
            // prevents this. The folders are created in the next frame, because a temporary file may still exist at the
            // moment.
            FrameLoop.Post(() => Array.ForEach(obstacles, static path => Directory.CreateDirectory(path)));
            play.StepFor(1, 0.1f);
            foreach (var path in obstacles) Directory.Delete(path);
            play.StepFor(2, 0.1f);
            play.Crash();
            _service = CreateService(_secureKeys);
        }

        /// <summary>Loads all keys. Returns a message if a value differs from the expected one.</summary>
        public string? FindDifference()
        {
            foreach (var key in s_valueKeys)
            {
                var saves = SaveManager.Instance;
                var expected = _expectedValues.GetValueOrDefault(key, "nothing");
                object? loaded = expected switch
                {
                    int => saves.Load(key, -1),
                    float => saves.Load(key, -1f),
                    long => saves.Load(key, -1L),
                    _ => saves.Load(key, "nothing")
                };
                if (!expected.Equals(loaded)) return $"{key} should be {expected}, but is {loaded}";
            }
            foreach (var key in s_recordKeys)
            {
                if (!_expectedRecords.TryGetValue(key, out var expected)) expected = (typeof(string), "null");
                var loaded = RandomRecord.Describe(Call(nameof(LoadAs), expected.Type, _service, key));
                if (expected.Description != loaded) return $"{key} should be {expected.Description}, but is {loaded}";
            }
            return null;
        }

        private static void SaveAs<T>(SavingService service, string key, T value) => service.Save(key, value);
        private static T? LoadAs<T>(SavingService service, string key) => service.Load<T>(key, default);

        private static object? Call(string name, Type type, params object[] arguments)
        {
            var method = typeof(SimulatedApp).GetMethod(name, BindingFlags.NonPublic | BindingFlags.Static)!;
            return method.MakeGenericMethod(type).Invoke(null, arguments);
        }
    }

    private static string? FindFailure(List<Step> steps)
    {
        var play = new Play().ExpectErrors();
        try
        {
            var app = new SimulatedApp(play);
            foreach (var step in steps)
            {
                step.Run(app);
                if (app.FindDifference() is { } difference) return $"{step.Text}: {difference}";
            }
            app.Restart([]);
            return app.FindDifference() is { } last ? $"after the last restart: {last}" : null;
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
    public void Saved_values_survive_random_restart_and_crash_sequences(int firstSeed) =>
        RandomSequences.Run(Enumerable.Range(firstSeed, 10).Select(CreateSteps), FindFailure);

    [Fact, Trait("Length", "Trial")]
    public void Saved_values_survive_600_random_restart_and_crash_sequences() =>
        RandomSequences.Run(Enumerable.Range(1, 600).Select(CreateSteps), FindFailure);
}
