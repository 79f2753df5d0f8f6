using Kestry.Benchmarking;
using Kestry.Core;
using Kestry.Debugging.Dashboard;

namespace Kestry.Vellox.DevTools;

/// <summary>Developer tab with the results of the benchmarks that ran at the first launch.</summary>
public sealed class BenchmarkingTab : ContentTab
{
    public override string ContentName => "Performance";
    protected override string ContentTemplateUri => "com.kestry.vellox.debugging/Assets/Prefabs/PerformanceTab.prefab";

    protected override void ContentInstantiated(SceneObject createdObject)
    {
        if (createdObject.Get<BenchmarkingTabLayout>() is not { } layout) return;
        foreach (var benchmark in CoreServices.Get<IBenchmarkingService>()?.Benchmarks ?? [])
            layout.AddResult(benchmark);
    }
}

public sealed class BenchmarkingTabLayout : Component
{
    /// <summary>Template for the line of text that shows the result of a benchmark.</summary>
    /// <remarks>It is copied for each benchmark.</remarks>
    [Authored] private Text? _defaultTextElement = null;

    public void AddResult(IBenchmark benchmark)
    {
        ArgumentNullException.ThrowIfNull(benchmark);
        if (_defaultTextElement == null) return;
        var text = $"<b>{benchmark.ID}</b>: {benchmark.Score} {benchmark.Units} ({benchmark.PerformanceLevel})";
        Objects.Copy(_defaultTextElement, Transform).Value = text;
    }
}
