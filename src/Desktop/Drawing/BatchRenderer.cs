using Raylib_cs;

namespace Desktop.Drawing;

/// <summary>What a view's things are drawn with: where they are seen from, and the light on them.</summary>
/// <param name="Pixel">How large one is at a distance of 1.</param>
/// <param name="LowDetailDistance">So far away that creatures fill but a small part of the picture: nobody sees single hairs.</param>
internal readonly record struct DrawSettings(Matrix4x4 ViewProjection, Vector3 Eye, Vector3 Right, Vector3 Up, float Pixel, Daylight Light, Shadows? Shadows, int WoolShells, float LowDetailDistance, SightCutout? Cutout = null);

/// <summary>Draws what a view has gathered.</summary>
internal sealed class BatchRenderer
{
    private const int GrainSlot = 1, ShadowSlot = 2, AddFunction = 0x8006;
    private const int Bundle = 16;                           // draws that the card is sent at once

    private static readonly Material clear = new(Shader.Flat);
    private static readonly Vector4 Unclipped = new(-1e9f, -1e9f, 1e9f, 1e9f);

    private readonly Mesh sheet = new() { Vertices = [new(-1, -1, 0), new(-1, 1, 0), new(1, 1, 0), new(1, -1, 0)], Uv = [new(0, 0), new(0, 1), new(1, 1), new(1, 0)], Triangles = [0, 1, 2, 0, 2, 3] };
    private readonly InstanceBuffer one = new();

    private readonly Lamps lamps = new();
    private (int Source, int Destination, bool IsSeen) mixed;
    private bool isGrainReady;

    private ShaderPrograms Programs { get; } = new();

    public ShadingQuality PixelWork { set => Programs.PixelWork = value; }

    public int Draws { get; private set; }
    public int Triangles { get; private set; }

    public BatchRenderer() => one.Load([new() { X = new(1, 0, 0, 0), Y = new(0, 1, 0, 0), Z = new(0, 0, 1, 0), Tint = Vector4.One }]);

    // Each is made when it is first needed: the first picture of all comes the sooner.
    private GpuProgram Depth => field ??= new("toy", "depth", ["DEPTH"]);
    private GpuProgram OpenDepth => field ??= new("toy", "depth", ["DEPTH", "OPEN"]);
    private GpuProgram SkinnedDepth => field ??= new("toy", "depth", ["DEPTH", "SKINNED"]);
    private GpuProgram Wool => field ??= new("toy", "toy", ["SKINNED", "WOOL", "LAMPS"], Shader.Toy);
    private GpuProgram PaintedWool => field ??= new("toy", "toy", ["SKINNED", "WOOL", "PAINTED", "LAMPS"], Shader.Toy);
    private GpuProgram SharpFinish => field ??= new("post", "post", []);
    private GpuProgram SoftFinish => field ??= new("post", "post", ["SOFT"]);

    private Texture? Grain
    {
        get
        {
            field ??= Resources.Load<Texture>("Textures/Grain");
            if (isGrainReady || field is null) return field;
            isGrainReady = true;
            field.Wrap = TextureWrap.Repeat;
            GpuTexture.SetPattern(field);
            return field;
        }
    }

    public void BeginFrame()
    {
        Draws = Triangles = 0;
        mixed = default;
    }

    public void Draw(VisibleSet view, in DrawSettings setting)
    {
        Rlgl.EnableDepthTest();
        Programs.HasLamps = lamps.Choose(setting.Eye);
        GpuProgram? current = null;
        Material? taken = null;
        bool hasWool = false;
        int sent = Draws;
        foreach (ref readonly var batch in view.Batches)
        {
            if (Draws - sent >= Bundle)
            {
                sent = Draws;
                Gpu.Send();
            }
            var material = batch.Material;
            // Loose wool lies on all that is solid, and below what is clear.
            if (hasWool && material.Queue > 2050)
            {
                DrawWool(view, setting);
                (hasWool, current, taken) = (false, null, null);
            }
            var skin = batch.Renderer as SkinnedRenderer;
            var program = Programs.Of(material, batch.Renderer.Block, skin?.Rig is not null ? Shape.Skin : (Shape)batch.Renderer.Facing, batch.IsOpen);
            if (!ReferenceEquals(program, current))
            {
                (current = program).Use();
                if (program.PreparedFor != view.Number) Prepare(program, view, setting);
                taken = null;
            }
            if (!ReferenceEquals(taken, material) || batch.Renderer.Block is not null || batch.Renderer.OwnTexture is not null)
            {
                program.ApplyMaterial(material, batch.Renderer.Block, batch.Renderer.OwnTexture);
                taken = batch.Renderer.Block is null && batch.Renderer.OwnTexture is null ? material : null;
                Mix(material, program, batch.IsOpen);
            }
            if (program["clip"] >= 0) GpuProgram.Set(program["clip"], batch.Renderer.Clip is { } clip ? new Vector4(clip.Min, clip.XMax, clip.YMax) : Unclipped);
            Cull(material, batch.IsMirrored);
            if (skin?.Rig is { } rig)
            {
                Pose(program, rig);
                hasWool |= setting.WoolShells > 0 && material.Shader == Shader.Toy && !material.IsTransparent && batch.Far <= setting.LowDetailDistance;
            }
            if (batch.IsOpen && !material.IsTransparent && Programs.PixelWork != ShadingQuality.Low)
            {
                // Only what is nearest of it mixes with what lies behind, whichever of its triangles come first. Slow machines are spared that.
                Rlgl.ColorMask(false, false, false, false);
                Submit(batch, view);
                Rlgl.ColorMask(true, true, true, true);
            }
            Submit(batch, view);
        }
        if (hasWool) DrawWool(view, setting);
        Rlgl.EnableDepthMask();
        Rlgl.ColorMask(true, true, true, true);
    }

