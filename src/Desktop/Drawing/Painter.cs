using Raylib_cs;

namespace Desktop.Drawing;

/// <summary>How much a picture may cost.</summary>
internal readonly record struct Detail(int WoolShells, int ShadowSize, bool HasPost, float Resolution)
{
    /// <summary>By the name of the engine's quality level.</summary>
    public static Detail Of(string level) => level switch
    {
        "Low" => new(0, 1024, false, 1),
        "Medium" => new(0, 2048, true, 1),
        _ => new(2, 2048, true, 1)
    };
}

/// <summary>
/// Draws what the cameras see. Still things throw their shadows into a map that is made anew only when the view has moved; the others have
/// a map of their own, each frame.
/// </summary>
internal sealed unsafe class Painter : IDisposable
{
    private const int MaxBones = 40, GrainSlot = 9, StillSlot = 10, MovingSlot = 11;
    private const float ShadowMargin = 3;                    // metres that the view may move before still shadows are drawn anew

    private sealed record Programs(GpuProgram Still, GpuProgram Skinned);

    private struct Item
    {
        public Renderer Renderer;
        public Mesh Mesh;
        public Material Material;
        public Matrix4x4 Place;
        public ulong Order;
        public bool IsSkinned;
        public int Part;                                     // of the mesh; -1 for all of it
    }

    private readonly Dictionary<string, Programs> programs = [];
    private readonly Dictionary<Mesh, GpuMesh> meshes = [];
    private readonly Dictionary<(Material, PropertyBlock?, GpuProgram), MaterialValues> materials = [];
    private readonly GpuTextures textures = new();
    private readonly GpuProgram post = new("post"), depth = new("toy", "depth", []), skinnedDepth = new("toy", "depth", ["SKINNED"]);
    private readonly Texture? grain = LoadGrain();
    private readonly Matrix4x4[] pose = new Matrix4x4[MaxBones];
    private readonly List<Mesh> goneMeshes = [];

    private Item[] items = new Item[1024];
    private ulong[] orders = new ulong[1024];
    private int[] places = new int[1024];
    private Matrix4x4[] matrices = new Matrix4x4[1024];
    private uint matrixBuffer;
    private int matrixRoom, count, frame;

    private GpuTarget? canvas, stillShadows, movingShadows;
    private Matrix4x4 stillSun = Matrix4x4.Identity, movingSun = Matrix4x4.Identity;
    private (Vector3 Center, Vector3 Way, int Still)? stillFor;
    private readonly GpuMesh sheet = new(new Mesh { Vertices = [new(-1, -1, 0), new(-1, 3, 0), new(3, -1, 0)], Triangles = [0, 1, 2] });

    public Detail Detail { get; set; } = Detail.Of("High");
    public int Draws { get; private set; }
    public int Triangles { get; private set; }

    private static Texture? LoadGrain()
    {
        var grain = Resources.Load<Texture>("Textures/Grain");
        if (grain != null) grain!.Wrap = TextureWrap.Repeat;
        return grain;
    }

    // ---- A frame ----

    public void Draw(int width, int height)
    {
        frame++;
        Draws = Triangles = 0;
        Rlgl.DrawRenderBatchActive();
        Rlgl.DisableFramebuffer();
        Rlgl.Viewport(0, 0, width, height);
        Camera.SortByDepth();
        for (int i = 0; i < Camera.All.Count; i++)
            if (Camera.All[i] is { } camera && (camera.Target == null || camera.Target is { IsGone: false })) Draw(camera, width, height);
        DrawOverlay(width, height);
        if (frame % 600 == 0) DropUnused();
        Restore(width, height);
    }

    /// <summary>What lies over all cameras, in pixels.</summary>
    private void DrawOverlay(int width, int height)
    {
        var toScreen = Matrix4x4.CreateScale(2f / width, 2f / height, 1 / 4000f) * Matrix4x4.CreateTranslation(-1, -1, 0);
        Collect(null, toScreen);
        if (count == 0) return;
        Begin(null, new Rect(0, 0, width, height));
        DrawItems(null, null, toScreen, hasShadows: false);
    }

    /// <summary>Out of the order of frames, into the camera's own target.</summary>
    public void DrawNow(Camera camera)
    {
        if (camera.Target is not { } target) return;
        Draw(camera, target.Width, target.Height);
        Restore(Raylib.GetRenderWidth(), Raylib.GetRenderHeight());
    }

