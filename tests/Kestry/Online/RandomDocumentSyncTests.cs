using Kestry.Configurations;
using Kestry.Configurations.Initialization;
using Kestry.Core;
using Kestry.Hardware;
using Kestry.Initialization;
using Kestry.Saving;
using Kestry.Serialization.Json;

namespace Kestry.Tests;

/// <summary>
/// Documents change on the server while a device travels, loses the net and is started again, as chance has it: the latest that was sent is what holds, at once
/// and at the next start.
/// </summary>
public sealed class TravellingDocumentsTests
{
    private abstract class Toy(string key) : FilterableConfiguration
    {
        public override string Key { get; } = key;
        public int Power { get; private set; }
        public int Heard { get; set; }

        protected override void LoadFromJsonFile(JsonFile document) => Power = document.Read("Power", 0);
    }

    /// <summary>The last one comes with no document of its own, and the second with one that knows places.</summary>
    private sealed class Drum() : Toy("Drum");
    private sealed class Horn() : Toy("Horn");
    private sealed class Flute() : Toy("Flute");

    private sealed record Document(int Usual, string Country, int There)
    {
        public int In(string country) => country == Country ? There : Usual;
        public override string ToString() => $$$"""{"Power": {{{Usual}}}, "Filters": {"RegionFilter": {"Content": [{"Countries": ["{{{Country}}}"], "Overrides": {"Power": {{{There}}} } }] } } }""";
    }

    private sealed record Step(string Text, Action<Journey> Do)
    {
        public override string ToString() => Text;
    }

    private static readonly string[] keys = ["Drum", "Horn", "Flute"], countries = ["FR", "CH", "US"];

    private static List<Step> Invent(int seed)
    {
        var dice = new Random(seed);
        return [.. Enumerable.Range(0, dice.Next(3, 16)).Select(_ => Next(dice))];
    }

    private static Step Next(Random dice)
    {
        var (key, country, there, usual) = (dice.Next(keys.Length), countries[dice.Next(countries.Length)], countries[dice.Next(countries.Length)], dice.Next(1, 100));
        return dice.Next(12) switch
        {
            < 3 => new($"{keys[key]}: {usual}, in {there} {usual + 100}", journey => journey.Server[key] = new(usual, there, usual + 100)),
            3 => new($"no {keys[key]}", journey => journey.Server[key] = null),
            < 7 => new($"to {country}", journey => journey.Country = country),
            7 => new("no net", static journey => journey.HasNet = false),
            8 => new("net", static journey => journey.HasNet = true),
            9 => new($"a screen opens with {keys[key]}", journey => journey.Open(key)),
            _ => new("start", static journey => journey.Start())
        };
    }

    private sealed class Journey : IDisposable
    {
        private readonly TestContent content = new();
        private readonly Play play = new();
        private readonly DataServer server;
        private Toy[] toys = [];
        private string known = CountryCodes.Unknown;
        /// <summary>What holds: sent, or packaged.</summary>
        private readonly Document?[] latest = [new(1, "", 0), new(2, "CH", 102), null];
        /// <summary>Who got no answer goes on asking.</summary>
        private readonly HashSet<int> waiting = [];

        public readonly Document?[] Server = [null, null, null];
        public string Country = "FR";
        public bool HasNet = true;
        public string? Fault;

        public Journey()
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
            if (toys.Length > 0) play.Restart();
            waiting.Clear();
            server.Reopen();
            CoreServices.Set<IHardwareService>(new HardwareService());
            SaveManager.PrewarmInstance();
            toys = [New<Drum>(), New<Horn>(), New<Flute>()];
            // One that came with nothing waits for the client.
            Look("at once", toys[..2]);
            Resources.Load<ModuleInitializer>("Modules/Configurations")!.Initialize();
            Look("before an answer", toys);
            Wait(0, 1, 2);
        }

        public void Open(int key)
        {
            toys[key] = key switch { 0 => New<Drum>(), 1 => New<Horn>(), _ => New<Flute>() };
            Look("at once", toys);
            Wait(key);
        }

        private static Toy New<T>() where T : Toy
        {
            var toy = DynamicConfiguration.Create<T>();
            toy.Updated += _ => toy.Heard = toy.Power;
            toy.Load();
            return toy;
        }

        private void Wait(params int[] asked)
        {
            for (int i = 0; i < 3; i++) server.Documents.Remove(keys[i]);
            for (int i = 0; i < 3; i++)
                if (Server[i] is { } document) server.Documents[keys[i]] = $"{document}";
            server.Country = Country;
            server.SpoilAnswer = HasNet ? null : static _ => HostResponse.Unreachable;
            play.StepFor(2.5f, 0.1f);
            waiting.UnionWith(asked);
            if (HasNet)
            {
                known = Country;
                foreach (int i in waiting) latest[i] = Server[i] ?? latest[i];
                waiting.Clear();
            }
            Look("then", toys);
        }

        private void Look(string when, Toy[] at)
        {
            for (int i = 0; i < at.Length; i++)
            {
                int power = latest[i]?.In(known) ?? 0;
                if (at[i].Power != power || at[i].Heard != power) Fault ??= $"{when} {keys[i]} in {known} is {at[i].Power}, heard {at[i].Heard}, and not {power}";
            }
        }

        public void Dispose()
        {
            play.Dispose();
            content.Dispose();
        }
    }

    private static string? FaultOf(List<Step> story)
    {
        using var journey = new Journey();
        foreach (var step in story)
        {
            step.Do(journey);
            if (journey.Fault is { } fault) return $"{step.Text}: {fault}";
        }
        journey.Start();
        return journey.Fault;
    }

    [Theory, InlineData(1), InlineData(21)]
    public void The_latest_that_was_sent_holds(int chance) => RandomSequences.Run(Enumerable.Range(chance, 10).Select(Invent), FaultOf);

    [Fact, Trait("Length", "Trial")]
    public void The_latest_that_was_sent_holds_on_many_journeys() => RandomSequences.Run(Enumerable.Range(1, 300).Select(Invent), FaultOf);
}
