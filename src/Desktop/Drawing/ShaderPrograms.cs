namespace Desktop.Drawing;

/// <summary>What moves the corners of a mesh.</summary>
internal enum Shape { Solid = Facing.None, Billboard = Facing.Billboard, Band = Facing.Band, Skin }

/// <summary>The compiled shaders for materials, each made when it is first needed.</summary>
internal sealed class ShaderPrograms
{
    private readonly Dictionary<(Shader Shader, Shape Shape, bool IsPainted, bool IsLit, bool IsOpen, string Keywords), GpuProgram> programs = [];

    /// <summary>Lamps shine where it draws now.</summary>
    public bool HasLamps { get; set; }

    /// <summary>Shaders are made anew when it changes.</summary>
    public ShadingQuality PixelWork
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

    public GpuProgram Of(Material material, PropertyBlock? block, Shape shape, bool isOpen = false)
    {
        var shader = material.Shader;
        bool isToy = shader == Shader.Toy && shape is Shape.Solid or Shape.Skin;
        bool isPainted = isToy && IsPainted(material, block);
        var kind = (shader, shape, isPainted, isToy && HasLamps, isOpen &= isToy, material.Keywords);
        if (programs.TryGetValue(kind, out var known)) return known;
        var defines = new List<string>(DefinesOf(shader));
        if (shape != Shape.Solid) defines.Add(shape switch { Shape.Skin => "SKINNED", Shape.Billboard => "BILLBOARD", _ => "BAND" });
        if (isPainted) defines.Add("PAINTED");
        if (PixelWork == ShadingQuality.Medium) defines.Add("FEW_LOOKS");
        if (PixelWork == ShadingQuality.Low) defines.Add("PLAIN");
        // Solid things have corners enough. Creatures are looked at closely, and pools of lamplight would get lost on large faces.
        if (isToy && !isPainted && (PixelWork == ShadingQuality.Low || PixelWork == ShadingQuality.Medium && shape == Shape.Solid || shape == Shape.Solid && !HasLamps)) defines.Add("PLAIN_LIGHT");
        if (isToy && HasLamps) defines.Add("LAMPS");
        if (isOpen) defines.Add("OPEN");
        defines.AddRange(material.Keywords.Split(' ', StringSplitOptions.RemoveEmptyEntries));
        var file = isToy ? "toy" : "flat";
        return programs[kind] = new GpuProgram(file, file, [.. defines], shader);
    }

    /// <summary>Whether more than the colours of the mesh is on it. Most things have none of that, and are spared the work.</summary>
    public static bool IsPainted(Material material, PropertyBlock? block)
    {
        const int firstExtra = 7;                            // after texture, colour, mixing and dyes
        if (block is not null) return true;
        var values = material.Values;
        if (values[0].Texture is not null) return true;
        for (int i = firstExtra; i < values.Length; i++)
            if (values[i].Texture is not null || material.Shader.Properties[i].Kind != PropertyKind.Texture && values[i].Number != material.Shader.Properties[i].First) return true;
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