    private void Draw(Camera camera, int width, int height)
    {
        var target = camera.Target is { } texture && texture != null ? textures.Get(texture, frame) : null;
        var area = camera.PixelRect;
        bool isPlace = !camera.Orthographic;
        var mood = isPlace ? Mood.Current : null;
        var viewProjection = ViewProjection(camera);

        Collect(camera, viewProjection);
        bool hasShadows = isPlace && DrawShadows(camera, mood);
        if (isPlace) Collect(camera, viewProjection);        // the shadows used the same lists

        bool hasPost = isPlace && Detail.HasPost && camera.Clear == ClearMode.Color;
        if (hasPost) Canvas((int)(area.Width * Detail.Resolution), (int)(area.Height * Detail.Resolution)).Begin();
        else Begin(target, area);

        if (camera.Clear == ClearMode.Color)
        {
            Color32 background = mood is not null ? mood.Haze : camera.Background;
            Rlgl.ClearColor(background.R, background.G, background.B, 255);
            ClearWithin(area, hasPost);
        }
        else if (camera.Clear == ClearMode.Depth)
        {
            Rlgl.ColorMask(false, false, false, false);
            ClearWithin(area, hasPost);
            Rlgl.ColorMask(true, true, true, true);
        }
        DrawItems(camera, mood, viewProjection, hasShadows);

        if (!hasPost) return;
        Begin(target, area);
        Finish(mood);
    }

    private static void ClearWithin(Rect area, bool isWhole)
    {
        Rlgl.EnableDepthMask();
        if (!isWhole)
        {
            Rlgl.EnableScissorTest();
            Rlgl.Scissor((int)area.X, (int)area.Y, (int)area.Width, (int)area.Height);
        }
        Rlgl.ClearScreenBuffers();
        Rlgl.DisableScissorTest();
    }

    private static void Begin(GpuTarget? target, Rect area)
    {
        if (target is null) Rlgl.DisableFramebuffer();
        else target.Begin();
        Rlgl.Viewport((int)area.X, (int)area.Y, (int)area.Width, (int)area.Height);
    }

    private GpuTarget Canvas(int width, int height)
    {
        if (canvas is not null && (canvas.Width, canvas.Height) == (width, height)) return canvas;
        canvas?.Dispose();
        return canvas = new GpuTarget(Math.Max(1, width), Math.Max(1, height));
    }

    private void Finish(Mood? mood)
    {
        Rlgl.DisableDepthTest();
        Rlgl.DisableColorBlend();
        post.Use();
        GpuProgram.Set(post["texel"], new Vector2(1f / canvas!.Width, 1f / canvas.Height));
        GpuProgram.Set(post["miniature"], mood?.Miniature ?? 0);
        Rlgl.ActiveTextureSlot(0);
        Rlgl.EnableTexture(canvas.Color);
        GpuProgram.Set(post["texture0"], 0);
        ReserveMatrices(1);
        sheet.Draw(matrixBuffer, 0, 1);
        Rlgl.EnableColorBlend();
        Draws++;
    }

    // What the drawing library itself expects to find.
    private static void Restore(int width, int height)
    {
        Rlgl.DisableVertexArray();
        Rlgl.DisableShader();
        Rlgl.DisableFramebuffer();
        Rlgl.Viewport(0, 0, width, height);
        Rlgl.ActiveTextureSlot(0);
        Rlgl.DisableTexture();
        Rlgl.DisableDepthTest();
        Rlgl.EnableDepthMask();
        Rlgl.SetCullFace(1);
        Rlgl.DisableBackfaceCulling();
        Rlgl.SetBlendMode(BlendMode.Alpha);
    }

    // ---- What is seen ----

    private static Matrix4x4 ViewProjection(Camera camera)
    {
        // The turn alone: a camera's size must not stretch the world.
        var view = Matrix4x4.CreateTranslation(-camera.Transform.Position) * Matrix4x4.CreateFromQuaternion(Quaternion.Conjugate(camera.Transform.Rotation));
        float near = camera.Near, far = camera.Far;
        if (camera.Orthographic)
        {
            float half = camera.OrthographicSize;
            near = Math.Min(near, 0);                        // its plane itself is seen
            return view * new Matrix4x4(1 / (half * camera.Aspect), 0, 0, 0, 0, 1 / half, 0, 0, 0, 0, 2 / (far - near), 0, 0, 0, -(far + near) / (far - near), 1);
        }
        float slope = 1 / MathF.Tan(camera.FieldOfView / 2 * Maths.ToRadians);
        return view * new Matrix4x4(slope / camera.Aspect, 0, 0, 0, 0, slope, 0, 0, 0, 0, (far + near) / (far - near), 1, 0, 0, -2 * far * near / (far - near), 0);
    }

