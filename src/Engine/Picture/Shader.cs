namespace Engine;

/// <summary>
/// A way of drawing, known by its name. What stands behind the name is the drawing floor's business; here are the properties that it has,
/// with their first values.
/// </summary>
public sealed class Shader : Asset
{
    private static readonly Dictionary<string, Shader> byName = [];

    private readonly Dictionary<string, object> properties;

    private Shader(string name, int queue, Dictionary<string, object> properties) => (Name, Queue, this.properties) = (name, queue, properties);

    public int Queue { get; }
    public IReadOnlyDictionary<string, object> Properties => properties;

    public static Shader? Find(string name) => byName.GetValueOrDefault(name);

    /// <summary>Every shader has "_MainTex", "_Color" and the two factors of its blending.</summary>
    internal static Shader Define(string name, bool isTransparent, params (string Name, object First)[] more)
    {
        var all = new Dictionary<string, object>
        {
            ["_MainTex"] = default(Texture)!, ["_Color"] = Color.White,
            ["_SourceBlend"] = isTransparent ? 5f : 1f, ["_DestinationBlend"] = isTransparent ? 10f : 0f
        };
        foreach (var (property, first) in more) all[property] = first;
        return byName[name] = new Shader(name, isTransparent ? 3000 : 2000, all);
    }

    private static readonly (string, object)[] heightClip = [("_PositionTop", float.MaxValue), ("_PositionBottom", float.MinValue)];

    /// <summary>Wool, wood, paper and enamel in the light of the place: props, characters, places.</summary>
    public static readonly Shader Toy = Define("Toy", false,
        ("_TilingTex", default(Texture)!), ("_TilingColor", Color.White), ("_ColorRampTex", default(Texture)!), ("_RampTex", default(Texture)!),
        ("_PulseEnabled", 0f), ("_GlowIntensity", 0f), ("_WhiteRatio", 0f),
        ("_Coat", Color.White), ("_Mane", Color.White), ("_Cloth", Color.White));
    /// <summary>A picture as it is, without light.</summary>
    public static readonly Shader Flat = Define("KestrySprite/UnlitBlendColor", true);
    public static readonly Shader ClipHeight = Define("Kestry Studios/Clip Height Alpha", true, heightClip);
    public static readonly Shader ClipWidth = Define("Kestry Studios/Clip Width Alpha", true, heightClip);
    public static readonly Shader Text = Define("Text", true);
    public static readonly Shader TextClipHeight = Define("Kestry Studios/Clipped Height 3D Text Shader", true, heightClip);
    public static readonly Shader TextClipWidth = Define("Kestry Studios/Clipped Width 3D Text Shader", true, heightClip);
    public static readonly Shader Halo = Define("Halo", true, ("_AlphaScale", 1f));
    public static readonly Shader Gauge = Define("Gauge", true, ("_FillRatio", 1f), ("_PulseRatio", 0f));
    public static readonly Shader TabRamp = Define("Tab Ramp", true, ("_RampTex", default(Texture)!), ("_RampPosition", 0f));
    public static readonly Shader Grayscale = Define("Grayscale", true,
        ("_GrayscaleBaseColor", Color.White), ("_GrayscaleHighlightColor", Color.White), ("_GrayscaleOutlineColor", Color.Black));
    public static readonly Shader Masked = Define("Masked", true, ("_SrcTex", default(Texture)!));
    public static readonly Shader MaskedIcon = Define("Masked Icon", true, ("_MaskTex", default(Texture)!), ("_OutlineTex", default(Texture)!), ("_FlashAmount", 0f));
    public static readonly Shader Shine = Define("Shine", true, ("_ShineLocation", 0f), ("_ShineWidth", 0.1f));
    public static readonly Shader OutlineMask = Define("Outline Mask", false);
    public static readonly Shader OutlineFill = Define("Outline Fill", true, ("_OutlineWidth", 0.02f));
    public static readonly Shader Particle = Define("Particle", true);
}
