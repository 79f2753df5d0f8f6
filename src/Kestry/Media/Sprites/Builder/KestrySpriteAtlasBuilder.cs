using System.Globalization;

namespace Kestry.Sprites.Builder;

/// <summary>Size of an atlas page that was built, and the unused part of it in percent.</summary>
public sealed class AtlasBuilderResolutionAtlas(float wastage, int width, int height)
{
    public AtlasBuilderResolutionAtlas() : this(0, 0, 0) { }

    public float Wastage { get; } = wastage;
    public int Width { get; } = width;
    public int Height { get; } = height;

    public override string ToString() =>
        string.Create(CultureInfo.InvariantCulture, $"{Width} x {Height}, {Wastage:F2}% of wastage");
}

/// <summary>A resolution in which the atlas is built, with the pages of the last build.</summary>
/// <remarks>The members below <see cref="Atlases"/> have no effect.</remarks>
public sealed class AtlasBuilderResolution : AssetResolution
{
    [Authored] private float _reuse;
    public bool IsFoldout;

    public List<AtlasBuilderResolutionAtlas> Atlases { get; } = [];
    public List<string> Textures { get; } = [];
    public List<List<string>> TextureGroups { get; } = [];
    public float Reuse { get => float.IsNaN(_reuse) ? 0 : _reuse; set => _reuse = value; }
}

/// <summary>
/// The images and settings from which an atlas is built. It is stored in the same file as the atlas. The packing itself
/// is done by the tool <c>art/atlas</c>.
/// </summary>
public sealed class KestrySpriteAtlasBuilder : Component
{
    public const int DefaultPvrtcExtraPadding = KestrySpriteAtlasBuildSettings.DefaultPvrtcExtraPadding;
    public const int DefaultMaxVerticesCount = KestrySpriteAtlasBuildSettings.DefaultMaxVerticesCount;
    public const int DefaultTextureMaximumSize = KestrySpriteAtlasBuildSettings.DefaultTextureMaximumSize;
    public const float DefaultColorTolerance = KestrySpriteAtlasBuildSettings.DefaultColorTolerance;
    public const float DefaultAlphaTolerance = KestrySpriteAtlasBuildSettings.DefaultAlphaTolerance;

    [Authored] private KestrySpriteAtlasBuilderTextureListContainer _textureInfoContainer = new();
    [Authored] private List<KestrySpriteAtlasBuilderTextureListContainer> _textureGroupInfoContainers = [new()];
    [Authored] private List<AtlasBuilderResolution> _resolutions = [];
    [Authored] private KestrySpriteAtlasBuildSettings _settings = new();
    [Authored] private KestrySpriteAtlasData? _atlasData;

    // Settings in the format of old content. CheckSettingsFormat copies them to _settings.
    [Authored] public KestrySpriteShaderType ShaderType = KestrySpriteShaderType.BlendAlpha;
    [Authored] public Shader? CustomShader;
    [Authored] public bool FixBilinearFiltering = true;
    [Authored] public int BilinearFilteringPassCount = 1;
    [Authored] public float ScaleFactor = 1;
    [Authored] public KestrySpritePackingAlgorithm PackAlgorithms = KestrySpritePackingAlgorithm.BottomLeftRule;
    [Authored] public bool UsePvrtcExtraPadding;
    [Authored] public int PvrtcExtraPadding = DefaultPvrtcExtraPadding;
    [Authored] public bool UseDicing;
    [Authored] public bool NormalizeVertices;
    [Authored] public int MaxVerticesCount = DefaultMaxVerticesCount;
    [Authored] public bool DetectIdentical;
    [Authored] public float ColorTolerance = DefaultColorTolerance;
    [Authored] public float AlphaTolerance = DefaultAlphaTolerance;
    [Authored] public bool CanCreateMultipleAtlases = true;
    [Authored] public KestrySpriteTextureCompression AtlasCompression;
    [Authored] public bool AutoSyncFiles = true;
    [Authored] public bool UseResolutionInName = true;

    public KestrySpriteAtlasBuilderTextureListContainer TextureInfoContainer
    {
        get => _textureInfoContainer;
        set => _textureInfoContainer = value;
    }

    public List<KestrySpriteAtlasBuilderTextureListContainer> TextureGroupInfoContainers
    {
        get => _textureGroupInfoContainers;
        set => _textureGroupInfoContainers = value;
    }

    public List<AtlasBuilderResolution> Resolutions { get => _resolutions; set => _resolutions = value; }
    public KestrySpriteAtlasBuildSettings Settings { get => _settings; set => _settings = value; }
    public KestrySpriteAtlasData? AtlasData { get => _atlasData; set => _atlasData = value; }
    /// <summary>
    /// Width of the first atlas page in the largest resolution. The next two properties describe the same page. Each
    /// build updates all three.
    /// </summary>
    [Authored] public int FinalAtlasWidth { get; set; }
    [Authored] public int FinalAtlasHeight { get; set; }
    [Authored] public float FinalAtlasWastage { get; set; }
    // The tool does not set these, so NumberOfAtlases is always 0.
    public Material[]? AtlasMaterials { get; set; }
    public Texture[]? AtlasTextures { get; set; }
    public int NumberOfAtlases => AtlasTextures?.Length ?? 0;

    public void Initialize()
    {
        if (_resolutions.Count == 0) _resolutions.Add(new());
        _settings.IsInitialized = true;
    }

    /// <summary>Copies the settings from the old fields, unless this was done before.</summary>
    public void CheckSettingsFormat()
    {
        if (_settings.IsInitialized) return;
        _settings.ShaderType = ShaderType;
        _settings.CustomShader = CustomShader;
        _settings.FixBilinearFiltering = FixBilinearFiltering;
        _settings.BilinearFilteringPassCount = BilinearFilteringPassCount;
        _settings.ScaleFactor = ScaleFactor;
        _settings.PackAlgorithms = PackAlgorithms;
        _settings.UsePvrtcExtraPadding = UsePvrtcExtraPadding;
        _settings.PvrtcExtraPadding = PvrtcExtraPadding;
        _settings.UseDicing = UseDicing;
        _settings.NormalizeVertices = NormalizeVertices;
        _settings.MaxVerticesCount = MaxVerticesCount;
        _settings.DetectIdentical = DetectIdentical;
        _settings.ColorTolerance = ColorTolerance;
        _settings.AlphaTolerance = AlphaTolerance;
        _settings.CanCreateMultipleAtlases = CanCreateMultipleAtlases;
        _settings.AtlasCompression = AtlasCompression;
        _settings.AutoSyncFiles = AutoSyncFiles;
        _settings.UseResolutionInName = UseResolutionInName;
        _settings.IsInitialized = true;
    }
}
