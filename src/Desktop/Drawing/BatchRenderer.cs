namespace Desktop.Drawing;

/// <summary>The view, lighting and quality with which a camera's objects are drawn.</summary>
/// <param name="Pixel">Size of a pixel in world units, at a distance of 1 from the camera.</param>
/// <param name="WoolShells">
/// Number of layers in which the fuzz of characters is drawn: the loose fibres around their woollen bodies.
/// </param>
/// <param name="LowDetailDistance">Characters farther away than this are drawn without fuzz.</param>
/// <param name="Sight">Determines up to which height buildings stay opaque while they hide the camera's target.</param>
internal readonly record struct DrawSettings(Matrix4x4 ViewProjection, Vector3 Eye, Vector3 Right, Vector3 Up, float Pixel, Daylight Light, Shadows? Shadows, int WoolShells, float LowDetailDistance, KeepInSight? Sight = null);

/// <summary>
/// Draws to the current GPU target: the batches of a <see cref="VisibleSet"/>, their shadows, and post-processing.
/// </summary>
internal sealed unsafe class BatchRenderer
{
    private const int GrainSlot = 1, ShadowSlot = 2;
    private const int FlushInterval = 16;                   // draw calls between two calls of Gpu.Flush
    private const double ShaderPeriod = 10 * Math.Tau;      // seconds after which the time in shaders begins again at 0; a wave such as sin(time * 1.3) doesn't jump then if its speed has one decimal place

    private static readonly Material transparentMaterial = new(Shader.Flat);
    private static readonly Vector4 Unclipped = new(-1e9f, -1e9f, 1e9f, 1e9f);

    private readonly Mesh screenQuad = new() { Vertices = [new(-1, -1, 0), new(-1, 1, 0), new(1, 1, 0), new(1, -1, 0)], Uv = [new(0, 0), new(0, 1), new(1, 1), new(1, 0)], Triangles = [0, 1, 2, 0, 2, 3] };
    private readonly InstanceBuffer singleInstance = new();

    private readonly NearestLights lamps = new();
    private (uint Source, uint Destination, bool WritesColor) blendState;
    private bool isGrainReady;

    private ShaderPrograms Programs { get; } = new();

    public ShadingQuality ShadingQuality { set => Programs.ShadingQuality = value; }

    public int Draws { get; private set; }
    public int Triangles { get; private set; }

    public BatchRenderer() => singleInstance.Load([new() { X = new(1, 0, 0, 0), Y = new(0, 1, 0, 0), Z = new(0, 0, 1, 0), Tint = Vector4.One }]);

    private GpuProgram Depth => Programs.Of(ProgramSource.Depth);
    private GpuProgram FadingDepth => Programs.Of(ProgramSource.FadingDepth);
    private GpuProgram SkinnedDepth => Programs.Of(ProgramSource.SkinnedDepth);
    private GpuProgram Wool => Programs.Of(ProgramSource.Wool);
    private GpuProgram TexturedWool => Programs.Of(ProgramSource.TexturedWool);
    private GpuProgram SharpProgram => Programs.Of(ProgramSource.Sharp);

    private Texture? Grain
    {
        get
        {
            field ??= Resources.Load<Texture>("Textures/Grain");
            if (isGrainReady || field is null) return field;
            isGrainReady = true;
            field.Wrap = TextureWrap.Repeat;
            GpuTexture.UseFastFilter(field);
            return field;
        }
    }

    public void BeginFrame()
    {
        Draws = Triangles = 0;
        blendState = default;
    }

    /// <summary>Compiles one of the shader programs that a stage may need at this quality.</summary>
    /// <remarks>Returns false if all of them are ready.</remarks>
    public bool CompileNext(in QualityLevel quality)
    {
        (Programs.ShadingQuality, Programs.HasLamps) = (quality.Shading, lamps.Choose(default));
        // On a wide screen, both programs for the blur are needed, because DynamicResolution can make the image
        // narrower. Compiling one then would delay a frame.
        return Programs.Compile(ProgramSource.Depth) || Programs.Compile(ProgramSource.SkinnedDepth) || Programs.Compile(ProgramSource.FadingDepth)
            || quality.HasPostProcessing && (Programs.Compile(ProgramSource.Sharp) || Programs.Compile(ProgramSource.Blurred) || Programs.Compile(BlurFor(Display.Main.RenderingSize.X)))
            || quality.WoolShells > 0 && (Programs.Compile(ProgramSource.Wool) || Programs.Compile(ProgramSource.TexturedWool))
            || Programs.CompileNext();
    }

