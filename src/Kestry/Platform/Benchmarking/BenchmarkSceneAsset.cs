namespace Kestry.Benchmarking;

/// <summary>A benchmark that runs in its own scene.</summary>
public abstract class BenchmarkSceneAsset : BenchmarkAsset;

/// <summary>A benchmark whose scene contains a component of type T, which does the measuring.</summary>
public abstract class BenchmarkSceneAsset<T> : BenchmarkSceneAsset where T : class, IBenchmark
{
    private const float TimeoutSeconds = 60;

    [Authored] private string _sceneName = "";

    public override void Run(bool force = false)
    {
        if (IsDue(force)) TaskRunner.Start(Measure());
        else OnEnded();
    }

    /// <summary>Passes the settings of this asset to the component that runs the benchmark.</summary>
    protected virtual void Configure(T behaviour) { }

    private IEnumerator Measure()
    {
        var previous = Scene.Active;
        var load = Scene.LoadAsync(_sceneName, LoadMode.Additive);
        yield return load;
        try
        {
            if (load.Scene is not { } scene) yield break;
            Scene.Active = scene;
            var behaviours = scene.Roots.Select(root => root.InChildren<T>());
            if (behaviours.FirstOrDefault(found => found is not null) is not { } behaviour)
            {
                Log.Warning($"Benchmark \"{ID}\" skipped: scene \"{_sceneName}\" has no {typeof(T).Name}");
                yield break;
            }
            Configure(behaviour);
            behaviour.Started += _ => OnStarted();
            behaviour.Ended += benchmark => Score = benchmark.Score;
            yield return behaviour.RunToEnd(force: false, TimeoutSeconds);
            // If the benchmark is still running after the timeout, this saves its score so far.
            (behaviour as BenchmarkBehaviour)?.End();
        }
        finally
        {
            if (load.Scene is { } scene) Scene.Unload(scene);
            if (previous.IsLoaded) Scene.Active = previous;
            OnEnded();
        }
    }
}
