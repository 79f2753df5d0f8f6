namespace Desktop.Drawing;

/// <summary>
/// How a shader moves the vertices of a mesh. Solid: not at all. Billboard: each quad faces the camera. Band: turns towards the camera, but only around its
/// long axis. Skin: follows the bones of a character.
/// </summary>
internal enum Shape { Solid = Facing.None, Billboard = Facing.Billboard, Band = Facing.Band, Skin }

/// <summary>The compiled shaders for materials. Each is compiled when it is first needed.</summary>
internal sealed class ShaderPrograms
{
    private readonly Dictionary<(Shader Shader, Shape Shape, bool IsPainted, bool IsLit, bool IsCutAway, string Keywords), GpuProgram> programs = [];

    /// <summary>Whether there are lights near the current camera.</summary>
    public bool HasLamps { get; set; }

    /// <summary>Changing this recompiles all shaders.</summary>
    public ShadingQuality ShadingQuality
    {
        get;
        set
        {
            if (field == value) return;
            field = value;
            foreach (var program in programs.Values) program.Dispose();
            programs.Clear();
        }
    }

    public GpuProgram Of(Material material, PropertyBlock? block, Shape shape, bool isCutAway = false)
    {
        var shader = material.Shader;
        bool isToy = shader == Shader.Toy && shape is Shape.Solid or Shape.Skin;
        bool isTextured = isToy && IsTextured(material, block);
        var key = (shader, shape, isTextured, isToy && HasLamps, isCutAway &= isToy, material.Keywords);
        if (programs.TryGetValue(key, out var existing)) return existing;
        var defines = new List<string>(DefinesOf(shader));
        if (shape != Shape.Solid) defines.Add(shape switch { Shape.Skin => "SKINNED", Shape.Billboard => "BILLBOARD", _ => "BAND" });
        if (isTextured) defines.Add("PAINTED");
        if (ShadingQuality == ShadingQuality.Medium) defines.Add("FEW_LOOKS");
        if (ShadingQuality == ShadingQuality.Low) defines.Add("PLAIN");
        // Lighting per vertex is faster, but has two flaws. It looks coarse on characters, which are seen up close. And a lamp near the middle of a large
        // triangle has no effect, because all three vertices are too far away. Low quality accepts both flaws, medium quality only the second one.
        if (isToy && !isTextured && (ShadingQuality == ShadingQuality.Low || ShadingQuality == ShadingQuality.Medium && shape == Shape.Solid || shape == Shape.Solid && !HasLamps)) defines.Add("PLAIN_LIGHT");
        if (isToy && HasLamps) defines.Add("LAMPS");
        if (isCutAway) defines.Add("OPEN");
        defines.AddRange(material.Keywords.Split(' ', StringSplitOptions.RemoveEmptyEntries));
        var file = isToy ? "toy" : "flat";
        return programs[key] = new GpuProgram(file, file, [.. defines], shader);
    }

    /// <summary>Returns whether a material needs more than the vertex colours. Most objects don't, and get a faster shader.</summary>
    public static bool IsTextured(Material material, PropertyBlock? block)
    {
        const int firstExtra = 7;                           // index of the first property after texture, colour, blend factors and dyes
        if (block is not null) return true;
        var values = material.Values;
        if (values[0].Texture is not null) return true;
        for (int i = firstExtra; i < values.Length; i++)
            if (values[i].Texture is not null || material.Shader.Properties[i].Kind != PropertyKind.Texture && values[i].Number != material.Shader.Properties[i].DefaultValue) return true;
        return false;
    }

    private static string[] DefinesOf(Shader shader) =>
        shader == Shader.ClipHeight || shader == Shader.TextClipHeight ? ["CLIP_HEIGHT"]
        : shader == Shader.ClipWidth || shader == Shader.TextClipWidth ? ["CLIP_WIDTH"]
        : shader == Shader.Halo ? ["HALO"]
        : shader == Shader.Flash ? ["FLASH"]
        : shader == Shader.Gauge ? ["GAUGE"]
        : shader == Shader.TabRamp ? ["TAB_RAMP"]
        : shader == Shader.Grayscale ? ["GRAYSCALE"]
        : shader == Shader.Masked ? ["MASKED"]
        : shader == Shader.MaskedIcon ? ["MASKED_ICON"]
        : shader == Shader.MaskedWidget ? ["MASKED_WIDGET"]
        : shader == Shader.Shine ? ["SHINE"]
        : shader == Shader.OutlineMask ? ["OUTLINE_MASK"]
        : shader == Shader.OutlineFill ? ["OUTLINE_FILL"]
        : [];
}
