using Kestry.Debugging;
using Newtonsoft.Json;

namespace Kestry.Sprites.Builder;

[Flags]
public enum KestrySpritePackingAlgorithm { BestAreaFit = 1, BestLongSideFit = 2, BestShortSideFit = 4, BottomLeftRule = 8 }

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
    [Authored] public bool FixBilinearFiltering = true;
    [Authored] public int BilinearFilteringPassCount = 1;
    [Authored] public float ScaleFactor = 1;
    [Authored] public KestrySpritePackingAlgorithm PackAlgorithms = KestrySpritePackingAlgorithm.BottomLeftRule;
    [Authored] public bool DiscardPaddedTransparency = true;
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
    [Authored] public bool UseDithering;
    [Authored] public Color32 DiscardColor = new(255, 0, 255, 255);
    [Authored] public Color32 DiscardColorTolerance;
    [Authored] public bool AutoSyncFiles = true;
    [Authored] public bool UseDiscardColor;
    [Authored] public bool UseResolutionInName = true;
    [Authored] public bool OverlapVertices = true;
    [Authored] public bool DeleteSourceTextures;
    [Authored] public bool UseSpriteGroups;
    [Authored] public bool IsInitialized;

    public static string SerializeToJson(KestrySpriteAtlasBuildSettings settings) => JsonConvert.SerializeObject(settings);
    /// <summary>Overwrites only the settings that are in the JSON text.</summary>
    public static void DeserializeJson(string json, KestrySpriteAtlasBuildSettings settingsToOverwrite) => JsonConvert.PopulateObject(json, settingsToOverwrite);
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
