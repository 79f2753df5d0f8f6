using Kestry.Proxies.Probes;
using Kestry.Utilities;

namespace Kestry.Theatre;

/// <summary>Where to place an existing object, in world space.</summary>
[Known]
public struct SpawnSettings
{
    [Authored] private Transform? _parent;
    [Authored] private Vector3 _position;
    [Authored] private Quaternion _rotation;

    /// <summary>Ignored by <see cref="SpawnOperation"/>: the object keeps its parent.</summary>
    public Transform? Parent { readonly get => _parent; set => _parent = value; }
    public Vector3 Position { readonly get => _position; set => _position = value; }
    public Quaternion Rotation { readonly get => _rotation; set => _rotation = value; }

    public static SpawnSettings FromTransform(Transform transform)
    {
        ArgumentNullException.ThrowIfNull(transform);
        return new() { Parent = transform.Parent, Position = transform.Position, Rotation = transform.Rotation };
    }
}

public interface ISpawnOperation
{
    event Action<ISpawnOperation>? Completed;
    void Add(IProxyProbe probe);
    /// <summary>Moves an existing object. Does not create one.</summary>
    void Spawn(Transform subject, SpawnSettings settings);
}

/// <summary>An object that can appear and disappear.</summary>
/// <remarks>Not used by this app.</remarks>
public interface ISpawnable<out T>
{
    event Action<T>? Despawned;
    event Action<T>? Spawned;
    void Despawn();
    void Spawn(SpawnSettings settings);
}

/// <summary>
/// Moves an existing object, such as a character, as soon as the surroundings have been loaded. Each probe loads the
/// objects near it.
/// </summary>
/// <remarks>
/// Not used by this app. If several probes were added, the object is moved when the first of them has loaded its
/// objects.
/// </remarks>
public class SpawnOperation : ISpawnOperation, IDisposable
{
    private static readonly List<SpawnOperation> s_running = [];

    private readonly List<IProxyProbe> _probes = [], _loadingProbes = [];
    private SpawnSettings _settings;
    private Transform? _subject;

    static SpawnOperation() => Statics.Resetting += s_running.Clear;

    public virtual event Action<ISpawnOperation>? Completed;

    public virtual void Dispose() => Reset(isDisposing: true);

    public static void Dispose(List<IDisposable?> elements)
    {
        ArgumentNullException.ThrowIfNull(elements);
        foreach (var element in elements) element?.Dispose();
    }

    /// <summary>Makes the operation wait for the objects near this probe.</summary>
    /// <remarks>At the end, the probe itself is moved to the origin of the world.</remarks>
    public virtual void Add(IProxyProbe probe)
    {
        ArgumentNullException.ThrowIfNull(probe);
        _probes.Add(probe);
    }

    /// <remarks>
    /// Copies each added <see cref="IProxyProbe"/>, to load the objects near it. The copies are destroyed when the
    /// subject has been moved.
    /// </remarks>
    public virtual void Spawn(Transform subject, SpawnSettings settings)
    {
        ArgumentNullException.ThrowIfNull(subject);
        if (s_running.Contains(this)) throw new InvalidOperationException("Operation is already in progress.");
        (_subject, _settings) = (subject, settings);
        foreach (var probe in _probes)
        {
            if (probe is not Component original || original == null) continue;
            var clone = Objects.Copy(original, original.Transform.Position, original.Transform.Rotation);
            clone.Object.SetActive(true);
            _loadingProbes.Add((IProxyProbe)clone);
        }
        if (s_running.Count == 0) PlayerLoopHooks.AddSubsystem<Phase.PostLateUpdate>(typeof(SpawnOperation), UpdateAll);
        s_running.Add(this);
    }

    private static void UpdateAll()
    {
        for (int i = s_running.Count - 1; i >= 0; i--)
            if (i < s_running.Count) s_running[i].Update();
    }

    private void Update()
    {
        if (_loadingProbes.Count > 0 && !_loadingProbes.Exists(static probe => probe.Status.IsLoaded)) return;
        foreach (var probe in _probes)
            if (probe is Component original && original != null)
                original.Transform.Place(Vector3.Zero, Quaternion.Identity);
        if (_subject != null) _subject.Place(_settings.Position, _settings.Rotation);
        Reset(isDisposing: false);
        Guard.Raise(Completed, this);
    }

    private void Reset(bool isDisposing)
    {
        if (s_running.Remove(this) && s_running.Count == 0)
            PlayerLoopHooks.RemoveSubsystem<Phase.PostLateUpdate>(typeof(SpawnOperation));
        foreach (var clone in _loadingProbes) (clone as IDisposable)?.Dispose();
        _loadingProbes.Clear();
        _probes.Clear();
        if (isDisposing) (Completed, _subject) = (null, null);
    }
}
