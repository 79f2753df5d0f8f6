using Kestry.Assets;

namespace Kestry.Sprites;

/// <summary>
/// Shows a sprite of an atlas in the scene. The sprite is selected by its name, in the resolution that fits the
/// display.
/// </summary>
/// <remarks>
/// If the object's renderer has a custom material, the sprite keeps this material and only replaces its texture.
/// </remarks>
public class KestrySprite : Component
{
    public const float DefaultDpi = 132, DefaultScreenScale = 1;

    private static readonly Dictionary<string, Shader> s_shaderMap = [];
    private static float s_customScreenScale = -1;

    [Authored] private KestrySpriteAtlasData? _atlasData;
    [Authored] private Color _color = Color.White;
    [Authored] protected float _alpha = 1;
    [Authored] private string _currentSprite = "";
    /// <summary>False if other code has given the renderer a custom material.</summary>
    [Authored] public bool UsingOriginalMaterial = true;
    [Authored] private bool _useVertexColor = true;
    /// <summary>The index of the sprite in old content, where sprites had no names. -1 if there is none.</summary>
    [Authored] private int _spriteId = -1;

    private Mesh? _mesh;
    private Color32[]? _meshColors;
    private AtlasDataResolution? _resolution;
    private MeshRenderer? _meshRenderer;
    private Bundle? _materialBundle;
    // True if the material was loaded from the content system by its key.
    private bool _mustReleaseMaterial;

    static KestrySprite() => Statics.Resetting += static () =>
    {
        s_customScreenScale = -1;
        s_shaderMap.Clear();
    };

    public SpriteData? CurrentSpriteData { get; private set; }
    public string? CurrentMaterialPath { get; private set; }
    public Material? CurrentMaterial { get; private set; }
    /// <summary>The asset bundle with the materials. Defaults to the bundle of the atlas.</summary>
    public Bundle? SourceBundle { get => field ?? _atlasData?.SourceBundle; set; }

    // ---- Atlas, sprite and color ----

    public KestrySpriteAtlasData? AtlasData
    {
        get => _atlasData;
        set
        {
            if (_atlasData == value) return;
            _atlasData = value;
            _resolution = null;
            Build(true);
        }
    }

    public string CurrentSprite
    {
        get => _currentSprite;
        set
        {
            if (_currentSprite == value) return;
            _currentSprite = value;
            Refresh(false);
        }
    }

    public int SpriteId
    {
        get
        {
            if (_atlasData == null) return -1;
            int id = Math.Max(0, _atlasData.Sprites.IndexOf(_currentSprite));
            return Math.Min(id, _atlasData.SpriteCount - 1);
        }
        set
        {
            if (_atlasData != null && value >= 0 && value < _atlasData.SpriteCount)
                CurrentSprite = _atlasData.Sprites[value];
        }
    }

    /// <summary>If the atlas has no sprite with this name, its first one is shown.</summary>
    public virtual void SwitchSprite(string name) => SpriteId = GetSpriteIdFromName(name);

    public int GetSpriteIdFromName(string name)
    {
        if (_atlasData == null) return 0;
        int id = _atlasData.Sprites.IndexOf(name);
        if (id < 0 && name.Length > 0)
            Log.WarnOnce($"{Name}: the atlas has no sprite \"{name}\"{Spelling.Hint(name, _atlasData.Sprites)}; the first one is shown");
        return Math.Max(0, id);
    }

    /// <summary>Changes the atlas. The old sprite stays visible until the next one is set.</summary>
    public virtual void SwitchCollection(KestrySpriteAtlasData? newAtlas)
    {
        if (_atlasData != newAtlas)
        {
            _atlasData = newAtlas;
            _currentSprite = "";
            _resolution = null;
            _spriteId = -1;
        }
        SourceBundle = null;
    }

    public void SwitchCollectionAndSprite(KestrySpriteAtlasData atlas, int id)
    {
        SwitchCollection(atlas);
        SpriteId = id;
    }

    public void SwitchCollectionAndSprite(KestrySpriteAtlasData atlas, string name)
    {
        SwitchCollection(atlas);
        SpriteId = GetSpriteIdFromName(name);
    }

    public Color Color
    {
        get => _color;
        set
        {
            if (_color == value) return;
            _color = value;
            _alpha = value.A;
            SetAlpha(_alpha);
            UpdateColors();
        }
    }

    public float Alpha
    {
        get => _alpha;
        set
        {
            _alpha = value;
            SetAlpha(value);
        }
    }

    public virtual void SetAlpha(float alpha)
    {
        _color = _color.WithAlpha(alpha);
        UpdateColors();
    }