    /// <summary>Depth alone, into the current target.</summary>
    public void DrawShadows(VisibleSet view, in Matrix4x4 sun)
    {
        Rlgl.EnableDepthTest();
        Rlgl.EnableDepthMask();
        Rlgl.DisableColorBlend();
        Rlgl.DisableBackfaceCulling();
        GpuProgram? current = null;
        foreach (ref readonly var batch in view.Batches)
        {
            var rig = (batch.Renderer as SkinnedRenderer)?.Rig;
            var program = rig is not null ? SkinnedDepth : batch.IsOpen ? OpenDepth : Depth;
            if (!ReferenceEquals(program, current))
            {
                (current = program).Use();
                GpuProgram.Set(program["viewProjection"], sun);
                if (batch.IsOpen) GpuProgram.Set(program["rows"], Programs.PixelWork == ShadingQuality.Low ? 1 : 3);
            }
            if (rig is not null) Pose(program, rig);
            Submit(batch, view);
        }
    }

    /// <summary>The last touch to the picture of a place, which then lies in that area of the current target.</summary>
    public void Finish(GpuTarget picture, Rect area, float softness, PostProfile? profile)
    {
        const float front = 0.22f, back = 0.7f;              // between them all is sharp, and takes half the work
        Rlgl.DisableDepthTest();
        Rlgl.DisableBackfaceCulling();
        Rlgl.DisableColorBlend();
        Rlgl.EnableScissorTest();
        Gpu.Bind(0, picture.Color);
        if (softness <= 0) Band(SharpFinish, 0, 1);
        else
        {
            Band(SoftFinish, 0, front);
            Band(SharpFinish, front, back);
            Band(SoftFinish, back, 1);
        }
        Rlgl.DisableScissorTest();

        void Band(GpuProgram finish, float from, float to)
        {
            int low = (int)(area.Y + area.Height * from), high = (int)(area.Y + area.Height * to);
            Rlgl.Scissor((int)area.X, low, (int)area.Width, high - low);
            finish.Use();
            GpuProgram.Set(finish["texel"], new Vector2(1f / picture.Width, 1f / picture.Height));
            GpuProgram.Set(finish["miniature"], softness);
            GpuProgram.Set(finish["vignette"], profile?.Vignette ?? 1);
            GpuProgram.Set(finish["saturation"], profile?.Saturation ?? 1);
            GpuProgram.Set(finish["texture0"], 0);
            GpuMesh.Of(sheet).Draw(0, one.Id, 0, 1);
            Draws++;
        }
    }

    /// <summary>Fills the current target with a picture.</summary>
    public void Fill(uint picture, Material with, in Matrix4x4 place)
    {
        var program = Programs.Of(with, null, Shape.Solid);
        program.Use();
        program.PreparedFor = 0;
        GpuProgram.Set(program["viewProjection"], place);
        GpuProgram.Set(program["clip"], Unclipped);
        program.ApplyMaterial(with, null, null);
        Gpu.Bind(GpuProgram.MainSlot, picture);
        Rlgl.DisableDepthTest();
        Rlgl.DisableBackfaceCulling();
        Mix(with, program);
        GpuMesh.Of(sheet).Draw(0, one.Id, 0, 1);
        Draws++;
    }

    public void DrawCopies(Mesh mesh, Material material, InstanceBuffer places, int count, VisibleSet view, in DrawSettings setting)
    {
        var program = Programs.Of(material, null, Shape.Solid);
        program.Use();
        if (program.PreparedFor != view.Number) Prepare(program, view, setting);
        program.ApplyMaterial(material, null, null);
        Mix(material, program);
        Cull(material, isMirrored: false);
        Rlgl.EnableDepthTest();
        Triangles += GpuMesh.Of(mesh).Draw(-1, places.Id, 0, count);
        Draws++;
    }

    private void DrawWool(VisibleSet view, in DrawSettings setting)
    {
        DrawWool(isPainted: false, view, setting);
        DrawWool(isPainted: true, view, setting);
        Rlgl.EnableDepthMask();
    }

