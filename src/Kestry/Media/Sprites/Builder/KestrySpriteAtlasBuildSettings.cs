using Kestry.Debugging;
using Newtonsoft.Json;

namespace Kestry.Sprites.Builder;

[Flags]
public enum KestrySpritePackingAlgorithm
{
    BestAreaFit = 1,
    BestLongSideFit = 2,
    BestShortSideFit = 4,
    BottomLeftRule = 8
}

public enum KestrySpriteShaderType { PreMultipliedAlpha, BlendAlpha, Custom }

public enum KestrySpriteTextureCompression { Uncompressed, Reduced16Bit, Compressed }

/// <summary>Settings for packing single images into an atlas.</summary>
public sealed class KestrySpriteAtlasBuildSettings
{
    public const string DebugTag = "KestrySpriteAtlasBuildSettings";
    public const int DefaultPvrtcExtraPadding = 9, DefaultMaxVerticesCount = 2, DefaultTextureMaximumSize = 1024;
    public const float DefaultColorTolerance = 0.02f, DefaultAlphaTolerance = 0.05f;

    [Authored] public KestrySpriteShaderType ShaderType = KestrySpriteShaderType.BlendAlpha;
    [Authored, JsonIgnore] public Shader? CustomShader;
    /// <summary>Spreads colours into the transparent pixels around them.</summary>
    /// <remarks>Otherwise, texture filtering would darken the edges of images.</remarks>
    [Authored] public bool FixBilinearFiltering = true;
    /// <summary>By how many pixels <see cref="FixBilinearFiltering"/> spreads the colours.</summary>
    [Authored] public int BilinearFilteringPassCount = 1;
    /// <summary>Changes the size of the sprites in the scene, but not the images in the atlas.</summary>
    [Authored] public float ScaleFactor = 1;
    /// <summary>If several algorithms are selected, the smallest result is used.</summary>
    [Authored] public KestrySpritePackingAlgorithm PackAlgorithms = KestrySpritePackingAlgorithm.BottomLeftRule;
    /// <summary>Leaves out the transparent borders of images.</summary>
    [Authored] public bool DiscardPaddedTransparency = true;
    [Authored] public bool UsePvrtcExtraPadding;
    /// <summary>Minimum gap between the images on a page, in pixels.</summary>
    /// <remarks>Only used if <see cref="UsePvrtcExtraPadding"/> is set.</remarks>
    [Authored] public int PvrtcExtraPadding = DefaultPvrtcExtraPadding;
    /// <summary>
    /// Cuts images into squares of <see cref="AssetResolution.DicingSize"/>, and leaves out those that are transparent.
    /// </summary>
    [Authored] public bool UseDicing;
    /// <summary>
    /// Ignores the size of the images in pixels: the longer side of each becomes <see cref="ScaleFactor"/> units long.
    /// </summary>
    [Authored] public bool NormalizeVertices;
    /// <summary>Has no effect.</summary>
    [Authored] public int MaxVerticesCount = DefaultMaxVerticesCount;
    /// <summary>Packs images, or parts of them, only once if they look the same.</summary>
    [Authored] public bool DetectIdentical;
    /// <summary>
    /// The largest difference of a colour channel, from 0 to 1, that <see cref="DetectIdentical"/> ignores.
    /// </summary>
    [Authored] public float ColorTolerance = DefaultColorTolerance;
    [Authored] public float AlphaTolerance = DefaultAlphaTolerance;
    [Authored] public bool CanCreateMultipleAtlases = true;
    [Authored] public KestrySpriteTextureCompression AtlasCompression;
    /// <summary>Only used with <see cref="KestrySpriteTextureCompression.Reduced16Bit"/>.</summary>
    [Authored] public bool UseDithering;
    /// <summary>Becomes transparent if <see cref="UseDiscardColor"/> is set.</summary>
    [Authored] public Color32 DiscardColor = new(255, 0, 255, 255);
    [Authored] public Color32 DiscardColorTolerance;
    /// <summary>
    /// Each build also packs new images from the folders of the atlas, and leaves out images that were deleted.
    /// </summary>
    [Authored] public bool AutoSyncFiles = true;
    [Authored] public bool UseDiscardColor;
    /// <summary>Puts the resolution into the file names of the atlas pages.</summary>
    /// <remarks>Otherwise, the pages are numbered.</remarks>
    [Authored] public bool UseResolutionInName = true;
    /// <summary>
    /// Slightly enlarges the parts of images that were cut into squares, to close the gaps between them. Each image
    /// must also allow this.
    /// </summary>
    [Authored] public bool OverlapVertices = true;
    /// <summary>Has no effect.</summary>
    [Authored] public bool DeleteSourceTextures;
    /// <summary>
    /// Packs each list of <see cref="KestrySpriteAtlasBuilder.TextureGroupInfoContainers"/> on pages of its own.
    /// </summary>
    [Authored] public bool UseSpriteGroups;
    /// <summary>
    /// Prevents <see cref="KestrySpriteAtlasBuilder.CheckSettingsFormat"/> from overwriting the settings.
    /// </summary>
    [Authored] public bool IsInitialized;

    public static string SerializeToJson(KestrySpriteAtlasBuildSettings settings) =>
        JsonConvert.SerializeObject(settings);
    /// <summary>Overwrites only the settings that are in the JSON text.</summary>
    public static void DeserializeJson(string json, KestrySpriteAtlasBuildSettings settingsToOverwrite) =>
        JsonConvert.PopulateObject(json, settingsToOverwrite);
    public static void LogError(string message) => Tracewell.LogError(DebugTag, message);

    public void CopyFrom(KestrySpriteAtlasBuildSettings other)
    {
        DeserializeJson(SerializeToJson(other), this);
        CustomShader = other.CustomShader;
    }

    public KestrySpriteAtlasBuildSettings Copy()
    {
        var copy = new KestrySpriteAtlasBuildSettings();
        copy.CopyFrom(this);
        return copy;
    }
}
