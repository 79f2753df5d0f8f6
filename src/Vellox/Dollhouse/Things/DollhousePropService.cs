using System.Text;
using Kestry.Proxies;
using Kestry.Proxies.Probes;
using Kestry.Saving;
using Kestry.Serialization.Json;
using Kestry.Theatre;
using Kestry.Vellox.Dollhouse;
using Kestry.Vellox.Locations;
using Newtonsoft.Json.Linq;

namespace Kestry.Vellox.Props;

/// <summary>Manages all props in the room: its own props, and those that the player has added.</summary>
public interface IDollhousePropService
{
    /// <summary>If false, no changes are saved.</summary>
    bool CanSaveData { get; set; }
    /// <summary>True if a layout of the room was saved during an earlier visit.</summary>
    bool HasSaveData { get; }

    /// <summary>Restores the saved layout. Call it before the props begin to load.</summary>
    void Initialize(string stageID, Stage stage);
    /// <summary>Call after all props have loaded.</summary>
    /// <remarks>Restores the seats of the characters, and moves props that hang in the air to the floor.</remarks>
    void OnStageLoaded();

    /// <summary>
    /// Adds a prop from a tray to the room, with its default look. If <paramref name="isUnique"/> is true and the prop
    /// is already in the room, returns the existing prop unchanged.
    /// </summary>
    EditModePropProxy Bring(string id, AssetReference reference, bool isUnique);
    /// <summary>Adds a proxy to the room, unless the room already contains it.</summary>
    void AddProxy(EditModePropProxy proxy);
    /// <summary>Returns a hidden proxy that loads this asset and can be shown again.</summary>
    /// <remarks>Returns null if there is none.</remarks>
    /// <param name="bypassActive">True to also return a proxy that is visible.</param>
    EditModePropProxy? GetProxy(AssetReference reference, bool bypassActive);
    /// <summary>Call after a proxy has been shown or hidden.</summary>
    /// <remarks>Excludes hidden proxies from streaming, so that their props stay unloaded.</remarks>
    void UpdateInactiveStageProxies(EditModePropProxy? proxy);
    /// <summary>Removes a prop from the room after it has returned to its tray.</summary>
    void RemoveProxy(EditModePropProxy proxy);

    /// <summary>Saves the state of each prop, but not the list of props.</summary>
    void SaveProxies();
    /// <summary>Saves the state of each prop and the list of props, and writes them to disk.</summary>
    void SaveProxiesAndData();
    /// <summary>Saves the list of props to disk, but not the state of each prop.</summary>
    void SaveList();
}

/// <summary>Adds props to the room, removes them, and saves which props are in it.</summary>
/// <remarks>
/// Each prop has a proxy, which loads it. The stage counts as loaded when all props have loaded.
/// <para>
/// Proxies that belong to the room itself are never deleted. If the player returns such a prop to its tray, its proxy
/// is only hidden. It is shown again when the player takes out a prop of the same kind.
/// </para>
/// </remarks>
public sealed class DollhousePropService : IDollhousePropService
{
    /// <summary>The name of each proxy that the player has added begins with this word.</summary>
    /// <remarks>The name is also stored in the save file of the proxy.</remarks>
    private const string AddedProxyName = "Proxy";

    private static readonly JsonSerializer s_serializer = new();

    private readonly HashSet<EditModePropProxy> _stageProxies = [], _inactiveStageProxies = [];
    private ProxyCullingGroup _group = null!;
    private string _dollhousePropsSaveKey = "";

    public bool CanSaveData { get; set; }
    public bool HasSaveData { get; private set; }

    public void Initialize(string stageID, Stage stage)
    {
        _dollhousePropsSaveKey = KeyOf(stageID);
        _group = stage.GetCompositionsWithTag(TheatreTags.Prop)[0].ProxyGroup!;
        _stageProxies.UnionWith(Proxies);
        HasSaveData = SaveManager.Instance.ContainsKey(_dollhousePropsSaveKey);
        var placed = HasSaveData ? Read(_dollhousePropsSaveKey) : null;
        RestoreLayout(placed ?? [.. _stageProxies.Select(static proxy => ("", (Guid)proxy.ID)), .. FindAddedProps()]);
    }

