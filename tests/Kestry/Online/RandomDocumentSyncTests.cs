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

    private static readonly string[] keys = ["Drum", "Horn", "Flute"], countries = ["FR", "CH", "US"];

    private static List<Step> CreateSteps(int seed)
    {
        var random = new Random(seed);
        return [.. Enumerable.Range(0, random.Next(3, 16)).Select(_ => CreateStep(random))];
    }

    private static Step CreateStep(Random random)
    {
        var (key, country, otherCountry, power) = (random.Next(keys.Length), countries[random.Next(countries.Length)], countries[random.Next(countries.Length)], random.Next(1, 100));
        return random.Next(12) switch
        {
            < 3 => new($"{keys[key]}: {power}, in {otherCountry} {power + 100}", simulation => simulation.Server[key] = new(power, otherCountry, power + 100)),
            3 => new($"no {keys[key]}", simulation => simulation.Server[key] = null),
            < 7 => new($"to {country}", simulation => simulation.Country = country),
            7 => new("offline", static simulation => simulation.IsOnline = false),
            8 => new("online", static simulation => simulation.IsOnline = true),
            9 => new($"reload {keys[key]}", simulation => simulation.Reload(key)),
            _ => new("restart", static simulation => simulation.Start())
        };
    }

    private sealed class Simulation : IDisposable
    {
        private readonly TestContent content = new();
        private readonly Play play = new();
        private readonly FakeDataServer server;
        private TestConfiguration[] configurations = [];
        private string reportedCountry = CountryCodes.Unknown;
        /// <summary>The latest documents: those that the server has sent, or the installed ones.</summary>
        private readonly Document?[] latest = [new(1, "", 0), new(2, "CH", 102), null];
        /// <summary>Configurations without a response. Their requests are repeated.</summary>
        private readonly HashSet<int> waiting = [];

        public readonly Document?[] Server = [null, null, null];
        public string Country = "FR";
        public bool IsOnline = true;
        public string? Error;

        public Simulation()
        {
            content.Write("a/Configs/Drum.json", """{"Power": 1}""");
            content.Write("a/Configs/Horn.json", $"{latest[1]}");
            content.Write("a/Initialization/FrameworkSettings.asset.json", """{"type": "FrameworkSettings", "_settings": ["Settings"]}""");
            content.Write("a/Modules/Configurations.asset.json", """{"type": "ConfigurationsInitializer"}""");
            content.Write("a/Settings.asset.json", """{"type": "ConfigurationsSettings", "_brandName": "Kestry", "_appName": "Toys"}""");
            server = new(content);
            Start();
        }

        public void Start()
        {
            if (configurations.Length > 0) play.Restart();
            waiting.Clear();
            server.Start();
            CoreServices.Set<IHardwareService>(new HardwareService());
            SaveManager.PrewarmInstance();
            configurations = [New<Drum>(), New<Horn>(), New<Flute>()];
            // A configuration without an installed document has to wait for the client.
            Check("immediately", configurations[..2]);
            Resources.Load<ModuleInitializer>("Modules/Configurations")!.Initialize();
            Check("before a response", configurations);
            WaitForResponses(0, 1, 2);
        }

        public void Reload(int key)
        {
            configurations[key] = key switch { 0 => New<Drum>(), 1 => New<Horn>(), _ => New<Flute>() };
            Check("immediately", configurations);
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
            for (int i = 0; i < 3; i++) server.Documents.Remove(keys[i]);
            for (int i = 0; i < 3; i++)
                if (Server[i] is { } document) server.Documents[keys[i]] = $"{document}";
            server.Country = Country;
            server.ChangeResponse = IsOnline ? null : static _ => HostResponse.Unreachable;
            play.StepFor(2.5f, 0.1f);
            waiting.UnionWith(requested);
            if (IsOnline)
            {
                reportedCountry = Country;
                foreach (int i in waiting) latest[i] = Server[i] ?? latest[i];
                waiting.Clear();
            }
            Check("after the responses", configurations);
        }

        private void Check(string when, TestConfiguration[] tested)
        {
            for (int i = 0; i < tested.Length; i++)
            {
                int power = latest[i]?.PowerIn(reportedCountry) ?? 0;
                if (tested[i].Power != power || tested[i].RaisedPower != power) Error ??= $"{when}, {keys[i]} in {reportedCountry} is {tested[i].Power}, raised with {tested[i].RaisedPower}, instead of {power}";
            }
        }

        public void Dispose()
        {
            play.Dispose();
            content.Dispose();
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
    public void Latest_documents_are_used_in_random_sequences(int seed) => RandomSequences.Run(Enumerable.Range(seed, 10).Select(CreateSteps), FindError);

    [Fact, Trait("Length", "Trial")]
    public void Latest_documents_are_used_in_300_random_sequences() => RandomSequences.Run(Enumerable.Range(1, 300).Select(CreateSteps), FindError);
}
