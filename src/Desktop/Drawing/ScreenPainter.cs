using Raylib_cs;

namespace Desktop.Drawing;

/// <summary>
/// Draws what all cameras see, one over the other, into a picture that stays when no camera draws any more. The window shows it.
/// </summary>
internal sealed unsafe class ScreenPainter : Painter
{
    private const float Faraway = 1e5f;
    private const float PlainFrom = 3.6f;                    // metres from the middle of the picture to its upper edge

    private static readonly Material copy = Copying();

    private readonly BatchRenderer brush = new();
    private readonly Shadows shadows = new();
    private readonly VisibleSet view = new();
    private readonly List<string> captures = [];
    private readonly List<(Mesh Mesh, Material Material, InstanceBuffer Places, int Count)> copies = [];

    private readonly FeltBorder border = new();
    private readonly Sharpness sharpness = new();
    private GpuTarget? screen, place;
    private RenderTexture? seen, shown;                      // for filters
    private bool isShownFilled;
    private Instance[] places = [];
    private int copyCount, copiedIn;                         // in that frame, which may have no picture; further entries of the list wait with their buffers

    public int Draws => brush.Draws;
    public int Triangles => brush.Triangles;

    public ScreenPainter()
    {
        Counters.Register("Draw Calls Count", () => Draws);
        Counters.Register("Total Batches Count", () => Draws);
        Counters.Register("Triangles Count", () => Triangles);
        Counters.Register("Vertices Count", () => Triangles * 3L);
        GpuStats.Register();
    }

    private static Material Copying()
    {
        var made = new Material(Shader.Flat) { Queue = 2000 };
        made.Set("_SourceBlend", 1);
        made.Set("_DestinationBlend", 0);
        return made;
    }

    // ---- A frame ----

    public void Draw()
    {
        Gpu.BeginFrame();
        brush.BeginFrame();
        brush.PixelWork = QualityLevel.Of(Quality.Level).Shading;
        ForgetOldCopies();
        if (Camera.All.Count > 0)                            // or the last picture stays
        {
            Screen.Begin();
            if (IsCovered) GpuTarget.ClearDepth();
            else GpuTarget.Clear(Color.Black);               // seen where no camera draws
        }
        for (int i = 0; i < Camera.All.Count; i++)
            if (Camera.All[i] is { TargetDisplay: 0 } camera) Draw(camera);
        DrawOverlays();
        foreach (var file in captures) Save(file);
        captures.Clear();
    }

    /// <summary>The first camera fills the whole screen by itself.</summary>
    private static bool IsCovered
    {
        get
        {
            for (int i = 0; i < Camera.All.Count; i++)
                if (Camera.All[i] is { TargetDisplay: 0, Target: null } first) return first.Clear == ClearMode.Color && first.PixelRect == new Rect(Vector2.Zero, Display.Main.RenderingSize);
            return false;
        }
    }

    /// <summary>Brings the picture into the window, onto felt where the window has another shape.</summary>
    public void Show(Rect area, Vector2 window)
    {
        Gpu.ForgetBindings();
        if (area.Size != window)
        {
            Rlgl.DisableFramebuffer();
            Rlgl.Viewport(0, 0, (int)window.X, (int)window.Y);
            Fill(GpuTexture.Get(border.Around(area, window)), copy);
        }
        Gpu.CopyToWindow(Screen, (int)area.X, (int)area.Y);
    }

    private GpuTarget Screen
    {
        get
        {
            var (width, height) = ((int)Display.Main.RenderingSize.X, (int)Display.Main.RenderingSize.Y);
            if (screen?.Width == width && screen.Height == height) return screen;
            screen?.Dispose();
            return screen = new GpuTarget(width, height);
        }
    }

    // ---- A camera ----

    public override void Render(Camera camera)
    {
        Gpu.BeginFrame();
        Draw(camera);
    }

