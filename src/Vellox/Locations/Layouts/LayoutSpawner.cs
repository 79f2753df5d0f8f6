using Kestry.Tagging;

namespace Kestry.Vellox.Layouts;

/// <summary>A spot of a layout where a <see cref="LayoutSpawner"/> puts something.</summary>
public abstract class LayoutSpawnPoint : Component;

/// <summary>One for anything.</summary>
public sealed class LayoutSpawnPointTemplate : LayoutSpawnPoint;

/// <summary>Puts a copy of one template at each tagged spot of its scene. As long as they stand, it puts no second ones there.</summary>
public abstract class LayoutSpawner : Component
{
    [Authored] private AssetReference? _assetReference = null;
    [Authored] private Tag? _spawnPointTag = null;

    private readonly List<Handle<SceneObject>> _spawnHandles = [];

    /// <summary>One has come, and stands at its spot.</summary>
    public abstract void InstantiateAsset(SceneObject spawnedObject);
    protected virtual void PreSpawn() { }
    /// <summary>All are on their way.</summary>
    protected virtual void PostSpawn() { }

    public void Spawn()
    {
        if (_spawnHandles.Count > 0) return;
        PreSpawn();
        if (_assetReference is not { KeyIsValid: true } template || _spawnPointTag is not { } tag) return;
        var spots = new List<SceneObject>();
        tag.GetElements(spots, spot => spot.Scene == Object.Scene && spot.Get<LayoutSpawnPoint>() is not null);
        foreach (var spot in spots) _spawnHandles.Add(template.Instantiate(spot.Transform).WhenLoaded(InstantiateAsset));
        PostSpawn();
    }

    protected override void OnDestroyed()
    {
        foreach (var handle in _spawnHandles) handle.Release();
        _spawnHandles.Clear();
    }
}