    public void OnStageLoaded()
    {
        if (!CanSaveData) return;
        var furniture = new List<SceneObject>();
        DollhouseTags.FurnitureProp.GetElements(furniture);
        foreach (var piece in furniture) piece.Get<CharacterPropFurniture>()?.LoadSlotData();
        foreach (var proxy in Proxies)
        {
            if (proxy.Prop is not { } prop) continue;
            // The app was killed while the player was still carrying this prop out of its tray.
            bool wasNeverPutDown = !_stageProxies.Contains(proxy) && proxy.Transform.LocalPosition == Vector3.Zero;
            if (wasNeverPutDown) prop.PlaceInMiddle();
            else prop.DropToSupport();
        }
    }

    private static string KeyOf(string stageID) => $"DollhouseProps_{stageID}";
    private IEnumerable<EditModePropProxy> Proxies =>
        _group.Members.OfType<EditModePropProxy>().Where(static proxy => proxy != null);

    // ---- Loading ----

    private void RestoreLayout(List<(string Asset, Guid ID)> placed)
    {
        var unusedProxies = _stageProxies.ToDictionary(static proxy => (Guid)proxy.ID);
        foreach (var (asset, id) in placed)
        {
            if (unusedProxies.Remove(id) || Proxies.Any(proxy => proxy.ID == (SerializableGuid)id)) continue;
            var proxy = CreateProxy(AddedProxyName, new AssetReference(asset));
            proxy.ID = id;
            _group.Add(proxy);
        }
        foreach (var proxy in unusedProxies.Values) Hide(proxy);
    }

    /// <summary>Reads a saved layout.</summary>
    /// <remarks>If it is unreadable, returns null and keeps a copy of the text under another key.</remarks>
    private static List<(string Asset, Guid ID)>? Read(string key)
    {
        var text = SaveManager.Instance.Load(key, "")!;
        try
        {
            var placed = new List<(string, Guid)>();
            foreach (var (asset, ids) in JObject.Parse(Encoding.UTF8.GetString(Convert.FromBase64String(text))))
            {
                if (asset.StartsWith('$')) continue;
                foreach (var id in (ids as JObject)?["$values"] ?? ids ?? new JArray())
                    if (Guid.TryParse((string?)(id as JObject)?["Value"], out var guid)) placed.Add((asset, guid));
                    else Log.Warning($"Saved room layout: skipped \"{id}\", which is not a valid prop ID");
            }
            return placed;
        }
        catch (Exception e) when (e is FormatException or Newtonsoft.Json.JsonException or ArgumentException)
        {
            Log.Warning($"Saved room layout is unreadable: {e.Message}; the props are restored from their own save files");
            SaveManager.Instance.Save(key + "_Unreadable", text, allowICloud: false);
            return null;
        }
    }

    /// <summary>
    /// Searches all save files for props that the player has added to this room. Used if there is no readable list of
    /// these props.
    /// </summary>
    /// <remarks>
    /// A prop has a save file only while it is in a room, not while it is in a tray. Props that are listed in other
    /// rooms are excluded.
    /// </remarks>
    private IEnumerable<(string Asset, Guid ID)> FindAddedProps()
    {
        var others = LocationInfo.All
            .Select(static location => KeyOf(location.ID.Value))
            .Where(key => key != _dollhousePropsSaveKey && SaveManager.Instance.ContainsKey(key));
        var elsewhere = others.SelectMany(static key => Read(key) ?? []).Select(static placed => placed.ID).ToHashSet();
        foreach (var file in ObjectProxyData.GetFiles())
        {
            EditModePropData? record = null;
            try
            {
                record = ObjectProxy.Serializer.FromBytes<EditModePropData>(SafeFile.Read(file));
            }
            catch (Exception)
            {
                // Skip this prop. Its save file is unreadable, and only this file contains its room and its position.
            }
            if (record is not { Name: { } name, ID: { } id, AssetReference.AssetGUID: { Length: > 0 } asset }) continue;
            if (name.StartsWith(AddedProxyName, StringComparison.Ordinal) && !elsewhere.Contains(id))
                yield return (asset, id);
        }
    }