    private void Draw(Camera camera)
    {
        if (camera.PixelRect is not { Width: >= 1, Height: >= 1 } area) return;
        var target = camera.Target is { IsGone: false } texture ? GpuTexture.TargetOf(texture) : Screen;
        var mood = camera.Orthographic ? null : SceneLighting.Current;
        var detail = QualityLevel.Of(Quality.Level);
        var (position, way) = (camera.Eye, camera.ViewDirection);
        var viewProjection = ViewProjection(camera);

        float slope = MathF.Tan(camera.FieldOfView / 2 * Maths.ToRadians), plainFrom = camera.Orthographic ? float.PositiveInfinity : PlainFrom / slope;

        var peephole = mood is null ? null : camera.Get<KeepInSight>()?.Cutout;
        if (mood is not null)
        {
            shadows.Draw(brush, camera, viewProjection, mood, detail.ShadowSize, detail.ShadowInterval, peephole);
            GpuStats.CountCasters(shadows.Casters);
        }
        view.Gather(RenderPass.Visible, viewProjection, position, way, camera.CullingMask, camera.Orthographic, plainFrom, camera.Orthographic ? 0 : detail.MinSize, peephole: peephole);

        // What lies below a picture of its own would be lost.
        if (mood is not null) sharpness.Follow(Clock.UnscaledDelta);
        float part = detail.Resolution * sharpness.Part;
        bool isApart = mood is not null && camera.Clear == ClearMode.Color && (detail.HasPostProcessing || part < 1);
        if (isApart) BeginPlace((int)(area.Width * part), (int)(area.Height * part));
        else Begin(target, area);
        Clear(camera, mood, isApart ? null : area);
        // Seen from infinitely far, all is looked at from one side.
        var eye = camera.Orthographic ? position - way * Faraway : position;
        float pixel = 2 / (isApart ? place!.Height : area.Height) * (camera.Orthographic ? camera.OrthographicSize / Faraway : slope);
        var setting = new DrawSettings(viewProjection, eye, camera.Transform.DirectionToWorld(Vector3.UnitX), camera.Transform.DirectionToWorld(Vector3.UnitY), pixel, new Daylight(mood), mood is null ? null : shadows, detail.WoolShells, plainFrom, peephole);
        brush.Draw(view, setting);
        if (camera.CullingMask.Has(0))
            for (int i = 0; i < copyCount; i++) brush.DrawCopies(copies[i].Mesh, copies[i].Material, copies[i].Places, copies[i].Count, view, setting);
        view.Clear();
        if (isApart)
        {
            Begin(target, area);
            if (detail.HasPostProcessing) brush.Finish(place!, area, mood!.Miniature, PostVolume.For(camera));
            else Fill(place!.Color, copy);
        }
        Filter(camera, target, area);
    }

    private static Matrix4x4 ViewProjection(Camera camera)
    {
        // The turn alone: a camera's size must not stretch the world.
        var look = Matrix4x4.CreateTranslation(-camera.Eye) * Matrix4x4.CreateFromQuaternion(Quaternion.Conjugate(camera.Transform.VisualRotation));
        float near = camera.Near, far = camera.Far;
        if (camera.Orthographic)
        {
            float half = camera.OrthographicSize;
            near = Math.Min(near, 0);                        // what lies on its very plane is seen
            return look * new Matrix4x4(1 / (half * camera.Aspect), 0, 0, 0, 0, 1 / half, 0, 0, 0, 0, 2 / (far - near), 0, 0, 0, -(far + near) / (far - near), 1);
        }
        float slope = 1 / MathF.Tan(camera.FieldOfView / 2 * Maths.ToRadians);
        return look * new Matrix4x4(slope / camera.Aspect, 0, 0, 0, 0, slope, 0, 0, 0, 0, (far + near) / (far - near), 1, 0, 0, -2 * far * near / (far - near), 0);
    }

    private void BeginPlace(int width, int height)
    {
        if (place?.Width != width || place.Height != height)
        {
            place?.Dispose();
            place = new GpuTarget(width, height);
        }
        place.Begin();
    }

    private static void Begin(GpuTarget target, Rect area)
    {
        GpuStats.CountTargetChange();
        Rlgl.EnableFramebuffer(target.Id);
        Rlgl.Viewport((int)area.X, (int)area.Y, (int)area.Width, (int)area.Height);
    }

    private static void Clear(Camera camera, SceneLighting? mood, Rect? within)
    {
        if (camera.Clear == ClearMode.Nothing) return;
        if (within is { } area)
        {
            Rlgl.EnableScissorTest();
            Rlgl.Scissor((int)area.X, (int)area.Y, (int)area.Width, (int)area.Height);
        }
        if (camera.Clear == ClearMode.Depth) GpuTarget.ClearDepth();
        else GpuTarget.Clear(mood?.Haze ?? camera.Background);
        Rlgl.DisableScissorTest();
    }

    /// <summary>Widgets that lie over all cameras, in pixels of the screen.</summary>
    private void DrawOverlays()
    {
        var size = Display.Main.RenderingSize;
        const float reach = 1e4f;
        var viewProjection = new Matrix4x4(2 / size.X, 0, 0, 0, 0, 2 / size.Y, 0, 0, 0, 0, 1 / reach, 0, -1, -1, 0, 1);
        view.Gather(RenderPass.Overlays, viewProjection, default, Vector3.UnitZ, LayerMask.All, isFlat: true);
        if (view.Batches.Length == 0) return;
        Screen.Begin();
        GpuTarget.ClearDepth();
        brush.Draw(view, new DrawSettings(viewProjection, new(0, 0, -Faraway), Vector3.UnitX, Vector3.UnitY, 1 / Faraway, new Daylight(null), null, WoolShells: 0, LowDetailDistance: float.PositiveInfinity));
        view.Clear();
    }

