using Kestry.Proxies.Probes;

namespace Kestry.Vellox.Stages;

/// <summary>Additional objects for a stage, in a scene of their own.</summary>
public interface IStageLayer
{
    event Action<IStageLayer>? Loaded;
    event Action<IStageLayer>? Unloaded;
    /// <summary>The probes of this layer. They load those objects of the layer that are near the player.</summary>
    IReadOnlyList<IProxyProbe> Probes { get; }
    void Load();
    void Unload();
}

public sealed class StageLayer : IStageLayer
{
    private const int LoadPriority = 100;

    private readonly AssetReference? _assetReference;
    private readonly List<IProxyProbe> _probes = [];
    private Handle<SceneInstance>? _loading;
    private SceneInstance? _sceneInstance;

    /// <summary>Creates an empty layer.</summary>
    /// <remarks>It never raises <see cref="Loaded"/>, because there is nothing to load.</remarks>
    public StageLayer() { }

    public StageLayer(AssetReference assetReference)
    {
        ArgumentNullException.ThrowIfNull(assetReference);
        _assetReference = assetReference;
    }

    public event Action<IStageLayer>? Loaded;
    public event Action<IStageLayer>? Unloaded;

    public IReadOnlyList<IProxyProbe> Probes => _probes;

    public void Load()
    {
        if (_assetReference is null || _loading is not null) return;
        _loading = Content.LoadScene(_assetReference, LoadMode.Additive, activate: true, LoadPriority);
        _loading.Completed += OnLoaded;
    }

    private void OnLoaded(Handle<SceneInstance> handle)
    {
        if (handle.Result is not { Scene: { } scene } loaded)
        {
            _loading = null;
            if (handle.Error is { } error) Log.Exception(error);
            return;
        }
        _sceneInstance = loaded;
        _probes.Clear();
        _probes.AddRange(GetProbes(scene));
        Guard.Raise(Loaded, this);
    }

    /// <summary>Unloads this layer of the stage.</summary>
    /// <remarks>If the layer is still loading, cancels that, so that it does not appear in the next stage.</remarks>
    public void Unload()
    {
        _probes.Clear();
        var (instance, loading) = (_sceneInstance, _loading);
        (_sceneInstance, _loading) = (null, null);
        if (instance is not { Scene.IsLoaded: true })
        {
            loading?.Release();
            return;
        }
        Content.UnloadScene(instance).Completed += unloaded =>
        {
            if (unloaded.Error is { } error) Log.Exception(error);
            else Guard.Raise(Unloaded, this);
        };
    }

    public static List<IProxyProbe> GetProbes(Scene scene) =>
        [.. scene.Roots.SelectMany(static root => root.AllInChildren<IProxyProbe>(inactive: true))];
}
