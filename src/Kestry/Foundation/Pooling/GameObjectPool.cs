using Kestry.Extensions;
using Kestry.Patterns.Pooling.Generic;

namespace Kestry.Patterns.Pooling;

/// <summary>A pool of copies of a template. The pool can also be filled over time, one copy after the other.</summary>
/// <remarks>
/// Copies that are not in use are inactive, and kept in a container object below the object of the pool.
/// </remarks>
public class GameObjectPool : Component
{
    [Authored] private SceneObject? _prefab;
    private SceneObject? _container;
    private string _containerName = "GameObjectPool";
    private readonly Pool<SceneObject> _pool;
    private float _temporalFillInterval, _temporalFillTimer;
    private int _temporalFillTargetCount;

    /// <summary>
    /// Creates the pool here and not in <see cref="OnWake"/>, because other code may already fill it while the object
    /// of this component is still inactive.
    /// </summary>
    public GameObjectPool() => _pool = new(CreateInstance, OnCreated, OnGet, OnReleased);

    public SceneObject? Prefab { get => _prefab; set => _prefab = value; }
    public int CountAll => _pool.CountAll;
    public int CountActive => _pool.CountActive;
    public int CountInactive => _pool.CountInactive;

    public string? ContainerName
    {
        get => _container != null ? _container.Name : null;
        set
        {
            _containerName = value ?? _containerName;
            if (_container != null) _container.Name = _containerName;
        }
    }

    public event Action<SceneObject?> ActionOnCreate
    {
        add => _pool.ActionOnCreate += value;
        remove => _pool.ActionOnCreate -= value;
    }

    public event Action<SceneObject?> ActionOnGet
    {
        add => _pool.ActionOnGet += value;
        remove => _pool.ActionOnGet -= value;
    }

    public event Action<SceneObject?> ActionOnRelease
    {
        add => _pool.ActionOnRelease += value;
        remove => _pool.ActionOnRelease -= value;
    }

    protected override void OnWake() =>
        _container = Objects.New(_containerName, Transform, Transform is LayoutRect).KeepOutOfCopies();

    public void Create() => _pool.Create();
    public void Fill(int count) => _pool.Fill(count);
    public SceneObject? Get() => _pool.Get();
    public SceneObject[] Get(int count) => _pool.Get(count);
    public void Release(SceneObject? obj) => _pool.Release(obj);
    public void Release(IEnumerable<SceneObject?> collection) => _pool.Release(collection);

    /// <summary>
    /// Creates one instance per interval until the pool has created <paramref name="count"/> in total. The interval is
    /// in unscaled seconds.
    /// </summary>
    public void TemporalFill(int count, float interval)
    {
        _temporalFillInterval = interval;
        _temporalFillTargetCount = Math.Max(count, _temporalFillTargetCount);
    }

    public void Clear()
    {
        while (_pool.CountInactive > 0) Objects.Destroy(_pool.Get());
        _pool.Clear();
    }

    protected override void Update()
    {
        if (_temporalFillInterval <= 0) return;
        _temporalFillTimer += Clock.UnscaledDelta;
        if (_temporalFillTimer < _temporalFillInterval) return;
        Create();
        _temporalFillTimer = 0;
        if (CountAll >= _temporalFillTargetCount) _temporalFillInterval = 0;
    }

    private SceneObject CreateInstance()
    {
        if (_prefab == null) return Objects.New(nameof(SceneObject), layoutRectangle: Transform is LayoutRect);
        var copy = Objects.Copy(_prefab, Vector3.Zero, Quaternion.Identity);
        copy.Name = copy.Name.Replace("(Clone)", "");
        return copy;
    }

    private void OnCreated(SceneObject? instance)
    {
        if (instance == null) return;
        instance.GetOrAddComponent<GameObjectPoolTag>().Pool = this;
        OnReleased(instance);
    }

    private void OnGet(SceneObject? instance)
    {
        if (instance == null) return;
        instance.SetActive(true);
        if (_container != null) instance.Transform.SetParent(null, keepWorld: false);
    }

    private void OnReleased(SceneObject? instance)
    {
        if (instance == null) return;
        instance.SetActive(false);
        if (_container != null) instance.Transform.SetParent(_container.Transform, keepWorld: false);
    }
}

/// <summary>Stores which pool an object belongs to, so that the object can be returned to it.</summary>
public sealed class GameObjectPoolTag : Component
{
    // Copied with the object, so that a copy of a rented object belongs to the same pool.
    [Authored] public GameObjectPool? Pool { get; set; }

    public void Release()
    {
        if (Pool != null) Pool.Release(Object);
    }
}
