using Kestry.Benchmarking;

namespace Kestry.Tests.Platform;

public sealed class BenchmarkTests : IDisposable
{
    private readonly Play _play = new();
    private readonly TestContent _content = new();
    private readonly BenchmarkingService _service = new();
    private int _completedRuns;

    public BenchmarkTests()
    {
        _service.RunAllCompleted += _ => _completedRuns++;
        Resources.Build("Models/Tile", static () =>
        {
            var tile = Objects.NewTemplate("Tile");
            tile.Add<MeshFilter>().SharedMesh = new Mesh { Vertices = new Vector3[300] };
            return tile;
        });
        Resources.Build("Materials/Tile", static () => new Material());
        WriteScene("VertexCount", "Camera", "FrameRateStatistics", "VertexCountBenchmarkBehaviour");
    }

    public void Dispose()
    {
        _content.Dispose();
        _play.Dispose();
    }

    private void WriteScene(string name, params string[] components)
    {
        var parts = string.Join(", ", components.Select(ToJson));
        _content.Write(
            $"benchmarks/Scenes/{name}.scene.json",
            $$"""{"objects": [{"name": "Root"}, {"name": "Benchmark", "components": [{{parts}}]}]}""");
    }

    private static string ToJson(string type)
    {
        if (type.EndsWith("Behaviour")) return $$"""{"type": "{{type}}", "_statistics": "#:FrameRateStatistics"}""";
        return type == "Camera" ? """{"type": "Camera", "IsMain": true}""" : $$"""{"type": "{{type}}"}""";
    }

    private BenchmarkAsset Add(string type, string fields, string id = "Tested")
    {
        _content.Write($"benchmarks/{id}.asset.json", $$"""{"type": "{{type}}", "_id": "{{id}}", "_guid": "{{id}}"{{fields}}}""");
        var asset = Resources.Load<BenchmarkAsset>(id)!;
        _service.Add(asset);
        return asset;
    }

