using Kestry.Configurations;
using Kestry.Configurations.Initialization;
using Kestry.Core;
using Kestry.Hardware;
using Kestry.Initialization;
using Kestry.Saving;
using Kestry.Serialization.Json;

namespace Kestry.Tests;

/// <summary>
/// Changes documents on the server while a device changes its country, loses the internet connection and restarts, in
/// random sequences. The values must always be those of the latest document that was sent, before and after a restart.
/// </summary>
public sealed class RandomDocumentSyncTests
{
    private abstract class TestConfiguration(string key) : FilterableConfiguration
    {
        public override string Key { get; } = key;
        public int Power { get; private set; }
        public int RaisedPower { get; set; }

        protected override void LoadFromJsonFile(JsonFile document) => Power = document.Read("Power", 0);
    }

    /// <summary>
    /// The installed document of Drum has no filter, that of Horn has a region filter, and Flute has no installed
    /// document.
    /// </summary>
    private sealed class Drum() : TestConfiguration("Drum");
    private sealed class Horn() : TestConfiguration("Horn");
    private sealed class Flute() : TestConfiguration("Flute");

    private sealed record Document(int Default, string Country, int Override)
    {
        public int PowerIn(string country) => country == Country ? Override : Default;
        public override string ToString() => $$$"""{"Power": {{{Default}}}, "Filters": {"RegionFilter": {"Content": [{"Countries": ["{{{Country}}}"], "Overrides": {"Power": {{{Override}}} } }] } } }""";
    }

    private sealed record Step(string Text, Action<Simulation> Apply)
    {
        public override string ToString() => Text;
    }

    private static readonly string[] s_keys = ["Drum", "Horn", "Flute"], s_countries = ["FR", "CH", "US"];

    private static List<Step> CreateSteps(int seed)
    {
        var random = new Random(seed);
        return [.. Enumerable.Range(0, random.Next(3, 16)).Select(_ => CreateStep(random))];
    }

    private static Step CreateStep(Random random)
    {
        int key = random.Next(s_keys.Length);
        var country = s_countries[random.Next(s_countries.Length)];
        var otherCountry = s_countries[random.Next(s_countries.Length)];
        int power = random.Next(1, 100);
        return random.Next(12) switch
        {
            < 3 => new(
                $"{s_keys[key]}: {power}, in {otherCountry} {power + 100}",
                simulation => simulation.Server[key] = new(power, otherCountry, power + 100)),
            3 => new($"no {s_keys[key]}", simulation => simulation.Server[key] = null),
            < 7 => new($"to {country}", simulation => simulation.Country = country),
            7 => new("offline", static simulation => simulation.IsOnline = false),
            8 => new("online", static simulation => simulation.IsOnline = true),
            9 => new($"reload {s_keys[key]}", simulation => simulation.Reload(key)),
            _ => new("restart", static simulation => simulation.Start())
        };
    }

    private sealed class Simulation : IDisposable
    {
        private readonly TestContent _content = new();
        private readonly Play _play = new();
        private readonly FakeDataServer _server;
        private TestConfiguration[] _configurations = [];
        private string _reportedCountry = CountryCodes.Unknown;
        /// <summary>The latest documents: those that the server has sent, or the installed ones.</summary>
        private readonly Document?[] _latest = [new(1, "", 0), new(2, "CH", 102), null];
        /// <summary>Configurations without a response. Their requests are repeated.</summary>
        private readonly HashSet<int> _waiting = [];

        public readonly Document?[] Server = [null, null, null];
        public string Country = "FR";
        public bool IsOnline = true;
        public string? Error;

        public Simulation()
        {
            _content.Write("a/Configs/Drum.json", """{"Power": 1}""");
            _content.Write("a/Configs/Horn.json", $"{_latest[1]}");
            _content.Write("a/Initialization/FrameworkSettings.asset.json", """{"type": "FrameworkSettings", "_settings": ["Settings"]}""");
            _content.Write("a/Modules/Configurations.asset.json", """{"type": "ConfigurationsInitializer"}""");
            _content.Write("a/Settings.asset.json", """{"type": "ConfigurationsSettings", "_brandName": "Kestry", "_appName": "Toys"}""");
            _server = new(_content);
            Start();
        }

        public void Start()
        {
            if (_configurations.Length > 0) _play.Restart();
            _waiting.Clear();
            _server.Start();
            CoreServices.Set<IHardwareService>(new HardwareService());
            SaveManager.PrewarmInstance();
            _configurations = [New<Drum>(), New<Horn>(), New<Flute>()];
            // A configuration without an installed document has to wait for the client.
            Check("immediately", _configurations[..2]);
            Resources.Load<ModuleInitializer>("Modules/Configurations")!.Initialize();
            Check("before a response", _configurations);
            WaitForResponses(0, 1, 2);
        }

        public void Reload(int key)
        {
            _configurations[key] = key switch { 0 => New<Drum>(), 1 => New<Horn>(), _ => New<Flute>() };
            Check("immediately", _configurations);
            WaitForResponses(key);
        }

        private static TestConfiguration New<T>() where T : TestConfiguration
        {
            var configuration = DynamicConfiguration.Create<T>();
            configuration.Updated += _ => configuration.RaisedPower = configuration.Power;
            configuration.Load();
            return configuration;
        }

        private void WaitForResponses(params int[] requested)
        {
            for (int i = 0; i < 3; i++) _server.Documents.Remove(s_keys[i]);
            for (int i = 0; i < 3; i++)
                if (Server[i] is { } document) _server.Documents[s_keys[i]] = $"{document}";
            _server.Country = Country;
            _server.ChangeResponse = IsOnline ? null : static _ => HostResponse.Unreachable;
            _play.StepFor(2.5f, 0.1f);
            _waiting.UnionWith(requested);
            if (IsOnline)
            {
                _reportedCountry = Country;
                foreach (int i in _waiting) _latest[i] = Server[i] ?? _latest[i];
                _waiting.Clear();
            }
            Check("after the responses", _configurations);
        }

        private void Check(string when, TestConfiguration[] tested)
        {
            for (int i = 0; i < tested.Length; i++)
            {
                int power = _latest[i]?.PowerIn(_reportedCountry) ?? 0;
                if (tested[i].Power == power && tested[i].RaisedPower == power) continue;
                Error ??= $"{when}, {s_keys[i]} in {_reportedCountry} is {tested[i].Power}, "
                    + $"raised with {tested[i].RaisedPower}, instead of {power}";
            }
        }

        public void Dispose()
        {
            _play.Dispose();
            _content.Dispose();
        }
    }

    private static string? FindError(List<Step> steps)
    {
        using var simulation = new Simulation();
        foreach (var step in steps)
        {
            step.Apply(simulation);
            if (simulation.Error is { } error) return $"{step.Text}: {error}";
        }
        simulation.Start();
        return simulation.Error;
    }

    [Theory, InlineData(1), InlineData(21)]
    public void Latest_documents_are_used_in_random_sequences(int seed) =>
        RandomSequences.Run(Enumerable.Range(seed, 10).Select(CreateSteps), FindError);

    [Fact, Trait("Length", "Trial")]
    public void Latest_documents_are_used_in_300_random_sequences() =>
        RandomSequences.Run(Enumerable.Range(1, 300).Select(CreateSteps), FindError);
}
