using Kestry.Core;
using Kestry.Initialization;

namespace Kestry.Benchmarking;

public sealed class BenchmarkingSettings : ModuleSettings
{
    [Authored] private BenchmarkAsset?[]? _benchmarks = null;
    [Authored] private bool _isForced = false;
    [Authored] private bool _isSummaryEnabled = false;
    [Authored] private BenchmarkingSplashScreen? _splashScreen = null;

    public BenchmarkAsset?[]? Benchmarks => _benchmarks;
    /// <summary>If true, the benchmarks run at each launch, even if they already have scores.</summary>
    public bool IsForced => _isForced;
    public bool IsSummaryEnabled => _isSummaryEnabled;
    public BenchmarkingSplashScreen? SplashScreen => _splashScreen;
}

/// <summary>
/// Runs the benchmarks at the first launch, and again when the graphics card or its driver has changed.
/// </summary>
/// <remarks>
/// When all benchmarks have ended, suggests a quality level that suits the device, and completes the initialization.
/// </remarks>
public sealed class BenchmarkingInitializer : ModuleInitializer<BenchmarkingSettings>
{
    /// <summary>
    /// Key of the preference that describes the graphics card and driver for which the saved scores are valid.
    /// </summary>
    private const string TestedCardKey = "Benchmark graphics card";

    /// <summary>
    /// True if the benchmarks have not run with this graphics card and driver yet. Always false without a window,
    /// because the graphics card is not known then.
    /// </summary>
    private static bool HasNewGraphicsCard =>
        Device.GraphicsCard is { } card && Preferences.GetText(TestedCardKey) != $"{card}";

    public override bool IsModuleInitialized => CoreServices.Get<IBenchmarkingService>() is not null;

    protected override void InitializeModule()
    {
        var service = new BenchmarkingService { SplashScreen = Settings?.SplashScreen };
        service.AddRange(Settings?.Benchmarks ?? []);
        service.RunAllCompleted += OnRunAllCompleted;
        CoreServices.Set<IBenchmarkingService>(service);
        service.RunAll(Settings?.IsForced == true || HasNewGraphicsCard);
    }

    private void OnRunAllCompleted(IBenchmarkingService service)
    {
        service.RunAllCompleted -= OnRunAllCompleted;
        if (Device.GraphicsCard is { } card) Preferences.Set(TestedCardKey, $"{card}");
        foreach (var benchmark in service.Benchmarks.OfType<VertexCountBenchmarkAsset>())
            if (Quality.Find($"{benchmark.PerformanceLevel}") is >= 0 and var quality) Quality.Suggest(quality);
        if (Settings?.IsSummaryEnabled == true) BenchmarksSummary.Load(OnSuccess);
        else OnSuccess();
    }
}
