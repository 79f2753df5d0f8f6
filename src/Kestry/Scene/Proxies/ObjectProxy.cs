using Kestry.Serialization.MessagePack;
using Kestry.Tagging;

namespace Kestry.Proxies;

/// <summary>
/// A placeholder for a large asset. Stores a reference to the asset, its position, and the ID under which its state is
/// saved.
/// </summary>
/// <remarks>
/// The asset is loaded and shown when an <see cref="Probes.IProxyProbe"/> is near, and hidden and unloaded when it is
/// far away.
/// </remarks>
public abstract class ObjectProxy : Component
{
    [Authored] private SerializableGuid? _id = null;
    /// <summary>
    /// The ID that this object had in earlier versions of the app. If there is no saved data for the current ID, the
    /// data for the former ID is used.
    /// </summary>
    [Authored] private SerializableGuid? _formerID = null;
    [Authored] private int _priority = int.MinValue;
    private int _lastRequestFrame = -1;
    private bool _isActivationWanted;

    /// <summary>Reads and writes the saved data of all proxies, which represent the objects of a stage.</summary>
    public static MessagePackSerializer Serializer { get; } = new();

    public event Action<ObjectProxy>? Activated;
    public event Action<ObjectProxy>? Unloaded;

    /// <summary>
    /// The name of the file with the saved data. Proxies in content need an authored ID: otherwise, they get a new ID
    /// each time they are loaded, and don't find their data.
    /// </summary>
    public SerializableGuid ID { get => _id ??= SerializableGuid.NewGuid(); set => _id = value; }
    internal bool HasID => _id is not null;
    /// <summary>
    /// True if the proxy is not part of the content, but was created by a stage from data that was saved in an earlier
    /// session.
    /// </summary>
    internal bool IsMadeFromRecord { get; set; }
    /// <summary>Waiting scenes with a higher priority are loaded first. Has no effect on other assets.</summary>
    public int Priority { get => _priority; set => SetPriority(value); }
    /// <summary>If true, only explicit calls load this object.</summary>
    /// <remarks>An <see cref="Probes.IProxyProbe"/>, which loads the objects near itself, ignores it.</remarks>
    [Authored] public bool IsProbeExempt { get; set; }

    /// <summary>The loaded asset in the scene, for example the copy of a template.</summary>
    public object? AssetInstance { get; set; }
    /// <summary>True while the asset is shown.</summary>
    public bool IsActive { get; set; }

    public abstract AssetReference? AssetReference { get; set; }
    public abstract Box Bounds { get; }
    public abstract bool IsLoaded { get; }
    /// <summary>True if the asset could not be loaded, until a later attempt succeeds.</summary>
    /// <remarks>Nothing should wait for such an object.</remarks>
    public virtual bool HasFailed => false;
    /// <summary>True if changes by the player are saved in a file.</summary>
    public virtual bool IsStored => false;
    /// <summary>True until the saved data has been read. Before that, the position of the object is unknown.</summary>
    public virtual bool IsAwaitingData => false;
    public virtual bool IsLoading => false;
    /// <summary>True while the asset is being unloaded, or while a request to unload it is queued.</summary>
    public virtual bool IsUnloading => false;
    /// <summary>True while the data is being saved, or while a request to save it is queued.</summary>
    public virtual bool IsSaving => false;
    public virtual GameObjectTags? Tags { get => null; set { } }
    public virtual Type? DataType => null;

    // ---- Probes ----

    /// <summary>
    /// Called in each frame by each <see cref="Probes.IProxyProbe"/> that is near enough to need the asset.
    /// </summary>
    /// <param name="isActive">True if the asset also has to be shown.</param>
    internal void RequestLoad(bool isActive)
    {
        _isActivationWanted = isActive || _isActivationWanted && IsLoadRequested;
        _lastRequestFrame = FrameLoop.FrameCount;
    }

    internal bool IsLoadRequested => _lastRequestFrame == FrameLoop.FrameCount;
    internal bool IsActivationRequested => _isActivationWanted && IsLoadRequested;

    // ---- Requests ----

    /// <summary>Begins to read the saved data. Called before the first request; further calls do nothing.</summary>
    public virtual void Initialize() { }

    // LoadAssets loads the asset without showing it. Activate shows an asset that has been loaded.
    public virtual void LoadAssets() { }
    public virtual void Activate() { }
    public virtual void Deactivate() { }
    public virtual void UnloadAssets() { }

    /// <summary>
    /// Returns the given path, or that of the data for the former ID if nothing has been saved under the current one.
    /// </summary>
    internal string GetReadPath(string path) =>
        _formerID is { } former && !SafeFile.Exists(path) ? ObjectProxyData.GetFilePath(former) : path;

    public void LoadData() => LoadData(ObjectProxyData.GetFilePath(ID));
    public void SaveData() => SaveData(ObjectProxyData.GetFilePath(ID));

    public void DeleteData()
    {
        DeleteData(ObjectProxyData.GetFilePath(ID));
        if (_formerID is { } former) DeleteData(ObjectProxyData.GetFilePath(former));
    }

    public virtual void LoadData(string path) { }
    public virtual void SaveData(string path) { }
    public virtual void DeleteData(string path) { }

    /// <summary>Copies the current state of the object to the data that will be saved.</summary>
    public virtual void SetSaveData() { }
    public virtual void SetAssetReference(AssetReference reference) { }
    public virtual void SetPriority(int priority) => _priority = priority;

    /// <summary>Moves the proxy to the current position of its instance.</summary>
    public virtual void UpdateProxyPosition() { }

    public BoundingSphere CreateBoundingSphere() =>
        new(Transform.Position + Bounds.Center, GetMaxComponent(Bounds.Extents));

    public static float GetMaxComponent(Vector3 vector) => Math.Max(vector.X, Math.Max(vector.Y, vector.Z));

    // An exception in a handler must not stop the proxy in the middle of a request.
    protected void OnActivated() => Guard.Raise(Activated, this);
    protected void OnUnload() => Guard.Raise(Unloaded, this);
}
