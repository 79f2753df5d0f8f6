namespace Desktop.Drawing;

/// <summary>The view, lighting and quality with which a camera's objects are drawn.</summary>
/// <param name="Pixel">Size of a pixel in world units, at a distance of 1 from the camera.</param>
/// <param name="WoolShells">
/// Number of layers in which the fuzz of characters is drawn: the loose fibres around their woollen bodies.
/// </param>
/// <param name="LowDetailDistance">Characters farther away than this are drawn without fuzz.</param>
/// <param name="Sight">Determines up to which height buildings stay opaque while they hide the camera's target.</param>
internal readonly record struct DrawSettings(
    Matrix4x4 ViewProjection,
    Vector3 Eye,
    Vector3 Right,
    Vector3 Up,
    float Pixel,
    Daylight Light,
    Shadows? Shadows,
    int WoolShells,
    float LowDetailDistance,
    KeepInSight? Sight = null);

/// <summary>Draws the batches of a <see cref="VisibleSet"/>, their shadows, and post-processing.</summary>
internal sealed unsafe class BatchRenderer
{
    private const int GrainSlot = 1, ShadowSlot = 2;
    private const int FlushInterval = 16;                   // draw calls between two calls of Gpu.Flush
    // Seconds after which the time in shaders begins again at 0. A wave such as sin(time * 1.3) doesn't jump then if
    // its speed has one decimal place.
    private const double ShaderPeriod = 10 * Math.Tau;

    private static readonly Material s_transparentMaterial = new(Shader.Flat);
    private static readonly Vector4 s_unclipped = new(-1e9f, -1e9f, 1e9f, 1e9f);

    private readonly Mesh _screenQuad = new()
    {
        Vertices = [new(-1, -1, 0), new(-1, 1, 0), new(1, 1, 0), new(1, -1, 0)],
        Uv = [new(0, 0), new(0, 1), new(1, 1), new(1, 0)],
        Triangles = [0, 1, 2, 0, 2, 3]
    };
    private readonly InstanceBuffer _singleInstance = new();

    private readonly NearestLights _lamps = new();
    private (uint Source, uint Destination, bool WritesColor) _blendState;
    private bool _isGrainReady;

    public BatchRenderer() =>
        _singleInstance.Load([new() { X = Vector4.UnitX, Y = Vector4.UnitY, Z = Vector4.UnitZ, Tint = Vector4.One }]);

    private ShaderPrograms Programs { get; } = new();

    public ShadingQuality ShadingQuality { set => Programs.ShadingQuality = value; }