    private void Collect(Camera? camera, in Matrix4x4 viewProjection, bool onlyShadows = false, bool still = false)
    {
        count = 0;
        var frustum = new Frustum(viewProjection);
        var eye = camera?.Transform.Position ?? Vector3.Zero;
        var way = camera?.Transform.Forward ?? Vector3.UnitZ;
        var all = Renderer.All;
        for (int i = 0; i < all.Count; i++)
        {
            var renderer = all[i];
            if (renderer.IsOverlay != camera is null || camera?.CullingMask.Has(renderer.Object.Layer) == false || renderer.DrawnMesh is not { } mesh || mesh.Triangles.Length == 0) continue;
            bool isSkinned = renderer is SkinnedRenderer;
            var bounds = renderer.WorldBounds;
            if (isSkinned) bounds.Size += new Vector3(0.6f);     // limbs reach out of the box at rest
            if (!frustum.Sees(bounds)) continue;
            if (onlyShadows && renderer.Object.IsStatic != still) continue;
            var shared = renderer.SharedMaterials;
            for (int m = 0; m < shared.Length; m++)
            {
                var material = shared[m];
                if (material is null || onlyShadows && (material.IsTransparent || material.Shader != Shader.Toy)) continue;
                if (count == items.Length) Grow();
                float far = camera is null or { Orthographic: true } ? Vector3.Dot(renderer.Transform.Position - eye, way) : Vector3.Distance(bounds.Center, eye);
                items[count] = new Item
                {
                    Renderer = renderer, Mesh = mesh, Material = material, IsSkinned = isSkinned,
                    Place = isSkinned ? Matrix4x4.Identity : renderer.Transform.LocalToWorld, Order = OrderOf(renderer, material, mesh, far, i, m),
                    Part = m < mesh.PartEnds.Length ? m : -1
                };
                orders[count] = items[count].Order;
                places[count] = count++;
            }
        }
        Array.Sort(orders, places, 0, count);
    }

    /// <summary>Opaque things by what they are made of, so that equal ones are drawn at once; transparent ones by layer, order and distance, each with its parts one after the other.</summary>
    private static ulong OrderOf(Renderer renderer, Material material, Mesh mesh, float far, int place, int part)
    {
        if (!material.IsTransparent) return (ulong)(material.Queue & 0xFFF) << 48 | (ulong)(material.Id & 0xFFFFFF) << 24 | (uint)(mesh.Id & 0xFFFFFF);
        const uint farthest = (1 << 22) - 1;
        uint depth = farthest - (uint)Math.Clamp((far + 2000) * 1000d, 0, farthest);
        return 1ul << 63 | (ulong)((renderer.SortingLayer + 128) & 0xFF) << 55 | (ulong)((renderer.SortingOrder + 0x8000) & 0xFFFF) << 39
            | (ulong)depth << 17 | (ulong)(uint)(place & 0xFF) << 9 | (uint)(part & 0x1FF);
    }

    private void Grow()
    {
        int room = items.Length * 2;
        Array.Resize(ref items, room);
        Array.Resize(ref orders, room);
        Array.Resize(ref places, room);
        Array.Resize(ref matrices, room);
    }

    // ---- Drawing them ----

