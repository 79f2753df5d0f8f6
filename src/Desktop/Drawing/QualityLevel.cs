namespace Desktop.Drawing;

/// <summary>How much work the shaders do.</summary>
internal enum ShadingQuality
{
    /// <summary>Computes the lighting per vertex.</summary>
    /// <remarks>Takes only one sample of the shadow map and of the grain texture per pixel.</remarks>
    Low,
    /// <summary>Takes two samples of the shadow map.</summary>
    Medium,
    /// <summary>Uses everything that the shaders offer.</summary>
    High
}

/// <summary>The rendering settings of one of the three quality levels: low, medium or high.</summary>
/// <param name="WoolShells">
/// Number of layers in which the fuzz around woollen characters is drawn. With 0, they have no fuzz.
/// </param>
/// <param name="ShadowSize">Width and height of the shadow map in pixels.</param>
/// <param name="ShadowInterval">
/// The shadows of moving objects are redrawn in every frame if this is 1, in every second frame if it is 2, and so on.
/// </param>
/// <param name="HasPostProcessing">
/// Smooths edges, and brightens the area around the player character, in a single pass over the image.
/// </param>
/// <param name="HasBlur">Whether post-processing also blurs the foreground and background a little.</param>
/// <param name="MinSize">Objects that appear smaller than this, as size divided by distance, are not drawn.</param>
internal readonly record struct QualityLevel(
    ShadingQuality Shading,
    int WoolShells,
    int ShadowSize,
    int ShadowInterval,
    bool HasPostProcessing,
    bool HasBlur,
    float MinSize)
{
    private static readonly QualityLevel[] s_levels =
    [
        new(ShadingQuality.Low, WoolShells: 0, ShadowSize: 1024, ShadowInterval: 2, HasPostProcessing: false, HasBlur: false, MinSize: 0.01f),
        new(ShadingQuality.Medium, WoolShells: 0, ShadowSize: 1024, ShadowInterval: 1, HasPostProcessing: true, HasBlur: false, MinSize: 0.004f),
        new(ShadingQuality.High, WoolShells: 2, ShadowSize: 1536, ShadowInterval: 1, HasPostProcessing: true, HasBlur: true, MinSize: 0.002f)
    ];

    public static QualityLevel Of(int level) => s_levels[level];
}