    public void Draw(VisibleSet view, in DrawSettings settings)
    {
        Gl.Enable(Gl.DepthTest);
        Programs.HasLamps = lamps.Choose(settings.Eye);
        GpuProgram? current = null;
        Material? appliedMaterial = null;
        bool hasWool = false;
        int lastFlush = Draws;
        foreach (ref readonly var batch in view.Batches)
        {
            if (Draws - lastFlush >= FlushInterval)
            {
                lastFlush = Draws;
                Gpu.Flush();
            }
            var material = batch.Material;
            // The fuzz around woollen characters is drawn with blending. So it is drawn after all opaque objects, whose
            // queue is 2000, but before outlines (2100) and transparent objects (3000).
            if (hasWool && material.Queue > 2050)
            {
                DrawWool(view, settings);
                (hasWool, current, appliedMaterial) = (false, null, null);
            }
            var skin = batch.Renderer as SkinnedRenderer;
            var program = Programs.Of(material, batch.Renderer.Block, skin?.Rig is not null ? Shape.Skin : (Shape)batch.Renderer.Facing, batch.IsFaded);
            if (!ReferenceEquals(program, current))
            {
                (current = program).Use();
                if (program.PreparedFor != view.Number) SetUniforms(program, view, settings);
                appliedMaterial = null;
            }
            if (!ReferenceEquals(appliedMaterial, material) || batch.Renderer.Block is not null || batch.Renderer.OwnTexture is not null)
            {
                program.ApplyMaterial(material, batch.Renderer.Block, batch.Renderer.OwnTexture);
                appliedMaterial = batch.Renderer.Block is null && batch.Renderer.OwnTexture is null ? material : null;
                SetBlending(material, batch.IsFaded);
            }
            if (program["clip"] >= 0) GpuProgram.Set(program["clip"], batch.Renderer.Clip is { } clip ? new Vector4(clip.Min, clip.XMax, clip.YMax) : Unclipped);
            Cull(material, batch.IsMirrored);
            if (skin?.Rig is { } rig)
            {
                SetBones(program, rig);
                hasWool |= settings.WoolShells > 0 && material.Shader == Shader.Toy && !material.IsTransparent && batch.Distance <= settings.LowDetailDistance;
            }
            if (batch.IsFaded && !material.IsTransparent)
            {
                // First draw only the depth, so that just the nearest surface is blended with the background, whatever
                // the order of the triangles.
                Gl.ColorMask(0, 0, 0, 0);
                Submit(batch, view);
                Gl.ColorMask(1, 1, 1, 1);
            }
            Submit(batch, view);
        }
        if (hasWool) DrawWool(view, settings);
        Gl.DepthMask(1);
        Gl.ColorMask(1, 1, 1, 1);
    }

    /// <summary>Draws only the depth of all objects to the current target.</summary>
    public void DrawShadows(VisibleSet view, in Matrix4x4 sunViewProjection)
    {
        Gl.Enable(Gl.DepthTest);
        Gl.DepthMask(1);
        Gl.Disable(Gl.Blend);
        Gl.Disable(Gl.CullFaces);
        GpuProgram? current = null;
        foreach (ref readonly var batch in view.Batches)
        {
            var rig = (batch.Renderer as SkinnedRenderer)?.Rig;
            var program = rig is not null ? SkinnedDepth : batch.IsFaded ? FadingDepth : Depth;
            if (!ReferenceEquals(program, current))
            {
                (current = program).Use();
                GpuProgram.Set(program["viewProjection"], sunViewProjection);
                if (batch.IsFaded) GpuProgram.Set(program["rows"], Programs.ShadingQuality == ShadingQuality.Low ? 1 : 3);
            }
            if (rig is not null) SetBones(program, rig);
            Submit(batch, view);
        }
    }

