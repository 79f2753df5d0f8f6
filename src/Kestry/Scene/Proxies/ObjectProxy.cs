using Kestry.Serialization.MessagePack;
using Kestry.Tagging;

namespace Kestry.Proxies;

/// <summary>
/// Stands in a place for something heavy: it knows which asset, where, and under which name its state is stored. Probes have it bring the asset
/// when somebody comes near, show it, hide it and let it go. Requests may come at any time; they are carried out one after another.
/// </summary>
public abstract class ObjectProxy : Component
{
    /// <summary>Writes and reads what is stored of all of them.</summary>
    public static MessagePackSerializer Serializer { get; } = new();

    [Authored] private SerializableGuid? _id = null;
    /// <summary>It had another name for a while: as long as nothing is stored under its own, what lies under that one counts.</summary>
    [Authored] private SerializableGuid? _formerID = null;
    [Authored] private int _priority = int.MinValue;

    public event Action<ObjectProxy>? Activated;
    public event Action<ObjectProxy>? Unloaded;

    /// <summary>Names the file of what is stored. What is placed in content needs one of its own there, or it begins anew each time.</summary>
    public SerializableGuid ID { get => _id ??= SerializableGuid.NewGuid(); set => _id = value; }
    internal bool HasID => _id is not null;
    /// <summary>No content has it: a stage makes it anew, for the record that an earlier game has left.</summary>
    internal bool IsMadeFromRecord { get; set; }
    public int Priority { get => _priority; set => SetPriority(value); }
    /// <summary>Probes leave it alone: somebody else decides when it comes and goes.</summary>
    [Authored] public bool IsProbeExempt { get; set; }

    /// <summary>What the asset has become in the scene.</summary>
    public object? AssetInstance { get; set; }
    /// <summary>It is shown.</summary>
    public bool IsActive { get; set; }

    public abstract AssetReference? AssetReference { get; set; }
    public abstract Box Bounds { get; }
    public abstract bool IsLoaded { get; }
    /// <summary>Its asset cannot be had. Probes do not wait for it, and it is not tried again until it gets another reference.</summary>
    public virtual bool HasFailed => false;
    /// <summary>The child can change it, and that is kept in a file.</summary>
    public virtual bool IsStored => false;
    /// <summary>What is stored of it has not been read yet, so that nobody knows where it belongs.</summary>
    public virtual bool IsAwaitingData => false;
    public virtual bool IsLoading => false;
    /// <summary>Also while that still waits for its turn; so does <see cref="IsSaving"/>.</summary>
    public virtual bool IsUnloading => false;
    public virtual bool IsSaving => false;
    public virtual GameObjectTags? Tags { get => null; set { } }
    public virtual Type? DataType => null;

    // ---- Probes ----

    private int _wantedInFrame = -1;
    private bool _isWantedActive;

    /// <summary>A probe wants it loaded in this frame, or even shown.</summary>
    internal void RequestLoad(bool isActive)
    {
        _isWantedActive = isActive || _isWantedActive && IsLoadRequested;
        _wantedInFrame = FrameLoop.FrameCount;
    }

    internal bool IsLoadRequested => _wantedInFrame == FrameLoop.FrameCount;
    internal bool IsActivationRequested => _isWantedActive && IsLoadRequested;

    // ---- Requests ----

    /// <summary>Once, with the first request: begins to read what is stored of it.</summary>
    public virtual void Initialize() { }

    public virtual void LoadAssets() { }
    public virtual void Activate() { }
    public virtual void Deactivate() { }
    public virtual void UnloadAssets() { }

    private protected string GetReadPath() =>
        _formerID is { } former && !SafeFile.Exists(ObjectProxyData.GetFilePath(ID)) ? ObjectProxyData.GetFilePath(former) : ObjectProxyData.GetFilePath(ID);

    public void LoadData() => LoadData(ObjectProxyData.GetFilePath(ID));
    public void SaveData() => SaveData(ObjectProxyData.GetFilePath(ID));
    public void DeleteData() => DeleteData(ObjectProxyData.GetFilePath(ID));

    public virtual void LoadData(string path) { }
    public virtual void SaveData(string path) { }
    public virtual void DeleteData(string path) { }

    /// <summary>Writes into the record how it is now.</summary>
    public virtual void SetSaveData() { }
    public virtual void SetAssetReference(AssetReference reference) { }
    public virtual void SetPriority(int priority) => _priority = priority;

    /// <summary>Follows its instance to where that has gone.</summary>
    public virtual void UpdateProxyPosition() { }

    public BoundingSphere CreateBoundingSphere() => new(Transform.Position + Bounds.Center, GetMaxComponent(Bounds.Extents));

    public static float GetMaxComponent(Vector3 vector) => Math.Max(vector.X, Math.Max(vector.Y, vector.Z));

    // A listener that fails must not leave the proxy waiting halfway.
    protected void OnActivated() => Guard.Raise(Activated, this);
    protected void OnUnload() => Guard.Raise(Unloaded, this);
}
