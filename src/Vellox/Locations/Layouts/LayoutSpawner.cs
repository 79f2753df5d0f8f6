using Kestry.Tagging;

namespace Kestry.Vellox.Layouts;

/// <summary>A position in a layout where a <see cref="LayoutSpawner"/> creates an object.</summary>
public abstract class LayoutSpawnPoint : Component;

/// <summary>A spawn point without settings of its own.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class LayoutSpawnPointTemplate : LayoutSpawnPoint;

/// <summary>Creates an instance of a template at each tagged spawn point in its scene.</summary>
/// <remarks>Skips spawn points whose instance still exists.</remarks>
public abstract class LayoutSpawner : Component
{
    [Authored] private AssetReference? _assetReference = null;
    [Authored] private Tag? _spawnPointTag = null;

    // The instance at each spawn point; may be loading or destroyed.
    private readonly Dictionary<SceneObject, Handle<SceneObject>> _spawnHandles = [];

    /// <summary>Called for each instance when it has been loaded and placed at its spawn point.</summary>
    public abstract void InstantiateAsset(SceneObject spawnedObject);
    protected virtual void PreSpawn() { }
    /// <summary>Called when all instances have been requested. They may still be loading.</summary>
    protected virtual void PostSpawn() { }

    public void Spawn()
    {
        PreSpawn();
        if (_assetReference is not { KeyIsValid: true } template || _spawnPointTag is not { } tag) return;
        var spawnPoints = new List<SceneObject>();
        tag.GetElements(spawnPoints, CanSpawnAt);
        foreach (var spawnPoint in spawnPoints)
        {
            _spawnHandles.GetValueOrDefault(spawnPoint)?.Release();
            _spawnHandles[spawnPoint] = template.Instantiate(spawnPoint.Transform).WhenLoaded(InstantiateAsset);
        }
        PostSpawn();
    }

    private bool CanSpawnAt(SceneObject spawnPoint)
    {
        if (spawnPoint.Scene != Object.Scene || spawnPoint.Get<LayoutSpawnPoint>() is null) return false;
        return IsFree(spawnPoint);
    }

    /// <summary>Returns whether a spawn point has no instance yet, or its instance was destroyed.</summary>
    private bool IsFree(SceneObject spawnPoint) =>
        !_spawnHandles.TryGetValue(spawnPoint, out var handle) || handle.IsDone && IsMissing(handle.Result);

    protected override void OnDestroyed()
    {
        foreach (var handle in _spawnHandles.Values) handle.Release();
        _spawnHandles.Clear();
    }
}