    /// <summary>Copies the image of a stage to an area of the current target.</summary>
    /// <remarks>Smooths edges, and applies blur, vignette and saturation.</remarks>
    public void Finish(GpuTarget source, Rect area, float blur, PostProfile? profile)
    {
        const float blurBelow = 0.16f, blurAbove = 0.78f;   // as fractions of the image height; between them, the blur is hardly a pixel wide, so edges are smoothed instead
        Gl.Disable(Gl.DepthTest);
        Gl.Disable(Gl.CullFaces);
        Gl.Disable(Gl.Blend);
        Gl.Enable(Gl.ScissorTest);
        Gpu.Bind(0, source.Color);
        if (blur <= 0) DrawBand(SharpProgram, 0, 1);
        else
        {
            var blurred = Programs.Of(BlurFor(source.Width));
            DrawBand(blurred, 0, blurBelow);
            DrawBand(SharpProgram, blurBelow, blurAbove);
            DrawBand(blurred, blurAbove, 1);
        }
        Gl.Disable(Gl.ScissorTest);

        void DrawBand(GpuProgram program, float from, float to)
        {
            int low = (int)(area.Y + area.Height * from), high = (int)(area.Y + area.Height * to);
            Gl.Scissor((int)area.X, low, (int)area.Width, high - low);
            program.Use();
            GpuProgram.Set(program["texel"], new Vector2(1f / source.Width, 1f / source.Height));
            GpuProgram.Set(program["miniature"], blur);
            GpuProgram.Set(program["vignette"], profile?.Vignette ?? 1);
            GpuProgram.Set(program["saturation"], profile?.Saturation ?? 1);
            GpuProgram.Set(program["texture0"], 0);
            GpuMesh.Of(screenQuad).Draw(0, singleInstance.Id, 0, 1);
            Draws++;
        }
    }

    /// <summary>In a wide image, the blur is many pixels wide.</summary>
    /// <remarks>With too few samples, each edge would be visible several times.</remarks>
    private static ProgramSource BlurFor(float width) => width > 2000 ? ProgramSource.FinelyBlurred : ProgramSource.Blurred;

    /// <summary>
    /// Draws a texture over the whole current target, unless <paramref name="transform"/> moves or scales it.
    /// </summary>
    public void Fill(uint texture, Material material, in Matrix4x4 transform)
    {
        var program = Programs.Of(material, null, Shape.Solid);
        program.Use();
        program.PreparedFor = 0;                            // so that the next call of Draw sends the camera's matrix again
        GpuProgram.Set(program["viewProjection"], transform);
        GpuProgram.Set(program["clip"], Unclipped);
        program.ApplyMaterial(material, null, null);
        Gpu.Bind(GpuProgram.MainSlot, texture);
        Gl.Disable(Gl.DepthTest);
        Gl.Disable(Gl.CullFaces);
        SetBlending(material);
        GpuMesh.Of(screenQuad).Draw(0, singleInstance.Id, 0, 1);
        Draws++;
    }

    public void DrawCopies(Mesh mesh, Material material, InstanceBuffer instances, int count, VisibleSet view, in DrawSettings settings)
    {
        var program = Programs.Of(material, null, Shape.Solid);
        program.Use();
        if (program.PreparedFor != view.Number) SetUniforms(program, view, settings);
        program.ApplyMaterial(material, null, null);
        SetBlending(material);
        Cull(material, isMirrored: false);
        Gl.Enable(Gl.DepthTest);
        Triangles += GpuMesh.Of(mesh).Draw(-1, instances.Id, 0, count);
        Draws++;
    }

    private void DrawWool(VisibleSet view, in DrawSettings settings)
    {
        DrawWool(isTextured: false, view, settings);
        DrawWool(isTextured: true, view, settings);
        Gl.DepthMask(1);
    }

    private void DrawWool(bool isTextured, VisibleSet view, in DrawSettings settings)
    {
        GpuProgram? program = null;
        for (int shell = 1; shell <= settings.WoolShells; shell++)
        {
            foreach (ref readonly var batch in view.Batches)
            {
                if ((batch.Renderer as SkinnedRenderer)?.Rig is not { } rig || batch.Material.Shader != Shader.Toy || batch.Material.IsTransparent) continue;
                if (ShaderPrograms.IsTextured(batch.Material, batch.Renderer.Block) != isTextured) continue;
                if (batch.Distance > settings.LowDetailDistance) continue;
                if (program is null)
                {
                    program = isTextured ? TexturedWool : Wool;
                    program.Use();
                    SetUniforms(program, view, settings);
                    SetBlending(transparentMaterial);
                }
                GpuProgram.Set(program["fuzz"], shell / (float)settings.WoolShells);
                program.ApplyMaterial(batch.Material, batch.Renderer.Block, null);
                Cull(batch.Material, batch.IsMirrored);
                SetBones(program, rig);
                Submit(batch, view);
            }
        }
    }

    private void Submit(in Batch batch, VisibleSet view)
    {
        Triangles += batch.Mesh.Draw(batch.Part, view.Instances, batch.First, batch.Count);
        Draws++;
    }

    // ---- Blending and culling ----