    private EditModePropProxy CreateProxy(string name, AssetReference reference)
    {
        var proxy = Objects.New(name, _group.Transform).Add<EditModePropProxy>();
        proxy.SetAssetReference(reference);
        return proxy;
    }

    // ---- Adding and removing props ----

    public EditModePropProxy Bring(string id, AssetReference reference, bool isUnique)
    {
        var proxy = GetProxy(reference, bypassActive: isUnique);
        if (proxy is null) AddProxy(proxy = CreateProxy($"{AddedProxyName}[{id}]", reference));
        else if (!proxy.Object.ActiveSelf)
        {
            proxy.SetupDefaultAssetInstance();
            proxy.Object.SetActive(true);
            UpdateInactiveStageProxies(proxy);
        }
        proxy.LoadAssets();
        proxy.Activate();
        return proxy;
    }

    public EditModePropProxy? GetProxy(AssetReference reference, bool bypassActive) =>
        Proxies.FirstOrDefault(proxy =>
            proxy.AssetReference?.AssetGUID == reference.AssetGUID
            && (bypassActive || !proxy.Object.ActiveSelf));

    /// <remarks>
    /// Excludes a hidden proxy from the search for nearby proxies, and includes it again when it is visible. Otherwise,
    /// the stage would also load the props of hidden proxies.
    /// </remarks>
    public void UpdateInactiveStageProxies(EditModePropProxy? proxy)
    {
        if (proxy == null || !_stageProxies.Contains(proxy)) return;
        proxy.IsProbeExempt = !proxy.Object.ActiveSelf;
        if (proxy.IsProbeExempt) _inactiveStageProxies.Add(proxy);
        else _inactiveStageProxies.Remove(proxy);
    }

    public void AddProxy(EditModePropProxy proxy)
    {
        ArgumentNullException.ThrowIfNull(proxy);
        if (!_group.Members.Contains(proxy)) _group.Add(proxy);
    }

    /// <remarks>
    /// Saves the list of props in the room first, and then deletes the prop's own data. If the app is killed in
    /// between, the prop is only in its tray. In the reverse order, it could be in its tray and in the room.
    /// </remarks>
    public void RemoveProxy(EditModePropProxy proxy)
    {
        ArgumentNullException.ThrowIfNull(proxy);
        if (!_group.Members.Contains(proxy)) return;
        if (_stageProxies.Contains(proxy))
        {
            Hide(proxy);
            SaveList();
            return;
        }
        _group.Remove(proxy);
        SaveList();
        if (CanSaveData) proxy.DeleteData();
        proxy.UnloadAssets();
        Objects.Destroy(proxy.Object);
    }

    private void Hide(EditModePropProxy proxy)
    {
        proxy.UnloadAssets();
        proxy.Object.SetActive(false);
        UpdateInactiveStageProxies(proxy);
    }

    // ---- Saving ----

    public void SaveProxies()
    {
        if (!CanSaveData) return;
        foreach (var proxy in Proxies) proxy.SaveData();
    }

    public void SaveProxiesAndData()
    {
        SaveProxies();
        SaveList();
    }

    /// <remarks>The list includes props that are still loading, and props that could not be loaded this time.</remarks>
    public void SaveList()
    {
        if (!CanSaveData) return;
        var placed = new Dictionary<string, List<SerializableGuid>>();
        foreach (var proxy in Proxies)
        {
            if (_inactiveStageProxies.Contains(proxy) || proxy.AssetReference?.AssetGUID is not { } asset) continue;
            if (!placed.TryGetValue(asset, out var ids)) placed[asset] = ids = [];
            ids.Add(proxy.ID);
        }
        var bytes = s_serializer.ToBytes(placed.GetType(), placed);
        SaveManager.Instance.Save(_dollhousePropsSaveKey, Convert.ToBase64String(bytes), allowICloud: true);
        Preferences.Save();
    }
}
