using Kestry.Core;

namespace Kestry.Benchmarking;

/// <summary>A scene that lists for developers what was measured.</summary>
public sealed class BenchmarksSummary : Component
{
    public const string SceneName = "BenchmarksSummary";

    private static Action? s_dismissed;

    [Authored] private Text? _template = null;
    [Authored] private Transform? _parent = null;

    static BenchmarksSummary() => Statics.Resetting += static () => s_dismissed = null;

    public static void Load(Action onDismissed)
    {
        s_dismissed += onDismissed;
        Scene.LoadAsync(SceneName, LoadMode.Additive);
    }

    public void Dismiss()
    {
        if (Scene.ByName(SceneName) is { } scene) Scene.Unload(scene);
        var waiting = s_dismissed;
        s_dismissed = null;
        waiting?.Invoke();
    }

    protected override void OnWake()
    {
        if (_template == null) return;
        foreach (var benchmark in CoreServices.Get<IBenchmarkingService>()?.Benchmarks ?? [])
            Objects.Copy(_template!, _parent).Value = $"<b>{benchmark.ID}</b>: {benchmark.Score} {benchmark.Units} ({benchmark.PerformanceLevel})";
    }
}
