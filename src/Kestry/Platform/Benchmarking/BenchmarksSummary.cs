using Kestry.Core;

namespace Kestry.Benchmarking;

/// <summary>A scene that lists for developers what was measured.</summary>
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
        var waiting = s_dismissed;
        if (waiting is null && Object.Scene == Scene.Active) App.Quit();      // the run began here: nothing else would be left
        else if (Scene.ByName(SceneName) is { } scene) Scene.Unload(scene);
        s_dismissed = null;
        Guard.Raise(waiting);
    }

    protected override void OnWake()
    {
        if (CoreServices.Get<IBenchmarkingService>() is { } service) Show(service);
    }

    // A run that begins with this scene has measured nothing yet.
    protected override void Update()
    {
        if (!_isShown && CoreServices.Get<IBenchmarkingService>() is { } service && service.Benchmarks.All(static benchmark => benchmark.Score > 0)) Show(service);
    }

    private void Show(IBenchmarkingService service)
    {
        _isShown = true;
        if (_template == null) return;
        foreach (var benchmark in service.Benchmarks) Objects.Copy(_template, _parent).Value = $"<b>{benchmark.ID}</b>: {benchmark.Score} {benchmark.Units} ({benchmark.PerformanceLevel})";
    }
}
