namespace Kestry.Benchmarking;

/// <summary>A benchmark that has a scene of its own.</summary>
public abstract class BenchmarkSceneAsset : BenchmarkAsset;

/// <summary>A component of type T in that scene does the measuring.</summary>
public abstract class BenchmarkSceneAsset<T> : BenchmarkSceneAsset where T : class, IBenchmark
{
    [Authored] private string _sceneName = "";

    private Scene? _previousScene, _scene;

    public override void Run(bool force = false)
    {
        if (!IsDue(force))
        {
            OnEnded();
            return;
        }
        _previousScene = Scene.Active;
        var load = Scene.LoadAsync(_sceneName, LoadMode.Additive);
        load.Completed += () => Begin(load.Scene);
    }

    /// <summary>Hands the asset's settings to the component.</summary>
    protected virtual void Configure(T behaviour) { }

    private void Begin(Scene? scene)
    {
        _scene = scene;
        if (scene is not null) Scene.Active = scene;
        if (scene?.Roots.Select(root => root.InChildren<T>()).FirstOrDefault(found => found is not null) is not { } behaviour)
        {
            Log.Warning($"benchmark \"{ID}\": scene \"{_sceneName}\" has no {typeof(T).Name}; nothing is measured");
            Leave();
            return;
        }
        behaviour.Started += _ => OnStarted();
        behaviour.Ended += benchmark =>
        {
            Score = benchmark.Score;
            Leave();
        };
        if (!Guard.Run(Begin, this)) Leave();                // the program must go on starting

        void Begin()
        {
            Configure(behaviour);
            behaviour.Run();
        }
    }

    private void Leave()
    {
        if (_scene is not null) Scene.Unload(_scene);
        if (_previousScene!.IsLoaded) Scene.Active = _previousScene;
        OnEnded();
    }
}
