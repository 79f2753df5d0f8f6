namespace Kestry.Benchmarking;

/// <summary>A benchmark that has a scene of its own.</summary>
public abstract class BenchmarkSceneAsset : BenchmarkAsset;

/// <summary>A component of type T in that scene does the measuring.</summary>
public abstract class BenchmarkSceneAsset<T> : BenchmarkSceneAsset where T : class, IBenchmark
{
    private const float LongestMeasuring = 60;

    [Authored] private string _sceneName = "";

    public override void Run(bool force = false)
    {
        if (IsDue(force)) TaskRunner.Start(Measure());
        else OnEnded();
    }

    /// <summary>Hands the asset's settings to the component.</summary>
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
            if (scene.Roots.Select(root => root.InChildren<T>()).FirstOrDefault(found => found is not null) is not { } behaviour)
            {
                Log.Warning($"benchmark \"{ID}\": scene \"{_sceneName}\" has no {typeof(T).Name}; nothing is measured");
                yield break;
            }
            Configure(behaviour);
            behaviour.Started += _ => OnStarted();
            behaviour.Ended += benchmark => Score = benchmark.Score;
            yield return behaviour.RunToEnd(force: false, LongestMeasuring);
            (behaviour as BenchmarkBehaviour)?.End();        // too little for a quick machine: what it has reached counts
        }
        finally
        {
            if (load.Scene is { } scene) Scene.Unload(scene);
            if (previous.IsLoaded) Scene.Active = previous;
            OnEnded();
        }
    }
}
