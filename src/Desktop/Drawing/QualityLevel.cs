namespace Desktop.Drawing;

/// <summary>Light by the corners and one look at shadows and grain; two looks at shadows; or all there is.</summary>
internal enum ShadingQuality { Low, Medium, High }

/// <summary>What a quality level means.</summary>
/// <param name="Shading">How much is worked out for each.</param>
/// <param name="WoolShells">Layers of loose wool around creatures.</param>
/// <param name="ShadowInterval">Shadows of what moves are drawn in each frame, or in every so many.</param>
/// <param name="HasPostProcessing">Edges are smoothed, front and back are a little soft.</param>
/// <param name="Resolution">Of places, as a part of the screen's.</param>
/// <param name="MinSize">What seems smaller than this, as size by distance, is left out.</param>
internal readonly record struct QualityLevel(ShadingQuality Shading, int WoolShells, int ShadowSize, int ShadowInterval, bool HasPostProcessing, float Resolution, float MinSize)
{
    private static readonly QualityLevel[] levels =
    [
        new(ShadingQuality.Low, WoolShells: 0, ShadowSize: 1024, ShadowInterval: 2, HasPostProcessing: false, Resolution: 1, MinSize: 0.01f),
        new(ShadingQuality.Medium, WoolShells: 0, ShadowSize: 1024, ShadowInterval: 1, HasPostProcessing: false, Resolution: 1, MinSize: 0.004f),
        new(ShadingQuality.High, WoolShells: 2, ShadowSize: 1536, ShadowInterval: 1, HasPostProcessing: true, Resolution: 1, MinSize: 0.002f)
    ];

    public static QualityLevel Of(int level) => levels[level];
}
