namespace Engine;

public enum PropertyKind { Number, Color, Texture }

/// <summary>A property that materials can set, and its default value.</summary>
public readonly record struct ShaderProperty(string Name, int Id, PropertyKind Kind, Vector4 DefaultValue)
{
    public ShaderProperty(string name, float first)
        : this(name, PropertyNames.GetId(name), PropertyKind.Number, new(first, 0, 0, 0)) { }

    public ShaderProperty(string name, Color first)
        : this(name, PropertyNames.GetId(name), PropertyKind.Color, first.AsVector) { }

    /// <summary>A texture property. By default the texture is white and not tiled.</summary>
    public ShaderProperty(string name)
        : this(name, PropertyNames.GetId(name), PropertyKind.Texture, new(1, 1, 0, 0)) { }
}

/// <summary>The name of a shader, and the properties that materials can set.</summary>
/// <remarks>The desktop host contains the GPU code.</remarks>
public sealed class Shader : Asset
{
    private static readonly Dictionary<string, Shader> s_byName = [];

    // Only what is between these heights (in world space) is drawn. In the "Clip Width" shaders, they are x positions
    // instead.
    private static readonly ShaderProperty s_top = new("_PositionTop", 1e9f), s_bottom = new("_PositionBottom", -1e9f);

    /// <summary>
    /// Draws felt, wood, paper and enamel in the light of the stage, for props, characters and scenery.
    /// </summary>
    public static readonly Shader Toy = Define("Toy", false,
        new("_Coat", Color.White), new("_Mane", Color.White), new("_Cloth", Color.White),
        new("_TilingTex"), new("_TilingColor", Color.White), new("_ColorRampTex"), new("_RampTex"),
        new("_PulseEnabled", 0), new("_GlowIntensity", 0), new("_WhiteRatio", 0));
    /// <summary>Draws a texture without lighting.</summary>
    public static readonly Shader Flat = Define("KestrySprite/UnlitBlendColor", true);
    public static readonly Shader ClipHeight = Define("Kestry Studios/Clip Height Alpha", true, s_top, s_bottom);
    public static readonly Shader ClipWidth = Define("Kestry Studios/Clip Width Alpha", true, s_top, s_bottom);
    public static readonly Shader Text = Define("Text", true);
    public static readonly Shader TextClipHeight =
        Define("Kestry Studios/Clipped Height 3D Text Shader", true, s_top, s_bottom);
    public static readonly Shader TextClipWidth =
        Define("Kestry Studios/Clipped Width 3D Text Shader", true, s_top, s_bottom);
    /// <summary>Draws with additive blending, which brightens the background.</summary>
    public static readonly Shader Halo = Define("Halo", 3000, 5, 1, new ShaderProperty("_AlphaScale", 1));
    /// <summary>Draws only the left part of a texture. "_FillRatio" is the width of this part, from 0 to 1.</summary>
    public static readonly Shader Gauge = Define("Gauge", true, new("_FillRatio", 1), new("_PulseRatio", 0));
    /// <summary>Multiplies a texture by the colours of a ramp, which "_RampPosition" shifts.</summary>
    public static readonly Shader TabRamp = Define("Tab Ramp", true, new("_RampTex"), new("_RampPosition", 0));
    /// <summary>
    /// With the keyword "USE_GRAYSCALE_COLORING", replaces dark, medium and light greys by the outline, base and
    /// highlight colour.
    /// </summary>
    public static readonly Shader Grayscale = Define("Grayscale", true,
        new("_GrayscaleBaseColor", Color.White),
        new("_GrayscaleHighlightColor", Color.White),
        new("_GrayscaleOutlineColor", Color.Black));
    /// <summary>Draws a texture only where the mask "_SrcTex" is opaque.</summary>
    public static readonly Shader Masked = Define("Masked", true, new ShaderProperty("_SrcTex"));
    /// <summary>Draws only where a mask texture is opaque.</summary>
    /// <remarks>The mask uses the second set of texture coordinates.</remarks>
    public static readonly Shader MaskedWidget = Define("Masked Widget", true, new ShaderProperty("_MaskTex"));
    public static readonly Shader MaskedIcon =
        Define("Masked Icon", true, new("_MaskTex"), new("_OutlineTex"), new("_FlashAmount", 0));
    /// <summary>
    /// Draws a texture with a slanted bright stripe. "_ShineLocation" is its position at the lower edge, from 0 (left)
    /// to 1 (right).
    /// </summary>
    public static readonly Shader Shine = Define("Shine", true, new("_ShineLocation", -1), new("_ShineWidth", 0.1f));
    /// <summary>
    /// Marks the area that an object covers, so that <see cref="OutlineFill"/> is only drawn around the object.
    /// </summary>
    public static readonly Shader OutlineMask = Define("Outline Mask", 2100, 1, 0);
    public static readonly Shader OutlineFill =
        Define("Outline Fill", 2110, 1, 0, new ShaderProperty("_OutlineWidth", 0.02f));
    public static readonly Shader Particle = Define("Particle", true);
    /// <summary>Draws a texture that can flash white. If "_WhiteRatio" is 1, it is completely white.</summary>
    public static readonly Shader Flash = Define("Flash", true, new ShaderProperty("_WhiteRatio", 0));

    private Shader(string name, int queue, ShaderProperty[] properties) =>
        (Name, Queue, Properties) = (name, queue, properties);

    public ShaderProperty[] Properties { get; }
    public int Queue { get; }

    public static Shader? Find(string name) => s_byName.GetValueOrDefault(name);

    /// <summary>
    /// Returns the index at which materials store the value of a property, or -1 if the shader does not have the
    /// property.
    /// </summary>
    internal int IndexOf(int propertyId)
    {
        for (int i = 0; i < Properties.Length; i++)
            if (Properties[i].Id == propertyId) return i;
        return -1;
    }

    /// <summary>
    /// Defines a shader. The first properties are always "_MainTex", "_Color" and the two blend factors, in this order.
    /// </summary>
    private static Shader Define(string name, bool isTransparent, params ReadOnlySpan<ShaderProperty> more) =>
        isTransparent ? Define(name, 3000, 5, 10, more) : Define(name, 2000, 1, 0, more);

    // The blend factors are numbers: 0 for zero, 1 for one, 5 for the alpha of the new pixel, and 10 for one minus this
    // alpha.
    private static Shader Define(
        string name, int queue, float source, float destination, params ReadOnlySpan<ShaderProperty> more) =>
        s_byName[name] = new Shader(name, queue,
        [
            new("_MainTex"),
            new("_Color", Color.White),
            new("_SourceBlend", source),
            new("_DestinationBlend", destination),
            .. more
        ]);
}
