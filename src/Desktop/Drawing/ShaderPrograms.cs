namespace Desktop.Drawing;

/// <summary>How a shader moves the vertices of a mesh.</summary>
internal enum Shape
{
    /// <summary>The mesh keeps its shape.</summary>
    Solid = Facing.None,
    /// <summary>Each quad faces the camera.</summary>
    Billboard = Facing.Billboard,
    /// <summary>The mesh turns towards the camera, but only around its long axis.</summary>
    Band = Facing.Band,
    /// <summary>The mesh follows the bones of a character.</summary>
    Skin
}

/// <summary>Everything that decides which shader program draws an object.</summary>
/// <param name="IsTextured">
/// Whether the material needs more than the vertex colours. Only used by <see cref="Shader.Toy"/>, like HasLamps and
/// IsCutAway.
/// </param>
/// <param name="HasLamps">Whether there are lights near the camera.</param>
/// <param name="IsFaded">Whether the object is partly transparent because it hides the camera's target.</param>
/// <param name="Keywords">See <see cref="Material.Keywords"/>.</param>
internal readonly record struct ShaderVariant(
    Shader Shader,
    Shape Shape,
    bool IsTextured = false,
    bool HasLamps = false,
    bool IsFaded = false,
    string Keywords = "")
{
    /// <summary>Whether the shader files "toy" draw this variant, with lighting.</summary>
    /// <remarks>The files "flat" draw all others, without lighting.</remarks>
    public bool IsToy => UsesToy(Shader, Shape);

    public static bool UsesToy(Shader shader, Shape shape) =>
        shader == Shader.Toy && shape is Shape.Solid or Shape.Skin;
}

/// <summary>The compiled shaders. Each is compiled when it is first needed, or while a stage is loading.</summary>
internal sealed class ShaderPrograms
{
    /// <summary>
    /// The shader variants that almost every stage needs. Some are only used while an object is highlighted, or while
    /// it is transparent because it hides the player character.
    /// </summary>
    private static readonly ShaderVariant[] s_stageVariants =
    [
        new(Shader.Flat, Shape.Solid),
        new(Shader.Flat, Shape.Billboard),
        new(Shader.Toy, Shape.Skin),
        new(Shader.Toy, Shape.Skin, IsTextured: true),
        new(Shader.Toy, Shape.Solid),
        new(Shader.Toy, Shape.Solid, IsFaded: true),
        new(Shader.Toy, Shape.Solid, IsTextured: true),
        new(Shader.Toy, Shape.Solid, IsTextured: true, IsFaded: true)
    ];

    private readonly Dictionary<ShaderVariant, GpuProgram> _programs = [];
    private readonly Dictionary<ProgramSource, GpuProgram> _fixedPrograms = new(ReferenceEqualityComparer.Instance);

    /// <summary>Whether there are lights near the current camera.</summary>
    public bool HasLamps { get; set; }

    /// <summary>Changing this recompiles the shaders for materials.</summary>
    public ShadingQuality ShadingQuality
    {
        get;
        set
        {
            if (field == value) return;
            field = value;
            foreach (var program in _programs.Values) program.Dispose();
            _programs.Clear();
        }
    }

    /// <summary>
    /// Returns one of the shader programs that do not depend on a material, such as the one for shadow maps.
    /// </summary>
    public GpuProgram Of(ProgramSource source) =>
        _fixedPrograms.TryGetValue(source, out var existing) ? existing : _fixedPrograms[source] = new(source);

    /// <summary>Returns false if the program was already compiled.</summary>
    public bool Compile(ProgramSource source)
    {
        if (_fixedPrograms.ContainsKey(source)) return false;
        Of(source);
        return true;
    }

    /// <summary>Compiles one of the programs that materials in a stage may need.</summary>
    /// <remarks>Returns false if all of them are ready.</remarks>
    public bool CompileNext()
    {
        foreach (var candidate in s_stageVariants)
        {
            var variant = candidate with { HasLamps = candidate.IsToy && HasLamps };
            if (_programs.ContainsKey(variant)) continue;
            Of(variant);
            return true;
        }
        return false;
    }

    public GpuProgram Of(Material material, PropertyBlock? block, Shape shape, bool isFaded = false)
    {
        bool isToy = ShaderVariant.UsesToy(material.Shader, shape);
        // The shaders Text and Particle use the same shader program as Flat.
        bool usesFlat = material.Shader == Shader.Text || material.Shader == Shader.Particle;
        return Of(new ShaderVariant(
            usesFlat ? Shader.Flat : material.Shader,
            shape,
            IsTextured: isToy && IsTextured(material, block),
            HasLamps: isToy && HasLamps,
            IsFaded: isToy && isFaded,
            material.Keywords));
    }

    private GpuProgram Of(in ShaderVariant variant)
    {
        if (_programs.TryGetValue(variant, out var existing)) return existing;
        return _programs[variant] = new(SourceOf(variant, ShadingQuality));
    }

    public static ProgramSource SourceOf(in ShaderVariant variant, ShadingQuality quality)
    {
        var (shader, shape, isTextured, hasLamps, isFaded, keywords) = variant;
        var defines = new List<string>(DefinesOf(shader));
        if (shape == Shape.Skin) defines.Add("SKINNED");
        else if (shape == Shape.Billboard) defines.Add("BILLBOARD");
        else if (shape != Shape.Solid) defines.Add("BAND");
        if (isTextured) defines.Add("PAINTED");
        if (quality == ShadingQuality.Medium) defines.Add("FEW_LOOKS");
        if (quality == ShadingQuality.Low) defines.Add("PLAIN");
        // PLAIN_LIGHT is faster, because it computes the lighting per vertex. But characters look coarse with it, so
        // they only get it at low quality. A lamp near the middle of a large triangle would not light this triangle. So
        // at high quality, PLAIN_LIGHT is only used if there are no lamps.
        bool canBePlain = shape == Shape.Solid && (quality == ShadingQuality.Medium || !hasLamps);
        bool isPlain = quality == ShadingQuality.Low || canBePlain;
        if (variant.IsToy && !isTextured && isPlain) defines.Add("PLAIN_LIGHT");
        if (hasLamps) defines.Add("LAMPS");
        if (isFaded) defines.Add("FADED");
        defines.AddRange(keywords.Split(' ', StringSplitOptions.RemoveEmptyEntries));
        var file = variant.IsToy ? "toy" : "flat";
        return new(file, file, [.. defines]) { Shader = shader };
    }

    /// <summary>Returns whether a material needs more than the vertex colours.</summary>
    /// <remarks>Most objects don't, and get a faster shader.</remarks>
    public static bool IsTextured(Material material, PropertyBlock? block)
    {
        const int firstExtra = 7;                           // the first after texture, colour, blend factors and dyes
        if (block is not null) return true;
        var values = material.Values;
        if (values[0].Texture is not null) return true;
        for (int i = firstExtra; i < values.Length; i++)
        {
            if (values[i].Texture is not null) return true;
            var property = material.Shader.Properties[i];
            if (property.Kind != PropertyKind.Texture && values[i].Number != property.DefaultValue) return true;
        }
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
