namespace Desktop.Drawing;

/// <summary>What a quality level means.</summary>
/// <param name="WoolShells">Layers of loose wool around creatures.</param>
/// <param name="HasFinish">Edges are smoothed, front and back are a little soft.</param>
/// <param name="Resolution">Of places, as a part of the screen's.</param>
/// <param name="Smallest">What seems smaller than this, as size by distance, is left out.</param>
/// <param name="ShadowPace">Shadows of what moves are drawn in each frame, or in every so many.</param>
internal readonly record struct Detail(int WoolShells, int ShadowSize, int ShadowPace, bool HasFinish, float Resolution, float Smallest)
{
    private static readonly Detail[] levels = [new(0, 1024, 2, false, 1, 0.01f), new(0, 1024, 1, true, 1, 0.004f), new(2, 2048, 1, true, 1, 0.002f)];

    public static Detail Of(int level) => levels[level];
}
