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

/// <summary>All things that stand in the room, those that belong there and those that the child has brought.</summary>
public interface IDollhousePropService
{
    /// <summary>Off, nothing that happens is stored.</summary>
    bool CanSaveData { get; set; }
    /// <summary>The child has been here before.</summary>
    bool HasSaveData { get; }

    /// <summary>Furnishes the room as the child has left it, before anything has begun to load.</summary>
    void Initialize(string stageID, Stage stage);
    /// <summary>All that stands there has come: friends sit where they sat.</summary>
    void OnStageLoaded();

    /// <summary>A thing comes out of its tray, as it was made. One that is unique comes from where it stands.</summary>
    EditModePropProxy Bring(string id, AssetReference reference, bool isUnique);
    /// <summary>Makes known a thing that somebody else has made.</summary>
    void AddProxy(EditModePropProxy proxy);
    /// <summary>One that can be shown again for a thing that is wanted.</summary>
    /// <param name="bypassActive">Also one that stands in the room.</param>
    EditModePropProxy? GetProxy(AssetReference reference, bool bypassActive);
    /// <summary>Somebody has shown or hidden one.</summary>
    void UpdateInactiveStageProxies(EditModePropProxy? proxy);
    /// <summary>It is in its tray again.</summary>
    void RemoveProxy(EditModePropProxy proxy);

    /// <summary>Writes down how each thing stands.</summary>
    void SaveProxies();
    /// <summary>And which there are, onto the disk.</summary>
    void SaveProxiesAndData();
    /// <summary>Only which there are.</summary>
    void SaveList();
}

/// <summary>
/// They belong to the place's props: those load them, and the place is complete when all are there. What the child has sent back of the room's own is
/// only hidden, and comes out first when it is wanted again.
/// </summary>
public sealed class DollhousePropService : IDollhousePropService
{
    /// <summary>What the child has brought is called so, in its record, too.</summary>
    private const string Brought = "Proxy";

    private static readonly JsonSerializer _serializer = new();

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
        Furnish(HasSaveData && Read(_dollhousePropsSaveKey) is { } placed ? placed : [.. _stageProxies.Select(static own => ("", (Guid)own.ID)), .. FindBrought()]);
    }

    public void OnStageLoaded()
    {
        if (!CanSaveData) return;
        var furniture = new List<SceneObject>();
        DollhouseTags.FurnitureProp.GetElements(furniture);
        foreach (var piece in furniture) piece.Get<CharacterPropFurniture>()?.LoadSlotData();
        foreach (var proxy in Proxies) proxy.Prop?.DropToSupport();
    }

    private static string KeyOf(string stageID) => $"DollhouseProps_{stageID}";
    private IEnumerable<EditModePropProxy> Proxies => _group.Members.OfType<EditModePropProxy>().Where(static proxy => proxy != null);

    // ---- As the child has left it ----

    private void Furnish(List<(string Asset, Guid ID)> placed)
    {
        var own = _stageProxies.ToDictionary(static proxy => (Guid)proxy.ID);
        foreach (var (asset, id) in placed)
        {
            if (own.Remove(id) || Proxies.Any(proxy => proxy.ID == (SerializableGuid)id)) continue;
            var proxy = New(Brought, new AssetReference(asset));
            proxy.ID = id;
            _group.Add(proxy);
        }
        foreach (var proxy in own.Values) Hide(proxy);
    }

    /// <summary>Null when the text makes no sense; it is kept beside the new one then.</summary>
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
                    else Log.Warning($"the room knows no thing \"{id}\"; it is left out");
            }
            return placed;
        }
        catch (Exception e) when (e is FormatException or Newtonsoft.Json.JsonException or ArgumentException)
        {
            Log.Warning($"nobody can read what stands in the room: {e.Message}; whatever has a record of its own does");
            SaveManager.Instance.Save(key + "_Unreadable", text, allowICloud: false);
            return null;
        }
    }

    /// <summary>Without a list: whatever the child has brought has a record as long as it stands here, and is in no tray. Other rooms know what stands there.</summary>
    private IEnumerable<(string Asset, Guid ID)> FindBrought()
    {
        var others = LocationInfo.All.Select(static place => KeyOf(place.ID.Value)).Where(key => key != _dollhousePropsSaveKey && SaveManager.Instance.ContainsKey(key));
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
                // Whatever it was, nobody would know where it stood.
            }
            if (record is { Name: { } name, ID: { } id, AssetReference.AssetGUID: { Length: > 0 } asset } && name.StartsWith(Brought, StringComparison.Ordinal) && !elsewhere.Contains(id)) yield return (asset, id);
        }
    }

    private EditModePropProxy New(string name, AssetReference reference)
    {
        var made = Objects.New(name, _group.Transform).Add<EditModePropProxy>();
        made.SetAssetReference(reference);
        return made;
    }

    // ---- Things come and go ----

    public EditModePropProxy Bring(string id, AssetReference reference, bool isUnique)
    {
        var proxy = GetProxy(reference, bypassActive: isUnique);
        if (proxy is null) AddProxy(proxy = New($"{Brought}[{id}]", reference));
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
        Proxies.FirstOrDefault(proxy => proxy.AssetReference?.AssetGUID == reference.AssetGUID && (bypassActive || !proxy.Object.ActiveSelf));

    /// <remarks>The probe that looks after all things would bring a hidden one back.</remarks>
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

    /// <summary>First the list, then what it tells of: whoever ends the program in between finds the thing in its tray alone.</summary>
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

    // ---- It is stored ----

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

    /// <summary>Also what has not come yet, or cannot be had today.</summary>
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
        SaveManager.Instance.Save(_dollhousePropsSaveKey, Convert.ToBase64String(_serializer.ToBytes(placed.GetType(), placed)), allowICloud: true);
        Preferences.Save();
    }
}