    public int Draws { get; private set; }
    public int Triangles { get; private set; }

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
            if (_isGrainReady || field is null) return field;
            _isGrainReady = true;
            field.Wrap = TextureWrap.Repeat;
            GpuTexture.UseFastFilter(field);
            return field;
        }
    }

    public void BeginFrame()
    {
        Draws = Triangles = 0;
        _blendState = default;
    }

    /// <summary>Compiles one of the shader programs that a stage may need at this quality.</summary>
    /// <returns>False if all of them are ready.</returns>
    public bool CompileNext(in QualityLevel quality)
    {
        Programs.ShadingQuality = quality.Shading;
        Programs.HasLamps = _lamps.Choose(default);
        return CompileShadows()
            || quality.HasPostProcessing && Programs.Compile(ProgramSource.Sharp)
            || quality.HasBlur && CompileBlur()
            || quality.WoolShells > 0 && CompileWool()
            || Programs.CompileNext();
    }

    private bool CompileShadows() =>
        Programs.Compile(ProgramSource.Depth)
        || Programs.Compile(ProgramSource.SkinnedDepth)
        || Programs.Compile(ProgramSource.FadingDepth);

    /// <remarks>
    /// On a wide screen, both programs for the blur are needed, because <see cref="DynamicResolution"/> can make the
    /// image narrower. Compiling one then would delay a frame.
    /// </remarks>
    private bool CompileBlur() =>
        Programs.Compile(ProgramSource.Blurred)
        || Programs.Compile(BlurFor(Display.Main.RenderingSize.X));

    private bool CompileWool() => Programs.Compile(ProgramSource.Wool) || Programs.Compile(ProgramSource.TexturedWool);

    public void Draw(VisibleSet view, in DrawSettings settings)
    {
        Gl.Enable(Gl.DepthTest);
        Programs.HasLamps = _lamps.Choose(settings.Eye);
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
                hasWool = false;
                current = null;
                appliedMaterial = null;
            }
            var renderer = batch.Renderer;
            var rig = (renderer as SkinnedRenderer)?.Rig;
            var shape = rig is not null ? Shape.Skin : (Shape)renderer.Facing;
            var program = Programs.Of(material, renderer.Block, shape, batch.IsFaded);
            if (!ReferenceEquals(program, current))
            {
                current = program;
                program.Use();
                if (program.PreparedFor != view.Number) SetUniforms(program, view, settings);
                appliedMaterial = null;
            }
            bool hasOwnValues = renderer.Block is not null || renderer.OwnTexture is not null;
            if (hasOwnValues || !ReferenceEquals(appliedMaterial, material))
            {
                program.ApplyMaterial(material, renderer.Block, renderer.OwnTexture);
                appliedMaterial = hasOwnValues ? null : material;
                SetBlending(material, batch.IsFaded);
            }
            if (program["clip"] >= 0)
            {
                var area = renderer.Clip is { } clip ? new Vector4(clip.Min, clip.XMax, clip.YMax) : s_unclipped;
                GpuProgram.Set(program["clip"], area);
            }
            Cull(material, batch.IsMirrored);
            if (rig is not null)
            {
                SetBones(program, rig);
                hasWool |= settings.WoolShells > 0 && HasWool(batch, settings);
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
                current = program;
                program.Use();
                GpuProgram.Set(program["viewProjection"], sunViewProjection);
                if (batch.IsFaded)
                    GpuProgram.Set(program["rows"], Programs.ShadingQuality == ShadingQuality.Low ? 1 : 3);
            }
            if (rig is not null) SetBones(program, rig);
            Submit(batch, view);
        }
    }

    /// <summary>Copies the image of a stage to an area of the current target.</summary>
    /// <remarks>Smooths edges, and applies blur, vignette and saturation.</remarks>
    public void Finish(GpuTarget source, Rect area, float blur, PostProfile? profile)
    {
        // Fractions of the image height. Between them, the blur is hardly a pixel wide, so edges are smoothed instead.
        const float blurBelow = 0.16f, blurAbove = 0.78f;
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
            int low = (int)(area.Y + area.Height * from);
            int high = (int)(area.Y + area.Height * to);
            Gl.Scissor((int)area.X, low, (int)area.Width, high - low);
            program.Use();
            GpuProgram.Set(program["texel"], new Vector2(1f / source.Width, 1f / source.Height));
            GpuProgram.Set(program["enlarged"], source.Width < (int)area.Width ? 1f : 0f);
            GpuProgram.Set(program["miniature"], blur);
            GpuProgram.Set(program["vignette"], profile?.Vignette ?? 1);
            GpuProgram.Set(program["saturation"], profile?.Saturation ?? 1);
            GpuProgram.Set(program["texture0"], 0);
            GpuMesh.Of(_screenQuad).Draw(0, _singleInstance.Id, 0, 1);
            Draws++;
        }
    }

    /// <remarks>In a wide image, the blur has more pixels, so it needs more samples to look smooth.</remarks>
    private static ProgramSource BlurFor(float width) =>
        width > 2000 ? ProgramSource.FinelyBlurred : ProgramSource.Blurred;

    /// <summary>Fills the current target with a texture, unless a transform moves or scales it.</summary>
    public void Fill(uint texture, Material material, in Matrix4x4 transform)
    {
        var program = Programs.Of(material, null, Shape.Solid);
        program.Use();
        program.PreparedFor = 0;                            // so that the next Draw sends the camera's matrix again
        GpuProgram.Set(program["viewProjection"], transform);
        GpuProgram.Set(program["clip"], s_unclipped);
        program.ApplyMaterial(material, null, null);
        Gpu.Bind(GpuProgram.MainSlot, texture);
        Gl.Disable(Gl.DepthTest);
        Gl.Disable(Gl.CullFaces);
        SetBlending(material);
        GpuMesh.Of(_screenQuad).Draw(0, _singleInstance.Id, 0, 1);
        Draws++;
    }

    public void DrawCopies(
        Mesh mesh,
        Material material,
        InstanceBuffer instances,
        int count,
        VisibleSet view,
        in DrawSettings settings)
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
                if ((batch.Renderer as SkinnedRenderer)?.Rig is not { } rig || !HasWool(batch, settings)) continue;
                if (ShaderPrograms.IsTextured(batch.Material, batch.Renderer.Block) != isTextured) continue;
                if (program is null)
                {
                    program = isTextured ? TexturedWool : Wool;
                    program.Use();
                    SetUniforms(program, view, settings);
                    SetBlending(s_transparentMaterial);
                }
                GpuProgram.Set(program["fuzz"], shell / (float)settings.WoolShells);
                program.ApplyMaterial(batch.Material, batch.Renderer.Block, null);
                Cull(batch.Material, batch.IsMirrored);
                SetBones(program, rig);
                Submit(batch, view);
            }
        }
    }

    private static bool HasWool(in Batch batch, in DrawSettings settings) =>
        batch.Material.Shader == Shader.Toy
        && !batch.Material.IsTransparent
        && batch.Distance <= settings.LowDetailDistance;

    private void Submit(in Batch batch, VisibleSet view)
    {
        Triangles += batch.Mesh.Draw(batch.Part, view.Instances, batch.First, batch.Count);
        Draws++;
    }

    // ---- Blending and culling ----

    private void SetBlending(Material material, bool isFaded = false)
    {
        Gl.DepthMask((byte)(material.IsTransparent ? 0 : 1));
        if (material.IsTransparent || isFaded) Gl.Enable(Gl.Blend);
        else Gl.Disable(Gl.Blend);

        var state = BlendStateOf(material, isFaded);
        if (state == _blendState) return;
        _blendState = state;
        byte mask = (byte)(state.WritesColor ? 1 : 0);
        Gl.ColorMask(mask, mask, mask, mask);
        // Alpha is blended separately. Otherwise, the image would be transparent where a transparent object is in front
        // of an opaque one.
        Gl.BlendFuncSeparate(state.Source, state.Destination, 1, Factor(10));
    }

    private static (uint Source, uint Destination, bool WritesColor) BlendStateOf(Material material, bool isFaded)
    {
        var values = material.Values;
        if (material.IsTransparent) return (Factor(values[2].Number.X), Factor(values[3].Number.X), true);
        // The drawn alpha, and one minus this alpha.
        if (isFaded) return (Factor(5), Factor(10), true);
        return (1, 0, material.Shader != Shader.OutlineMask);
    }

    /// <summary>Converts a blend factor from a content file to the same factor of the graphics API.</summary>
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
        Gl.Enable(Gl.CullFaces);
        // Hide the back faces of objects, or the front faces of outlines. Mirroring an object swaps them. OpenGL's
        // front faces are counterclockwise, and those of the content are clockwise.
        Gl.CullFace(isMirrored == (material.Shader == Shader.OutlineFill) ? Gl.Front : Gl.Back);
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
        GpuProgram.Set(program["lampPlaces"], _lamps.Positions);
        GpuProgram.Set(program["lampColours"], _lamps.Colors);
        GpuProgram.Set(program["hazeColour"], settings.Light.Haze);
        GpuProgram.Set(program["hazeRange"], settings.Light.HazeRange);
        // Without shadows, a matrix of zeros makes all positions read the middle of a white texture, so they are lit.
        GpuProgram.Set(program["sun"], settings.Shadows?.SunViewProjection ?? default);
        GpuProgram.Set(program["grainMap"], GrainSlot);
        GpuProgram.Set(program["shadowMap"], ShadowSlot);
        Gpu.Bind(GrainSlot, GpuTexture.Get(Grain));
        Gpu.Bind(ShadowSlot, settings.Shadows?.Map ?? Gpu.White);
    }
}