    /// <summary>If false, <see cref="Color"/> and <see cref="Alpha"/> have no effect.</summary>
    public bool UseVertexColor
    {
        get => _useVertexColor;
        set
        {
            if (_useVertexColor == value) return;
            _useVertexColor = value;
            Clean();
            Build(true);
        }
    }

    public MeshRenderer MeshRenderer => _meshRenderer ??= Get<MeshRenderer>() ?? Object.Add<MeshRenderer>();
    public List<SpriteData> SpriteDataList => _atlasData?.SpriteDataList ?? [];

    public Mesh? SpriteMesh
    {
        get
        {
            if (_mesh is null || _mesh.Uv.Length == 0) Build(true);
            return _mesh;
        }
    }

    public bool IsUsingOriginalMaterial => UsingOriginalMaterial = IsCurrentMaterialOriginal();
    public void CheckForOriginalMaterial() => _ = IsUsingOriginalMaterial;

    // ---- Lifecycle ----

    protected override void OnFieldsRestored() => OnBeforeSerialize();

    protected override void OnWake()
    {
        if (_mesh is null || _mesh.Uv.Length == 0) Build(true);
    }

    protected override void OnDestroyed()
    {
        if (_mesh is not null) Objects.DestroyNow(_mesh);
        _mesh = null;
        _atlasData = null;
        _meshColors = null;
        CurrentMaterialPath = null;
        _resolution = null;
    }

    /// <summary>Old content refers to a sprite by its index in the atlas.</summary>
    /// <remarks>Replaces this index with the name of the sprite.</remarks>
    public virtual void OnBeforeSerialize()
    {
        if (_atlasData == null || _atlasData.CreatedVersion.Length == 0) return;
        if (_spriteId < 0 || _spriteId >= _atlasData.SpriteCount) return;
        _currentSprite = _atlasData.GetSpriteDataByIndex(_spriteId).Name;
        _spriteId = -1;
    }

    public virtual void Refresh(bool checkForOriginalMaterial)
    {
        _resolution = null;
        Build(checkForOriginalMaterial);
    }

    public void Rebuild()
    {
        Clean();
        Build(true);
        UsingOriginalMaterial = true;
    }

    public virtual void Unload(bool resourceUnload)
    {
        AtlasData = null;
        if (resourceUnload && _mustReleaseMaterial) SyncAddressables.Release(CurrentMaterialPath!);
        _mustReleaseMaterial = false;
        CurrentMaterial = null;
        CurrentMaterialPath = null;
        CurrentSpriteData = null;
        _resolution = null;
    }

    public virtual void Clean()
    {
        if (_mesh is not null) Objects.DestroyNow(_mesh);
        if (Get<MeshFilter>() is { } filter) filter.Mesh = null;
        _mesh = null;
        _meshColors = null;
        MeshRenderer.SharedMaterials = [];
        _resolution = null;
    }

    // ---- Resolutions ----

    /// <summary>Pixel density of the display as a factor, where 1 stands for 132 dpi.</summary>
    /// <remarks>Determines which resolution of an atlas is used.</remarks>
    public static float ScreenScale
    {
        get
        {
            if (s_customScreenScale > 0) return s_customScreenScale;
            if (Device.Model.Contains("iPhone4", StringComparison.OrdinalIgnoreCase)) return DefaultScreenScale;
            return Display.Main.Dpi / DefaultDpi;
        }
        set
        {
            if (value <= 0 || value == s_customScreenScale) return;
            s_customScreenScale = value;
            foreach (var sprite in Objects.FindActive<KestrySprite>()) sprite.Refresh(true);
        }
    }

    public AtlasDataResolution? Resolution => _resolution ??= GetResolution(false);

    /// <summary>The largest resolution that does not exceed that of the display.</summary>
    /// <remarks>Resolutions without a material are skipped.</remarks>
    public AtlasDataResolution? GetResolution(bool getDefaultResolution)
    {
        if (_atlasData == null || _atlasData.Resolutions is not { Count: > 0 } all) return null;
        if (getDefaultResolution) return all[^1];
        AtlasDataResolution? candidate = null;
        for (int i = all.Count - 1; i >= 0; i--)
        {
            if (!AtlasDataExists(all[i])) continue;
            if (ScreenScale < all[i].Scale) break;
            candidate = all[i];
        }
        return candidate ?? all[^1];
    }

    /// <summary>Whether the current sprite exists in this resolution, including its material.</summary>
    public bool AtlasDataExists(AtlasDataResolution? resolution)
    {
        if (resolution is null) return false;
        var sprites = resolution.SpriteDataList.KestrySpriteDictionaryData;
        if (!sprites.TryGetValue(_currentSprite, out var data)) return false;
        return data.Material.Length > 0 && DoesMaterialExsitForResolution(data.Material);
    }

