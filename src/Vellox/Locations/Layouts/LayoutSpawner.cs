using Kestry.Tagging;

namespace Kestry.Vellox.Layouts;

/// <summary>A spot of a layout where a <see cref="LayoutSpawner"/> puts something.</summary>
public abstract class LayoutSpawnPoint : Component;

/// <summary>One for anything.</summary>
public sealed class LayoutSpawnPointTemplate : LayoutSpawnPoint;

/// <summary>Puts a copy of one template at each tagged spot of its scene. As long as one stands there, it puts no second one to it.</summary>
public abstract class LayoutSpawner : Component
{
    [Authored] private AssetReference? _assetReference = null;
    [Authored] private Tag? _spawnPointTag = null;

    private readonly Dictionary<SceneObject, Handle<SceneObject>> _spawnHandles = [];         // by their spots

    /// <summary>One has come, and stands at its spot.</summary>
    public abstract void InstantiateAsset(SceneObject spawnedObject);
    protected virtual void PreSpawn() { }
    /// <summary>All are on their way.</summary>
    protected virtual void PostSpawn() { }

    public void Spawn()
    {
        PreSpawn();
        if (_assetReference is not { KeyIsValid: true } template || _spawnPointTag is not { } tag) return;
        var spots = new List<SceneObject>();
        tag.GetElements(spots, spot => spot.Scene == Object.Scene && spot.Get<LayoutSpawnPoint>() is not null && IsFree(spot));
        foreach (var spot in spots)
        {
            _spawnHandles.GetValueOrDefault(spot)?.Release();
            _spawnHandles[spot] = template.Instantiate(spot.Transform).WhenLoaded(InstantiateAsset);
        }
        PostSpawn();
    }

    /// <summary>Nothing has come there yet, or somebody has taken it away.</summary>
    private bool IsFree(SceneObject spot) => !_spawnHandles.TryGetValue(spot, out var before) || before.IsDone && IsMissing(before.Result);

    protected override void OnDestroyed()
    {
        foreach (var handle in _spawnHandles.Values) handle.Release();
        _spawnHandles.Clear();
    }
}