    private void DrawItems(Camera? camera, Mood? mood, in Matrix4x4 viewProjection, bool hasShadows)
    {
        for (int i = 0; i < count; i++) matrices[i] = items[places[i]].Place;
        ReserveMatrices(count);
        Rlgl.EnableDepthTest();
        Rlgl.EnableColorBlend();
        Rlgl.EnableBackfaceCulling();
        GpuProgram? current = null;
        for (int i = 0; i < count;)
        {
            ref var item = ref items[places[i]];
            int next = i + 1;
            if (!item.IsSkinned && !item.Material.IsTransparent && item.Renderer.Block is null)
                while (next < count && IsAlike(item, items[places[next]])) next++;

            var program = ProgramOf(item.Material.Shader, item.IsSkinned);
            if (!ReferenceEquals(program, current))
            {
                (current = program).Use();
                SetScene(program, camera, mood, viewProjection, hasShadows);
            }
            var values = ValuesOf(item.Material, item.Renderer.Block, program);
            values.Apply(textures, frame);
            SetClip(program, item.Renderer.Clip);
            if (values.IsTransparent)
            {
                Rlgl.DisableDepthMask();
                Rlgl.SetBlendFactors(values.SourceBlend, values.DestinationBlend, 0x8006);
                Rlgl.SetBlendMode(BlendMode.Custom);
            }
            else
            {
                Rlgl.EnableDepthMask();
                Rlgl.SetBlendMode(BlendMode.Alpha);
            }
            program.Use();                                   // another way of blending ends the library's own batch, and with it our program
            bool isFlat = item.Material.Shader != Shader.Toy;
            if (item.Material.Shader == Shader.OutlineFill) Cull(0);
            else if (isFlat) Rlgl.DisableBackfaceCulling();
            else Cull(1);
            if (item.IsSkinned) SetPose(program, (SkinnedRenderer)item.Renderer);
            var mesh = MeshOf(item.Mesh);
            Submit(mesh, i, next - i, item.Part);
            if (item.IsSkinned && !isFlat && !values.IsTransparent) DrawWool(program, mesh, i);
            i = next;
        }
        Rlgl.EnableDepthMask();

        // Our front is clockwise, the library's names are for the other way round.
        static void Cull(int face)
        {
            Rlgl.EnableBackfaceCulling();
            Rlgl.SetCullFace(face == 1 ? 0 : 1);
        }
    }

    private void DrawWool(GpuProgram program, GpuMesh mesh, int place)
    {
        Rlgl.DisableDepthMask();
        for (int shell = 1; shell <= Detail.WoolShells; shell++)
        {
            GpuProgram.Set(program["fuzz"], shell / (float)Detail.WoolShells);
            Submit(mesh, place, 1);
        }
        GpuProgram.Set(program["fuzz"], 0f);
        Rlgl.EnableDepthMask();
    }

    private void Submit(GpuMesh mesh, int first, int copies, int part = -1)
    {
        mesh.Draw(matrixBuffer, first, copies, part);
        Draws++;
        Triangles += mesh.Triangles * copies;
    }

    private static bool IsAlike(in Item a, in Item b) => ReferenceEquals(a.Mesh, b.Mesh) && a.Part == b.Part && ReferenceEquals(a.Material, b.Material) && b.Renderer.Block is null && !b.IsSkinned;

    private void SetScene(GpuProgram program, Camera? camera, Mood? mood, in Matrix4x4 viewProjection, bool hasShadows)
    {
        GpuProgram.Set(program["viewProjection"], viewProjection);
        GpuProgram.Set(program["time"], (float)(Clock.Time % 1000));
        if (program["grainMap"] < 0) return;
        Vector3 way = (mood?.SunWay ?? new(-0.6f, 1, -0.75f)).Normalized();
        GpuProgram.Set(program["eye"], camera?.Transform.Position ?? Vector3.Zero);
        GpuProgram.Set(program["sunWay"], way);
        GpuProgram.Set(program["sunColour"], Linear(mood?.Sun ?? new Color32(255, 240, 210, 255)) * (mood?.SunPower ?? 0.88f));
        GpuProgram.Set(program["skyColour"], Linear(mood?.Sky ?? new Color32(196, 198, 238, 255)) * (mood?.SkyPower ?? 0.76f));
        GpuProgram.Set(program["groundColour"], Linear(mood?.Ground ?? new Color32(199, 154, 130, 255)) * (mood?.SkyPower ?? 0.76f));
        GpuProgram.Set(program["hazeColour"], Linear(mood?.Haze ?? Color.White));
        GpuProgram.Set(program["hazeRange"], mood?.HazeRange ?? new(1e5f, 2e5f));
        GpuProgram.Set(program["fuzz"], 0f);
        GpuProgram.Set(program["hasShadows"], hasShadows ? 1 : 0);
        GpuProgram.Set(program["stillSun"], stillSun);
        GpuProgram.Set(program["movingSun"], movingSun);
        Bind(program["grainMap"], GrainSlot, textures.Get(grain, frame));
        Bind(program["stillShadows"], StillSlot, stillShadows?.Depth ?? textures.White);
        Bind(program["movingShadows"], MovingSlot, movingShadows?.Depth ?? textures.White);

        static void Bind(int place, int slot, uint texture)
        {
            Rlgl.ActiveTextureSlot(slot);
            Rlgl.EnableTexture(texture);
            GpuProgram.Set(place, slot);
        }
        static Vector3 Linear(Color c) => new(MathF.Pow(c.R, 2.2f), MathF.Pow(c.G, 2.2f), MathF.Pow(c.B, 2.2f));
    }

