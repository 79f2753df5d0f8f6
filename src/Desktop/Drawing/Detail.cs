namespace Desktop.Drawing;

/// <summary>Light by the corners and one look at shadows and grain; two looks at shadows; or all there is.</summary>
internal enum PixelWork { Little, Some, All }

/// <summary>What a quality level means.</summary>
/// <param name="Pixels">How much is worked out for each.</param>
/// <param name="WoolShells">Layers of loose wool around creatures.</param>
/// <param name="ShadowPace">Shadows of what moves are drawn in each frame, or in every so many.</param>
/// <param name="HasFinish">Edges are smoothed, front and back are a little soft.</param>
/// <param name="Resolution">Of places, as a part of the screen's.</param>
/// <param name="Smallest">What seems smaller than this, as size by distance, is left out.</param>
internal readonly record struct Detail(PixelWork Pixels, int WoolShells, int ShadowSize, int ShadowPace, bool HasFinish, float Resolution, float Smallest)
{
    private static readonly Detail[] levels =
    [
        new(PixelWork.Little, WoolShells: 0, ShadowSize: 1024, ShadowPace: 2, HasFinish: false, Resolution: 1, Smallest: 0.01f),
        new(PixelWork.Some, WoolShells: 0, ShadowSize: 1024, ShadowPace: 1, HasFinish: false, Resolution: 1, Smallest: 0.004f),
        new(PixelWork.All, WoolShells: 2, ShadowSize: 1536, ShadowPace: 1, HasFinish: true, Resolution: 1, Smallest: 0.002f)
    ];

    public static Detail Of(int level) => levels[level];
}