    private static string Tiers(params (string Level, int Threshold)[] tiers) =>
        $", \"_tiers\": [{string.Join(", ", tiers.Select(tier => $$"""{"Level": "{{tier.Level}}", "Threshold": {{tier.Threshold}}}"""))}]";

    [Theory]
    [InlineData(7000, PerformanceLevel.Medium), InlineData(9000, PerformanceLevel.High), InlineData(-1, PerformanceLevel.Low), InlineData(0, PerformanceLevel.Low)]
    public void Score_determines_the_performance_level(int score, PerformanceLevel level)
    {
        Preferences.Set("Tested", score.ToString());
        foreach (var order in ((string, int)[][])[[("Low", 0), ("Medium", 5000), ("High", 9000)], [("High", 9000), ("Medium", 5000)]])
            Assert.Equal(level, Add("SystemMemoryBenchmarkAsset", Tiers(order)).PerformanceLevel);
    }

    [Fact]
    public void Vertex_benchmark_adds_meshes_until_the_frame_rate_drops()
    {
        var asset = Add("VertexCountBenchmarkAsset", """, "_sceneName": "VertexCount", "_settings": {"FillStep": 100, "InitialMeshCount": 50, "IdleTimeout": 1, "Model": "Models/Tile", "Material": "Materials/Tile"}""");
        var before = Scene.Active;
        _service.RunAll();
        _play.StepUntil(() => Scene.Active.Name == "VertexCount");
        _play.Step(10);                                      // adds 100 meshes in each frame until the frame rate drops
        Assert.Equal(60, FrameLoop.TargetFrameRate);
        _play.StepFor(2, delta: 1 / 30f);
        _play.Step(2);
        Assert.Equal(
            (1, before, -1, 1),
            (_completedRuns, Scene.Active, FrameLoop.TargetFrameRate, Scene.Loaded.Count()));
        Assert.Equal(0, (asset.Score - 50 * 300) % (100 * 300));
        Assert.InRange(asset.Score, (50 + 9 * 100) * 300, (50 + 12 * 100) * 300);

        _service.RunAll();                                   // no scene is loaded, because there is already a score
        Assert.Equal(2, _completedRuns);
    }

    [Fact]
    public void Vertex_benchmark_stops_when_the_score_is_sufficient_for_the_highest_level()
    {
        var asset = Add("VertexCountBenchmarkAsset", """, "_sceneName": "VertexCount", "_comparison": "Greater", "_settings": {"InitialMeshCount": 100, "Model": "Models/Tile", "Material": "Materials/Tile"}""" + Tiers(("Low", 0), ("High", 300 * 300)));
        _service.RunAll();
        _play.StepUntil(() => _completedRuns == 1);
        Assert.Equal((400 * 300, PerformanceLevel.High), (asset.Score, asset.PerformanceLevel));
    }

    [Fact]
    public void Benchmark_with_an_idle_timeout_of_zero_ends_and_can_run_again()
    {
        Add("VertexCountBenchmarkAsset", """, "_sceneName": "VertexCount", "_settings": {"FillStep": 0, "IdleTimeout": 0, "Model": "Models/Tile", "Material": "Materials/Tile"}""");
        _service.RunAll();
        _play.StepUntil(() => _completedRuns == 1);
        _play.Load("VertexCount", LoadMode.Additive);
        var behaviour = Objects.FindFirst<VertexCountBenchmarkBehaviour>()!;
        behaviour.Settings = new()
        {
            FillStep = 0,
            IdleTimeout = 0.5f,
            Mesh = new Mesh { Vertices = new Vector3[3] },
            Material = new Material()
        };
        int ended = 0;
        behaviour.Ended += _ => ended++;
        for (int run = 1; run <= 2; run++)
        {
            behaviour.Run();
            _play.StepUntil(() => ended == run);
        }
    }

    [Fact]
    public void Benchmark_that_times_out_keeps_the_score_reached_so_far()
    {
        var asset = Add("VertexCountBenchmarkAsset", """, "_sceneName": "VertexCount", "_settings": {"FillStep": 1, "InitialMeshCount": 1, "Model": "Models/Tile", "Material": "Materials/Tile"}""");
        _service.RunAll();
        _play.StepUntil(() => _completedRuns == 1, seconds: 90);
        Assert.True(asset.Score > 1000 * 300);
    }

    /// <summary>A benchmark that never raises <see cref="Ended"/>.</summary>
    private sealed class EndlessBenchmark : IBenchmark
    {
        public event Action<IBenchmark>? Ended { add { } remove { } }
        public event Action<IBenchmark>? Started { add { } remove { } }
        public string ID => "Endless";
        public long Score => 0;
        public PerformanceLevel PerformanceLevel => default;
        public string Units => "";
        public void Run(bool force) { }
    }

    [Fact]
    public void Failing_benchmarks_are_logged_and_the_next_one_runs()
    {
        _play.ExpectErrors();
        const string model = """, "_settings": {"Model": "Models/Tile", "Material": "Materials/Tile"}""";
        WriteScene("Empty", "Camera");
        _content.Write("benchmarks/Scenes/Unmeasured.scene.json", """{"objects": [{"name": "B", "components": [{"type": "Camera", "IsMain": true}, {"type": "VertexCountBenchmarkBehaviour"}]}]}""");
        _content.Write("benchmarks/Scenes/NoLamp.scene.json", """{"objects": [{"name": "B", "components": [{"type": "FrameRateStatistics"}, {"type": "LightingBenchmarkBehaviour", "_statistics": "#:FrameRateStatistics", "_lights": [null]}]}]}""");
        Add("VertexCountBenchmarkAsset", """, "_sceneName": "Empty" """, "Empty");
        Add("VertexCountBenchmarkAsset", """, "_sceneName": "Nowhere" """, "Nowhere");
        Add("VertexCountBenchmarkAsset", """, "_sceneName": "VertexCount", "_settings": {"InitialMeshCount": 1}""", "NoMesh");
        Add("VertexCountBenchmarkAsset", $""", "_sceneName": "Unmeasured"{model}""", "Unmeasured");
        Add("LightingBenchmarkAsset", """, "_sceneName": "NoLamp" """, "FailsInEachFrame");
        Add("InstanceCountBenchmarkAsset", "", "NoTemplate");
        Directory.CreateDirectory(Path.Combine(App.CacheFolder, nameof(StorageWriteSpeedBenchmarkAsset)));
        Add("StorageWriteSpeedBenchmarkAsset", "", "NoFile");
        _service.Add(new EndlessBenchmark());
        Add("VertexCountBenchmarkAsset", $""", "_sceneName": "VertexCount"{model}""", "Destroyed");
        var last = Add("SystemMemoryBenchmarkAsset", "", "Last");
        var before = Scene.Active;

        _service.RunAll();
        Assert.Throws<InvalidOperationException>(() => _service.RunAll());
        _play.StepUntil(
            () => Objects.FindFirst<VertexCountBenchmarkBehaviour>() is { VertexCount: > 5_000_000 },
            seconds: 200);
        Objects.Destroy(Objects.FindFirst<VertexCountBenchmarkBehaviour>()!);
        _play.StepUntil(() => _completedRuns == 1, seconds: 1);
        _play.Step(2);
        Assert.Equal([last], _service.Benchmarks.Where(static benchmark => benchmark.Score != 0));
        Assert.All((string[])["NoTemplate", "NoFile", "Endless"], id => Assert.Contains(_play.LogLines, line => line.Contains($"\"{id}\"")));
        Assert.Equal((before, 1, -1), (Scene.Active, Scene.Loaded.Count(), FrameLoop.TargetFrameRate));
        Assert.True(_play.LogErrors.Count < 10);
    }

    [Fact]
    public void Benchmarks_that_need_no_scene_complete_immediately()
    {
        foreach (var type in (string[])["SystemMemoryBenchmarkAsset", "StorageReadSpeedBenchmarkAsset", "StorageWriteSpeedBenchmarkAsset"])
            Add(type, type.StartsWith("Storage") ? """, "_duration": 0.01""" : "", type);
        Add("InstanceCountBenchmarkAsset", """, "_duration": 0.01, "_template": "Models/Tile" """);
        _play.Step();                                        // in a running app, there was at least one frame before
        _service.RunAll();
        Assert.Equal(1, _completedRuns);
        Assert.All(_service.Benchmarks, benchmark => Assert.True(benchmark.Score > 0, benchmark.ID));
        Assert.Empty(Directory.GetFiles(App.CacheFolder));
        Assert.Null(Objects.Find("Tile"));
        Assert.NotNull(_service.Get<IBenchmark>("TESTED"));
    }

    [Fact]
    public void Score_of_a_benchmark_without_a_GUID_survives_a_restart()
    {
        _content.Write("benchmarks/Own.asset.json", """{"type": "SystemMemoryBenchmarkAsset", "_id": "Own"}""");
        Resources.Load<BenchmarkAsset>("Own")!.Run();
        _play.Restart();
        Assert.True(Resources.Load<BenchmarkAsset>("Own")!.Score > 0);
    }

    [Theory]
    [InlineData("4.6 driver 1", "4.6 driver 1", false)]
    [InlineData("4.6 driver 1", "4.6 driver 2", true)]
    [InlineData(null, "4.6 driver 1", true)]                 // the score is from a launch without a window
    [InlineData("4.6 driver 1", null, false)]
    public void Benchmarks_run_again_after_a_change_of_the_graphics_driver(
        string? firstVersion, string? version, bool runsAgain)
    {
        const string outdatedScore = "1";
        _content.Write("benchmarks/Memory.asset.json", """{"type": "SystemMemoryBenchmarkAsset", "_id": "Memory", "_guid": "Memory"}""");
        _content.Write("benchmarks/Settings.asset.json", """{"type": "BenchmarkingSettings", "_benchmarks": ["Memory"]}""");
        _content.Write("benchmarks/Initialization/FrameworkSettings.asset.json", """{"type": "FrameworkSettings", "_settings": ["Settings"]}""");
        try
        {
            Launch(firstVersion);
            Preferences.Set("Memory", outdatedScore);
            _play.Restart();
            Launch(version);
            Assert.Equal(runsAgain, Preferences.GetText("Memory") != outdatedScore);
        }
        finally
        {
            Device.GraphicsCard = null;
        }

        static void Launch(string? version)
        {
            Device.GraphicsCard = version is null ? null : new("Card", "Vendor", version);
            Resources.Create<BenchmarkingInitializer>().Initialize();
            Assert.NotEqual("", Preferences.GetText("Memory"));
        }
    }

    [Fact]
    public void Lighting_benchmark_adds_lights_and_then_raises_the_shadow_quality()
    {
        _content.Write("benchmarks/Scenes/Lighting.scene.json", """
            {"objects": [{"name": "1", "components": [{"type": "Light"}]}, {"name": "2", "components": [{"type": "Light"}]}, {"name": "B", "components": [
            {"type": "FrameRateStatistics"}, {"type": "LightingBenchmarkBehaviour", "_statistics": "#:FrameRateStatistics", "_lights": ["#1", "#2"]}]}]}
            """);
        var asset = Add("LightingBenchmarkAsset", """, "_sceneName": "Lighting", "_settings": {"ShadowQualitySettings": [{"ShadowDistance": 1}, {"ShadowDistance": 2}, {"ShadowDistance": 3}]}""");
        float initialDistance = Quality.ShadowDistance;
        _service.RunAll();
        _play.StepUntil(() => _completedRuns == 1, seconds: 6);
        _play.Step(2);
        Assert.Equal((2, initialDistance), (asset.Score, Quality.ShadowDistance));
    }

    [Fact]
    public void Network_benchmark_averages_several_pings_and_timeouts()
    {
        _content.Write("online/Online/Services.asset.json", """{"type": "OnlineServices", "ProductionURL": "https://data.example/v1/"}""");
        var pings = new Queue<long>([20, 40, 60]);
        var behaviour = Objects.New("Network").Add<NetworkLatencyBenchmarkBehaviour>();
        behaviour.Pinger = (host, callback) =>
        {
            Assert.Equal("data.example", host);
            if (pings.TryDequeue(out long milliseconds)) callback(milliseconds);
        };
        behaviour.Settings = new() { PingCount = 4, PingTimeout = 50 };
        double now = 0;
        Clock.RealTimeSource = () => now;
        bool hasEnded = false;
        behaviour.Ended += _ => hasEnded = true;
        behaviour.Run();
        _play.Step(6);
        Assert.Equal((40, false), (behaviour.Score, hasEnded));
        now = 0.05;
        _play.Step();
        Assert.Equal((42, true), (behaviour.Score, hasEnded));
    }
}
