using Kestry.Core;

namespace Kestry.Benchmarking;

/// <summary>A scene that lists the results of all benchmarks for developers.</summary>
public sealed class BenchmarksSummary : Component
{
    public const string SceneName = "BenchmarksSummary";

    private static Action? s_dismissed;

    [Authored] private Text? _template = null;
    [Authored] private Transform? _parent = null;
    private bool _isShown;

    static BenchmarksSummary() => Statics.Resetting += static () => s_dismissed = null;

    public static void Load(Action onDismissed)
    {
        s_dismissed += onDismissed;
        Scene.LoadAsync(SceneName, LoadMode.Additive);
    }

    public void Dismiss()
    {
        var callbacks = s_dismissed;
        // The app was started with this scene, so there is no other scene to return to.
        if (callbacks is null && Object.Scene == Scene.Active) App.Quit();
        else if (Scene.ByName(SceneName) is { } scene) Scene.Unload(scene);
        s_dismissed = null;
        Guard.Raise(callbacks);
    }

    protected override void OnWake()
    {
        if (CoreServices.Get<IBenchmarkingService>() is { } service) Show(service);
    }

    // If the app starts with this scene, OnWake is called before the benchmarks have ended. So wait until all of them
    // have a score.
    protected override void Update()
    {
        if (_isShown || CoreServices.Get<IBenchmarkingService>() is not { } service) return;
        if (service.Benchmarks.All(static benchmark => benchmark.Score > 0)) Show(service);
    }

    private void Show(IBenchmarkingService service)
    {
        _isShown = true;
        if (_template == null) return;
        foreach (var benchmark in service.Benchmarks)
        {
            var score = $"{benchmark.Score} {benchmark.Units} ({benchmark.PerformanceLevel})";
            Objects.Copy(_template, _parent).Value = $"<b>{benchmark.ID}</b>: {score}";
        }
    }
}