    private void DrawWool(bool isPainted, VisibleSet view, in DrawSettings setting)
    {
        GpuProgram? program = null;
        for (int shell = 1; shell <= setting.WoolShells; shell++)
        {
            foreach (ref readonly var batch in view.Batches)
            {
                if ((batch.Renderer as SkinnedRenderer)?.Rig is not { } rig || batch.Material.Shader != Shader.Toy || batch.Material.IsTransparent) continue;
                if (ShaderPrograms.IsPainted(batch.Material, batch.Renderer.Block) != isPainted) continue;
                if (batch.Far > setting.LowDetailDistance) continue;
                if (program is null)
                {
                    program = isPainted ? PaintedWool : Wool;
                    program.Use();
                    Prepare(program, view, setting);
                    Mix(clear, program);
                }
                GpuProgram.Set(program["fuzz"], shell / (float)setting.WoolShells);
                program.ApplyMaterial(batch.Material, batch.Renderer.Block, null);
                Cull(batch.Material, batch.IsMirrored);
                Pose(program, rig);
                Submit(batch, view);
            }
        }
    }

    private void Submit(in Batch batch, VisibleSet view)
    {
        Triangles += batch.Mesh.Draw(batch.Part, view.Instances, batch.First, batch.Count);
        Draws++;
    }

    // ---- How it is mixed with what is there ----

    private void Mix(Material material, GpuProgram program, bool isOpen = false)
    {
        var (source, destination, isSeen) = material.IsTransparent
            ? (Factor(material.Values[2].Number.X), Factor(material.Values[3].Number.X), true) : isOpen ? (Factor(5), Factor(10), true) : (1, 0, material.Shader != Shader.OutlineMask);
        if (material.IsTransparent)
        {
            Rlgl.DisableDepthMask();
            Rlgl.EnableColorBlend();
        }
        else
        {
            Rlgl.EnableDepthMask();
            if (isOpen) Rlgl.EnableColorBlend();
            else Rlgl.DisableColorBlend();
        }
        if (mixed == (source, destination, isSeen)) return;
        mixed = (source, destination, isSeen);
        Rlgl.ColorMask(isSeen, isSeen, isSeen, isSeen);
        // Alpha adds up by itself: what is drawn over something solid must not make a hole in the picture.
        Rlgl.SetBlendFactorsSeparate(source, destination, 1, Factor(10), AddFunction, AddFunction);
        Rlgl.SetBlendMode(BlendMode.CustomSeparate);
        program.Use();                                       // the library has ended a batch of its own, and with it our program
    }

    /// <summary>The numbers that content uses for zero, one, the colours and the alphas.</summary>
    private static int Factor(float stored) => (int)stored switch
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
            Rlgl.DisableBackfaceCulling();
            return;
        }
        // Our front is clockwise, the card's is not: its front faces go. Of an outline only what faces away is seen.
        Rlgl.EnableBackfaceCulling();
        Rlgl.SetCullFace(isMirrored == (material.Shader == Shader.OutlineFill) ? 0 : 1);
    }

    private static void Pose(GpuProgram program, Rig rig)
    {
        if (program.Pose == (rig, Gpu.Frame)) return;
        program.Pose = (rig, Gpu.Frame);
        GpuProgram.Set(program["bones"], rig.Pose(Gpu.Frame));
    }

    // ---- Programs ----

    private void Prepare(GpuProgram program, VisibleSet view, in DrawSettings setting)
    {
        program.PreparedFor = view.Number;
        GpuProgram.Set(program["viewProjection"], setting.ViewProjection);
        GpuProgram.Set(program["time"], (float)(Clock.Time % 1000));
        GpuProgram.Set(program["eye"], setting.Eye);
        GpuProgram.Set(program["right"], setting.Right);
        GpuProgram.Set(program["up"], setting.Up);
        if (setting.Cutout is { } hole) GpuProgram.Set(program["peephole"], new Vector4(hole.Center - hole.Eye, hole.Radius));
        if (program["grainMap"] < 0) return;
        GpuProgram.Set(program["pixel"], setting.Pixel * (Grain?.Width ?? 1));
        GpuProgram.Set(program["sunWay"], setting.Light.SunDirection);
        GpuProgram.Set(program["sunColour"], setting.Light.Sun);
        GpuProgram.Set(program["skyColour"], setting.Light.Sky);
        GpuProgram.Set(program["groundColour"], setting.Light.Ground);
        GpuProgram.Set(program["lampPlaces"], lamps.Positions);
        GpuProgram.Set(program["lampColours"], lamps.Colors);
        GpuProgram.Set(program["hazeColour"], setting.Light.Haze);
        GpuProgram.Set(program["hazeRange"], setting.Light.HazeRange);
        GpuProgram.Set(program["sun"], setting.Shadows?.Sun ?? default);         // without shadows all lies in the middle of a white map
        GpuProgram.Set(program["grainMap"], GrainSlot);
        GpuProgram.Set(program["shadowMap"], ShadowSlot);
        Gpu.Bind(GrainSlot, GpuTexture.Get(Grain));
        Gpu.Bind(ShadowSlot, setting.Shadows?.Map ?? Rlgl.GetTextureIdDefault());
    }
}
