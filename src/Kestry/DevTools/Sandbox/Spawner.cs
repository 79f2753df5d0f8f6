namespace Kestry.Sandbox.DemoTemplates;

/// <summary>Creates copies of a template at the position of an anchor.</summary>
public sealed class Spawner : Component
{
    [Authored] private AssetReference? _asset = null;
    [Authored] private Transform? _parent = null, _spawnAnchor = null;
    [Authored] private SpawnBehaviour? _spawnBehaviour = null;

    private readonly List<Handle<SceneObject>> _loading = [];

    public Transform? Parent { get => _parent; set => _parent = value; }

    public void Spawn(int count)
    {
        if (_asset is not { KeyIsValid: true }) return;
        for (int i = 0; i < count; i++)
        {
            var handle = _asset.Instantiate(_parent);
            _loading.Add(handle);
            handle.Completed += OnSpawned;
        }
    }

    private void OnSpawned(Handle<SceneObject> handle)
    {
        _loading.Remove(handle);
        if (handle.Error is { } error) Log.Exception(error, this);
        if (handle.Result is not { } spawned) return;
        spawned.Name = spawned.Name.Replace("(Clone)", "");
        if (_spawnAnchor != null)
        {
            spawned.Transform.Place(_spawnAnchor.Position, _spawnAnchor.Rotation);
            spawned.Transform.LocalScale = _spawnAnchor.LocalScale;
        }
        if (_spawnBehaviour != null) _spawnBehaviour.ApplySpawnBehaviour(spawned);
    }

    /// <summary>Cancels the creation of objects that are still loading.</summary>
    protected override void OnDestroyed()
    {
        foreach (var handle in _loading) handle.Release();
    }
}

/// <summary>Base class of effects that are applied to each object that a <see cref="Spawner"/> has created.</summary>
public abstract class SpawnBehaviour : Component
{
    public abstract void ApplySpawnBehaviour(SceneObject? spawnedObject);
}

[Known]
public sealed class SpawnForce
{
    [Authored] public float Min, Max;

    public float GetRandomValue() => Dice.Range(Min, Max);
}

/// <summary>Throws each new object of a <see cref="Spawner"/> forwards.</summary>
public sealed class ForceSpawner : SpawnBehaviour
{
    [Authored] private SpawnForce _spawnForce = new();

    public override void ApplySpawnBehaviour(SceneObject? spawnedObject)
    {
        if (spawnedObject == null || spawnedObject.Get<Rigidbody>() is not { } body) return;
        var impulse = spawnedObject.Transform.Forward * _spawnForce.GetRandomValue();
        body.AddImpulse(impulse, spawnedObject.Transform.Position);
    }
}
