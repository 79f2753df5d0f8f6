using Kestry.Extensions;

namespace Kestry.Patterns.Pooling.Tests;

/// <summary>Lets content authors try out a pool. Its methods are called by buttons.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class GameObjectPoolTest : Component
{
    [Authored] private SceneObject? _prefab = null;
    [Authored] private string _poolName = "TestPool";
    [Authored] private int _temporalFillCount = 50;
    [Authored] private float _temporalFillInterval = 0.5f;
    private readonly List<SceneObject> _instances = [];
    private GameObjectPool _gameObjectPool = null!;

    protected override void OnWake()
    {
        _gameObjectPool = Object.GetOrAddComponent<GameObjectPool>();
        _gameObjectPool.ActionOnGet += static instance =>
        {
            float x = Dice.Range(0f, 1000f), y = Dice.Range(0f, 1000f), z = Dice.Range(0f, 1000f);
            instance!.Transform.LocalPosition = new(x, y, z);
            instance.Transform.LocalScale = new(Dice.Range(0.5f, 2f));
        };
        _gameObjectPool.ActionOnRelease += static instance =>
        {
            instance!.Transform.LocalPosition = Vector3.Zero;
            instance.Transform.LocalRotation = Quaternion.Identity;
            instance.Transform.LocalScale = Vector3.One;
        };
        _gameObjectPool.ContainerName = _poolName;
        _gameObjectPool.Prefab = _prefab;
        TemporalFill();
    }

    public void TemporalFill() => _gameObjectPool.TemporalFill(_temporalFillCount, _temporalFillInterval);
    public void FillFive() => _gameObjectPool.Fill(5);
    public void Clear() => _gameObjectPool.Clear();
    public void Get() => _instances.Add(_gameObjectPool.Get()!);
    public void GetFive() => _instances.AddRange(_gameObjectPool.Get(5));

    public void Release()
    {
        if (_instances.Count == 0) return;
        _gameObjectPool.Release(_instances[^1]);
        _instances.RemoveAt(_instances.Count - 1);
    }

    public void ReturnFive()
    {
        _instances.Reverse();
        _gameObjectPool.Release(_instances);
        _instances.Clear();
    }
}