    private void SetBlending(Material material, bool isFaded = false)
    {
        // The material's values 2 and 3 are its blend factors. Factor 5 is the drawn alpha, and factor 10 is one minus
        // this alpha.
        var (source, destination, writesColor) = material.IsTransparent
            ? (Factor(material.Values[2].Number.X), Factor(material.Values[3].Number.X), true) : isFaded ? (Factor(5), Factor(10), true) : (1u, 0u, material.Shader != Shader.OutlineMask);
        if (material.IsTransparent)
        {
            Gl.DepthMask(0);
            Gl.Enable(Gl.Blend);
        }
        else
        {
            Gl.DepthMask(1);
            if (isFaded) Gl.Enable(Gl.Blend);
            else Gl.Disable(Gl.Blend);
        }
        if (blendState == (source, destination, writesColor)) return;
        blendState = (source, destination, writesColor);
        byte mask = (byte)(writesColor ? 1 : 0);
        Gl.ColorMask(mask, mask, mask, mask);
        // Alpha is blended separately: a transparent object in front of an opaque one must not make the image
        // transparent there.
        Gl.BlendFuncSeparate(source, destination, 1, Factor(10));
    }

    /// <summary>
    /// Content files contain blend factors as numbers. Converts such a number to the constant that the graphics API
    /// uses for the same factor.
    /// </summary>
    private static uint Factor(float factor) => (int)factor switch
    {
        0 => 0,
        1 => 1,
        2 => 0x0306,
        3 => 0x0300,
        4 => 0x0307,
        5 => 0x0302,
        6 => 0x0301,
        7 => 0x0304,
        8 => 0x0305,
        9 => 0x0308,
        10 => 0x0303,
        _ => 1
    };

    private static void Cull(Material material, bool isMirrored)
    {
        if (material.Shader != Shader.Toy && material.Shader != Shader.OutlineFill)
        {
            Gl.Disable(Gl.CullFaces);
            return;
        }
        // Hide the back faces of objects, or the front faces of outlines. Mirroring an object swaps its front and back
        // faces.
        Gl.Enable(Gl.CullFaces);
        Gl.CullFace(isMirrored == (material.Shader == Shader.OutlineFill) ? Gl.Front : Gl.Back);      // OpenGL's front faces are counterclockwise, and those of the content are clockwise
    }

    private static void SetBones(GpuProgram program, Rig rig)
    {
        if (program.Pose == (rig, Gpu.Frame)) return;
        program.Pose = (rig, Gpu.Frame);
        GpuProgram.Set(program["bones"], rig.Pose(Gpu.Frame));
    }

    // ---- Shader programs ----

    private void SetUniforms(GpuProgram program, VisibleSet view, in DrawSettings settings)
    {
        program.PreparedFor = view.Number;
        GpuProgram.Set(program["viewProjection"], settings.ViewProjection);
        GpuProgram.Set(program["time"], (float)(Clock.Time % ShaderPeriod));
        GpuProgram.Set(program["eye"], settings.Eye);
        GpuProgram.Set(program["right"], settings.Right);
        GpuProgram.Set(program["up"], settings.Up);
        if (settings.Sight is { } sight) GpuProgram.Set(program["baseTop"], sight.BaseTop);
        if (program["grainMap"] < 0) return;
        GpuProgram.Set(program["pixel"], settings.Pixel * (Grain?.Width ?? 1));
        GpuProgram.Set(program["sunWay"], settings.Light.SunDirection);
        GpuProgram.Set(program["sunColour"], settings.Light.Sun);
        GpuProgram.Set(program["skyColour"], settings.Light.Sky);
        GpuProgram.Set(program["groundColour"], settings.Light.Ground);
        GpuProgram.Set(program["lampPlaces"], lamps.Positions);
        GpuProgram.Set(program["lampColours"], lamps.Colors);
        GpuProgram.Set(program["hazeColour"], settings.Light.Haze);
        GpuProgram.Set(program["hazeRange"], settings.Light.HazeRange);
        GpuProgram.Set(program["sun"], settings.Shadows?.SunViewProjection ?? default);       // without shadows, this is a matrix of zeros: all positions then read the middle of a white texture, so everything is lit
        GpuProgram.Set(program["grainMap"], GrainSlot);
        GpuProgram.Set(program["shadowMap"], ShadowSlot);
        Gpu.Bind(GrainSlot, GpuTexture.Get(Grain));
        Gpu.Bind(ShadowSlot, settings.Shadows?.Map ?? Gpu.White);
    }
}
