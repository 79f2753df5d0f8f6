namespace Engine;

public enum ShadowMode { None, Hard, All }
public enum ShadowResolution { Low, Medium, High, VeryHigh }
public enum ShadowProjection { Close, Stable }
public enum ShadowmaskMode { Baked, BakedAndDistant }

/// <summary>The quality level and other settings that trade image quality for speed.</summary>
/// <remarks>
/// Only <see cref="Level"/> and <see cref="PixelLightCount"/> have an effect. The other settings exist because
/// benchmarks read and set them.
/// </remarks>
public static class Quality
{
    private static bool s_isChosen;

    static Quality()
    {
        Reset();
        Statics.Resetting += Reset;
    }

    /// <summary>From the lowest quality to the highest.</summary>
    /// <remarks>The index of a name is the value of <see cref="Level"/>.</remarks>
    public static IReadOnlyList<string> Names { get; } = ["Low", "Medium", "High"];

    public static int Level { get; private set; } = 2;
    public static string Name => Names[Level];

    /// <summary>Returns the index of the quality level with this name, or -1 for an unknown name.</summary>
    /// <remarks>Ignores case.</remarks>
    public static int Find(string name)
    {
        for (int i = 0; i < Names.Count; i++)
            if (Names[i].Equals(name, StringComparison.OrdinalIgnoreCase)) return i;
        return -1;
    }

    /// <summary>Sets the quality level of the graphics from the next frame on.</summary>
    /// <remarks>Later calls of <see cref="Suggest"/> don't change it.</remarks>
    public static void Set(int level) => (Level, s_isChosen) = (Math.Clamp(level, 0, Names.Count - 1), true);

    /// <summary>
    /// Sets the quality level of the graphics to one that suits the machine, unless <see cref="Set"/> was called
    /// before.
    /// </summary>
    public static void Suggest(int level)
    {
        if (!s_isChosen) Level = Math.Clamp(level, 0, Names.Count - 1);
    }

    // ---- Individual settings ----

    public static int PixelLightCount { get; set; }
    public static float ShadowCascade2Split { get; set; }
    public static Vector3 ShadowCascade4Split { get; set; }
    public static int ShadowCascades { get; set; }
    public static float ShadowDistance { get; set; }
    public static ShadowmaskMode ShadowmaskMode { get; set; }
    public static float ShadowNearPlaneOffset { get; set; }
    public static ShadowProjection ShadowProjection { get; set; }
    public static ShadowResolution ShadowResolution { get; set; }
    public static ShadowMode Shadows { get; set; }

    private static void Reset()
    {
        Level = 2;
        s_isChosen = false;
        PixelLightCount = 4;
        ShadowCascades = 1;
        ShadowDistance = 40;
        ShadowNearPlaneOffset = 3;
        ShadowCascade2Split = 1 / 3f;
        ShadowCascade4Split = new(0.067f, 0.2f, 0.467f);
        ShadowmaskMode = ShadowmaskMode.BakedAndDistant;
        ShadowProjection = ShadowProjection.Stable;
        ShadowResolution = ShadowResolution.High;
        Shadows = ShadowMode.All;
    }
}