    private static void SetClip(GpuProgram program, Rect? clip) =>
        GpuProgram.Set(program["clip"], clip is { } c ? new Vector4(c.XMin, c.YMin, c.XMax, c.YMax) : new(-1e9f, -1e9f, 1e9f, 1e9f));

    private void SetPose(GpuProgram program, SkinnedRenderer renderer)
    {
        int bones = renderer.Pose(pose);
        GpuProgram.Set(program["bones"], pose.AsSpan(0, bones));
    }

    private void ReserveMatrices(int needed)
    {
        if (needed > matrixRoom)
        {
            if (matrixBuffer != 0) Rlgl.UnloadVertexBuffer(matrixBuffer);
            matrixRoom = Math.Max(1024, needed * 2);
            matrixBuffer = Rlgl.LoadVertexBuffer(null, matrixRoom * sizeof(Matrix4x4), true);
        }
        if (needed > 0)
            fixed (Matrix4x4* first = matrices) Rlgl.UpdateVertexBuffer(matrixBuffer, first, needed * sizeof(Matrix4x4), 0);
    }

    // ---- Shadows ----

    private bool DrawShadows(Camera camera, Mood? mood)
    {
        if (mood is null || Detail.ShadowSize == 0) return false;
        stillShadows ??= new GpuTarget(Detail.ShadowSize, Detail.ShadowSize, hasColor: false);
        movingShadows ??= new GpuTarget(Detail.ShadowSize / 2, Detail.ShadowSize / 2, hasColor: false);
        var way = mood.SunWay.Normalized();
        var center = Watched(camera);
        int still = CountStill();
        if (stillFor is not { } last || Vector3.Distance(last.Center, center) > ShadowMargin || last.Way != way || last.Still != still)
        {
            stillFor = (center, way, still);
            stillSun = SunView(center, way, mood.Reach + ShadowMargin);
            DrawShadowMap(stillShadows, camera, stillSun, still: true);
        }
        movingSun = SunView(center, way, mood.Reach);
        DrawShadowMap(movingShadows, camera, movingSun, still: false);
        return true;
    }

    /// <summary>Where the middle of the view meets the ground.</summary>
    private static Vector3 Watched(Camera camera)
    {
        var ray = new Ray(camera.Transform.Position, camera.Transform.Forward);
        return ray.Meets(new Plane(Vector3.UnitY, 0), out float far) && far < 200 ? ray.At(far) : ray.At(16);
    }

    // Things that come, go or are moved by code change this number; counting is cheaper than a message from each.
    private static int CountStill()
    {
        var sum = new HashCode();
        var all = Renderer.All;
        for (int i = 0; i < all.Count; i++)
            if (all[i].Object.IsStatic) sum.Add(all[i].Id + all[i].Transform.Version * 31);
        return sum.ToHashCode();
    }

    private static Matrix4x4 SunView(Vector3 center, Vector3 way, float reach)
    {
        var turn = Quaternion.Conjugate(Maths.Look(-way));
        return Matrix4x4.CreateTranslation(-(center + way * 40)) * Matrix4x4.CreateFromQuaternion(turn)
            * new Matrix4x4(1 / reach, 0, 0, 0, 0, 1 / reach, 0, 0, 0, 0, 2 / 80f, 0, 0, 0, -1, 1);
    }

    private void DrawShadowMap(GpuTarget map, Camera camera, in Matrix4x4 sun, bool still)
    {
        Collect(camera, sun, onlyShadows: true, still);
        map.Begin();
        Rlgl.EnableDepthTest();
        Rlgl.EnableDepthMask();
        Rlgl.ClearScreenBuffers();
        Rlgl.DisableColorBlend();
        Rlgl.DisableBackfaceCulling();
        for (int i = 0; i < count; i++) matrices[i] = items[places[i]].Place;
        ReserveMatrices(count);
        GpuProgram? current = null;
        for (int i = 0; i < count;)
        {
            ref var item = ref items[places[i]];
            int next = i + 1;
            if (!item.IsSkinned)
                while (next < count && ReferenceEquals(item.Mesh, items[places[next]].Mesh) && !items[places[next]].IsSkinned) next++;
            var program = item.IsSkinned ? skinnedDepth : depth;
            if (!ReferenceEquals(program, current))
            {
                (current = program).Use();
                GpuProgram.Set(program["viewProjection"], sun);
                GpuProgram.Set(program["fuzz"], 0f);
            }
            if (item.IsSkinned) SetPose(program, (SkinnedRenderer)item.Renderer);
            Submit(MeshOf(item.Mesh), i, next - i);
            i = next;
        }
        Rlgl.EnableColorBlend();
    }