    public bool DoesMaterialExsitForResolution(string path) =>
        SourceBundle is { } bundle ? bundle.Contains(path) : Resources.Exists(path);

    // ---- The mesh ----

    protected virtual void Build(bool checkForOriginalMaterial)
    {
        if (_spriteId != -1) return;
        PreBuild();
        if (_atlasData == null || CurrentSpriteData is not { Vertices.Length: > 0 } data) return;
        if (_mesh is null)
        {
            _mesh = new Mesh { Name = Name };
            (Get<MeshFilter>() ?? Object.Add<MeshFilter>()).Mesh = _mesh;
        }
        if (_mesh.VertexCount != data.Vertices.Length) _mesh.Clear();
        _mesh.Vertices = data.Vertices;
        _mesh.Uv = data.Uvs;
        _mesh.Triangles = data.Indices;
        if (_useVertexColor && _meshColors?.Length != data.Vertices.Length)
            _meshColors = new Color32[data.Vertices.Length];
        UpdateColors();
        if (checkForOriginalMaterial) UsingOriginalMaterial = IsCurrentMaterialOriginal();
        UpdateMaterial();
    }

    protected virtual void PreBuild()
    {
        if (_atlasData == null) return;
        if (_atlasData.SpriteCount > 0 && !_atlasData.Sprites.Contains(_currentSprite))
            _currentSprite = _atlasData.Sprites[GetSpriteIdFromName(_currentSprite)];
        CurrentSpriteData = Resolution?.SpriteDataList.KestrySpriteDictionaryData.GetValueOrDefault(_currentSprite);
    }

    protected virtual void UpdateColors()
    {
        if (_mesh is null || _meshColors is null) return;
        Array.Fill(_meshColors, _color);
        _mesh.Colors = _meshColors;
    }

    // ---- The material ----

    protected virtual void UpdateMaterial()
    {
        if (GetMaterial(CurrentSpriteData!.Material) is not { } atlasMaterial) return;
        if (ReferenceEquals(MeshRenderer.SharedMaterial, atlasMaterial)) return;
        if (UsingOriginalMaterial || MeshRenderer.SharedMaterial is not { } custom)
            MeshRenderer.SharedMaterial = atlasMaterial;
        // Material, unlike SharedMaterial, is this renderer's own copy, so other renderers keep their texture.
        else if (custom.MainTexture != atlasMaterial.MainTexture)
            MeshRenderer.Material!.MainTexture = atlasMaterial.MainTexture;
    }

    /// <summary>Returns false if other code has set a custom material.</summary>
    protected virtual bool IsCurrentMaterialOriginal()
    {
        if (_atlasData == null || MeshRenderer.SharedMaterial is not { } currentMaterial) return true;
        if (ReferenceEquals(currentMaterial, CurrentMaterial) || IsMaterialOf(CurrentSpriteData)) return true;
        // A content file may have set the renderer's material to that of the default resolution. This is not a custom
        // material, either.
        var defaultSprites = GetResolution(true)?.SpriteDataList.KestrySpriteDictionaryData;
        return IsMaterialOf(defaultSprites?.GetValueOrDefault(_currentSprite));

        bool IsMaterialOf(SpriteData? data) =>
            data is not null && ReferenceEquals(currentMaterial, GetMaterial(data.Material));
    }

    public Material? GetMaterial(string path)
    {
        if (path == CurrentMaterialPath && SourceBundle == _materialBundle && CurrentMaterial is not null)
            return CurrentMaterial;
        (CurrentMaterialPath, _materialBundle, _mustReleaseMaterial) = (path, SourceBundle, false);
        if (SourceBundle is { } bundle)
        {
            CurrentMaterial = bundle.Load<Material>(path);
            if (CurrentMaterial is { } packed && FindShader(packed.Shader.Name) is { } shader) packed.Shader = shader;
        }
        else CurrentMaterial = Resources.Load<Material>(path);
        if (CurrentMaterial is not null) return CurrentMaterial;
        try
        {
            CurrentMaterial = SyncAddressables.LoadAsset<Material>(path);
            _mustReleaseMaterial = true;
        }
        catch (Exception e)
        {
            Log.WarnOnce($"Could not load material at path {path} error is {e.Message}");
        }
        return CurrentMaterial;
    }

    public static Shader? FindShader(string name)
    {
        if (s_shaderMap.TryGetValue(name, out var cached)) return cached;
        if (Shader.Find(name) is not { } shader) return null;
        return s_shaderMap[name] = shader;
    }
}