    // ---- Filters ----

    private void Filter(Camera camera, GpuTarget target, Rect area)
    {
        var parts = camera.Object.Components;
        for (int i = 0; i < parts.Count; i++)
        {
            if (parts[i] is not ICameraFilter filter || !parts[i].IsActiveAndEnabled) continue;
            var (width, height) = ((int)area.Width, (int)area.Height);
            if (seen?.Width != width || seen.Height != height)
            {
                Objects.DestroyNow(seen);
                Objects.DestroyNow(shown);
                (seen, shown) = (new(width, height, 0), new(width, height, 0));
            }
            CopyPart(target, area, seen);
            isShownFilled = false;
            try
            {
                filter.OnRendered(seen, shown!);
            }
            catch (Exception e)
            {
                Log.Exception(e, parts[i]);
            }
            if (!isShownFilled) continue;
            Begin(target, area);
            Fill(GpuTexture.Get(shown), copy);
        }
    }

    private void CopyPart(GpuTarget from, Rect area, RenderTexture to)
    {
        GpuTexture.TargetOf(to).Begin();
        // The whole is laid so that the part covers the target.
        var scale = new Vector2(from.Width, from.Height) / area.Size;
        var middle = (new Vector2(from.Width, from.Height) / 2 - area.Center) / area.Size * 2;
        brush.Fill(from.Color, copy, new Matrix4x4(scale.X, 0, 0, 0, 0, scale.Y, 0, 0, 0, 0, 1, 0, middle.X, middle.Y, 0, 1));
    }

    private void Fill(uint picture, Material with) => brush.Fill(picture, with, Matrix4x4.Identity);

    // ---- At once ----

    public override void DrawCopies(Mesh mesh, Material material, List<Vector3> positions, List<Quaternion> rotations)
    {
        if (positions.Count == 0) return;
        if (places.Length < positions.Count) places = new Instance[positions.Count * 3 / 2];
        for (int i = 0; i < positions.Count; i++)
        {
            var at = Matrix4x4.CreateFromQuaternion(rotations[i]);
            at.Translation = positions[i];
            places[i].Set(at, Color.White);
        }
        ForgetOldCopies();
        if (copyCount == copies.Count) copies.Add(default);
        var buffer = copies[copyCount].Places ?? new();
        buffer.Load(places.AsSpan(0, positions.Count));
        copies[copyCount++] = (mesh, material, buffer, positions.Count);
    }

    private void ForgetOldCopies()
    {
        if (copiedIn != FrameLoop.FrameCount) (copyCount, copiedIn) = (0, FrameLoop.FrameCount);
    }

    public override void Copy(Texture? from, RenderTexture? to, Material? with = null)
    {
        Gpu.ForgetBindings();
        (to is { IsGone: false } ? GpuTexture.TargetOf(to) : Screen).Begin();
        Fill(GpuTexture.Get(from), with ?? copy);
        isShownFilled |= ReferenceEquals(to, shown);
    }

    public override void Clear(RenderTexture? target, bool color, bool depth, Color with, float distance = 1)
    {
        if (!color && !depth) return;
        (target is { IsGone: false } ? GpuTexture.TargetOf(target) : Screen).Begin();
        if (!color) Rlgl.ColorMask(false, false, false, false);
        Gpu.ClearTo(distance);
        GpuTarget.Clear(with, depth);
        Gpu.ClearTo(1);
        Rlgl.ColorMask(true, true, true, true);
    }

    public override void Read(RenderTexture? from, Texture into)
    {
        var target = from is { IsGone: false } ? GpuTexture.TargetOf(from) : Screen;
        if ((into.Width, into.Height) != (target.Width, target.Height)) into.Resize(target.Width, target.Height);
        void* pixels = Rlgl.ReadTexturePixels(target.Color, target.Width, target.Height, PixelFormat.UncompressedR8G8B8A8);
        new Span<Color32>(pixels, into.Width * into.Height).CopyTo(into.Pixels);
        Raylib.MemFree(pixels);
        into.Apply();
        Gpu.ForgetBindings();
    }

    public override void CaptureScreen(string relativeFile) => captures.Add(relativeFile);

    private void Save(string relativeFile)
    {
        var picture = new Texture();
        Read(null, picture);
        var folder = App.PersistentFolder + Path.DirectorySeparatorChar;
        var file = Path.GetFullPath(folder + relativeFile);
        if (!file.StartsWith(folder, StringComparison.Ordinal)) throw new ArgumentException($"\"{relativeFile}\" leads out of the player's folder");
        FrameLoop.Work(() =>
        {
            SafeFile.Write(file, picture.EncodePng());
            return file;
        }, static saved => Log.Info($"Picture of the screen: {saved}"));
    }
}