    // ---- What lies in the graphics card ----

    private GpuProgram ProgramOf(Shader shader, bool isSkinned)
    {
        if (!programs.TryGetValue(shader.Name, out var pair))
        {
            string[] defines = Defines(shader);
            pair = shader == Shader.Toy ? new(new GpuProgram("toy"), new GpuProgram("toy", "SKINNED")) : new GpuProgram("flat", defines) is var flat ? new(flat, flat) : null!;
            programs[shader.Name] = pair;
        }
        return isSkinned ? pair.Skinned : pair.Still;
    }

    private static string[] Defines(Shader shader) =>
        shader == Shader.ClipHeight || shader == Shader.TextClipHeight ? ["CLIP_HEIGHT"]
        : shader == Shader.ClipWidth || shader == Shader.TextClipWidth ? ["CLIP_WIDTH"]
        : shader == Shader.Halo ? ["HALO"] : shader == Shader.Gauge ? ["GAUGE"] : shader == Shader.TabRamp ? ["TAB_RAMP"]
        : shader == Shader.Grayscale ? ["GRAYSCALE"] : shader == Shader.Masked ? ["MASKED"] : shader == Shader.MaskedIcon ? ["MASKED_ICON"]
        : shader == Shader.Shine ? ["SHINE"] : shader == Shader.OutlineFill ? ["OUTLINE", "SOLID"] : shader == Shader.OutlineMask ? ["SOLID"]
        : [];

    private MaterialValues ValuesOf(Material material, PropertyBlock? block, GpuProgram program)
    {
        if (materials.TryGetValue((material, block, program), out var values) && values.IsCurrent(material)) return values;
        return materials[(material, block, program)] = new MaterialValues(material, block, program);
    }

    private GpuMesh MeshOf(Mesh mesh)
    {
        if (!meshes.TryGetValue(mesh, out var known) || !known.IsCurrent(mesh))
        {
            known?.Dispose();
            meshes[mesh] = known = new GpuMesh(mesh);
        }
        known.LastUsed = frame;
        return known;
    }

    private void DropUnused()
    {
        textures.DropUnused(frame);
        goneMeshes.Clear();
        foreach (var (mesh, known) in meshes)
            if (EngineObject.IsMissing(mesh) || frame - known.LastUsed > 1800) goneMeshes.Add(mesh);
        foreach (var mesh in goneMeshes)
        {
            meshes[mesh].Dispose();
            meshes.Remove(mesh);
        }
        foreach (var key in materials.Keys.Where(key => EngineObject.IsMissing(key.Item1)).ToArray()) materials.Remove(key);
    }

    public void Dispose()
    {
        textures.Dispose();
        foreach (var mesh in meshes.Values) mesh.Dispose();
        foreach (var pair in programs.Values)
        {
            pair.Still.Dispose();
            if (!ReferenceEquals(pair.Still, pair.Skinned)) pair.Skinned.Dispose();
        }
        sheet.Dispose();
        post.Dispose();
        depth.Dispose();
        skinnedDepth.Dispose();
        canvas?.Dispose();
        stillShadows?.Dispose();
        movingShadows?.Dispose();
        if (matrixBuffer != 0) Rlgl.UnloadVertexBuffer(matrixBuffer);
    }
}

/// <summary>What a camera sees, as six planes.</summary>
internal readonly struct Frustum
{
    private readonly Vector4 left, right, low, high, near, far;

    public Frustum(in Matrix4x4 m)
    {
        var x = new Vector4(m.M11, m.M21, m.M31, m.M41);
        var y = new Vector4(m.M12, m.M22, m.M32, m.M42);
        var z = new Vector4(m.M13, m.M23, m.M33, m.M43);
        var w = new Vector4(m.M14, m.M24, m.M34, m.M44);
        (left, right, low, high, near, far) = (w + x, w - x, w + y, w - y, w + z, w - z);
    }

    public bool Sees(in Box box)
    {
        var center = new Vector4(box.Center, 1);
        var half = box.Size / 2;
        return Inside(left) && Inside(right) && Inside(low) && Inside(high) && Inside(near) && Inside(far);

        bool Inside(in Vector4 plane) => Vector4.Dot(plane, center) + Vector3.Dot(Vector3.Abs(new Vector3(plane.X, plane.Y, plane.Z)), half) >= 0;
    }
}
