namespace Desktop.Drawing;

/// <summary>
/// Renders all cameras to one image, each over the previous ones, and copies it to the window. The last image stays
/// while no camera is enabled.
/// </summary>
internal sealed unsafe class ScreenPainter : Painter
{
    private const float OrthographicDistance = 1e5f;
    // Half of 7.2 m. At distances where an image of 720 pixels shows a greater height than that, characters look small
    // and are drawn with fewer triangles. With more pixels, they look larger, so this begins farther away.
    private const float LowDetailHalfHeight = 3.6f, LowDetailPixels = 720;

    private static readonly Material s_copyMaterial = CreateCopyMaterial();

    private readonly BatchRenderer _batchRenderer = new();
    private readonly Shadows _shadows = new();
    private readonly VisibleSet _visibleSet = new();
    private readonly List<string> _captures = [];
    /// <summary>Requested by <see cref="DrawCopies"/>. Unused entries keep their buffers for later.</summary>
    private readonly List<(Mesh Mesh, Material Material, InstanceBuffer Instances, int Count)> _copies = [];

    private readonly FeltBorder _border = new();
    private DynamicResolution _dynamicResolution = new();
    // The lighting of the stage in the last frame, and of the stage whose frame times _dynamicResolution is measuring.
    // Null without a stage.
    private SceneLighting? _drawnStage, _measuredStage;
    private GpuTarget? _screen, _stageTarget;
    private RenderTexture? _filterSource, _filterResult;
    private bool _isFilterResultSet, _isWhole;
    private Instance[] _instances = [];
    private int _copyCount, _copyFrame;                     // number of copies to draw, and the frame that they are for

    public ScreenPainter()
    {
        Counters.Register("Draw Calls Count", () => Draws);
        Counters.Register("Total Batches Count", () => Draws);
        Counters.Register("Triangles Count", () => Triangles);
        Counters.Register("Vertices Count", () => Triangles * 3L);
        GpuStats.Register();
    }

    public int Draws => _batchRenderer.Draws;
    public int Triangles => _batchRenderer.Triangles;

    /// <summary>
    /// True if the screen still shows the last image. False if the image has to be drawn in another size, or if code
    /// has drawn over it since then.
    /// </summary>
    public bool HasWholeImage
    {
        get
        {
            var size = Display.Main.RenderingSize;
            return _isWhole && _screen!.Width == (int)size.X && _screen.Height == (int)size.Y;
        }
    }

    private static Material CreateCopyMaterial()
    {
        var material = new Material(Shader.Flat) { Queue = 2000 };
        material.Set("_SourceBlend", 1);
        material.Set("_DestinationBlend", 0);
        return material;
    }

    // ---- Frame ----

    public void Draw()
    {
        Gpu.BeginFrame();
        _batchRenderer.BeginFrame();
        _batchRenderer.ShadingQuality = QualityLevel.Of(Quality.Level).Shading;
        DiscardOldCopies();
        _drawnStage = null;
        if (Camera.All.Count > 0)                           // without a camera, the last image stays
        {
            Screen.Begin();
            if (FirstCameraFillsScreen) GpuTarget.ClearDepth();
            else GpuTarget.Clear(Color.Black);              // areas where no camera draws stay black
        }
        for (int i = 0; i < Camera.All.Count; i++)
            if (Camera.All[i] is { TargetDisplay: 0 } camera) Draw(camera);
        DrawOverlays();
        foreach (var file in _captures) Save(file);
        _captures.Clear();
        _isWhole = _screen is not null;
    }

    /// <summary>
    /// Adapts the resolution of stages to the speed of the machine. Call this before each frame, except when frames are
    /// late for a reason other than drawing.
    /// </summary>
    /// <param name="seconds">Time since the last frame.</param>
    /// <param name="planned">Seconds between two drawn frames when all frames are on time.</param>
    public void AddFrameTime(float seconds, float planned)
    {
        if (_drawnStage != _measuredStage) _dynamicResolution.BeginStage();
        _measuredStage = _drawnStage;
        if (_drawnStage is not null) _dynamicResolution.AddFrame(seconds, planned);
    }

    /// <summary>Whether the first camera clears the whole screen itself.</summary>
    private static bool FirstCameraFillsScreen
    {
        get
        {
            for (int i = 0; i < Camera.All.Count; i++)
            {
                if (Camera.All[i] is not { TargetDisplay: 0, Target: null } first) continue;
                var screenArea = new Rect(Vector2.Zero, Display.Main.RenderingSize);
                return first.Clear == ClearMode.Color && first.PixelRect == screenArea;
            }
            return false;
        }
    }

    /// <summary>Copies the image to the window.</summary>
    /// <remarks>If the window has another aspect ratio, a border that looks like felt cloth fills the rest.</remarks>
    public void Show(Rect area, Vector2 window)
    {
        Gpu.ForgetBindings();
        if (area.Size != window)
        {
            Gl.BindFramebuffer(Gl.Framebuffer, 0);
            Gl.Viewport(0, 0, (int)window.X, (int)window.Y);
            Fill(GpuTexture.Get(_border.Around(area, window)), s_copyMaterial);
        }
        Gpu.CopyToWindow(Screen, (int)area.X, (int)area.Y);
    }

    private GpuTarget Screen
    {
        get
        {
            int width = (int)Display.Main.RenderingSize.X;
            int height = (int)Display.Main.RenderingSize.Y;
            if (_screen?.Width == width && _screen.Height == height) return _screen;
            _screen?.Dispose();
            _dynamicResolution = new();                     // measures again, because the number of pixels has changed
            return _screen = new GpuTarget(width, height);
        }
    }

    // ---- Cameras ----

    public override void Render(Camera camera)
    {
        Gpu.BeginFrame();
        _isWhole = false;
        Draw(camera);
    }

    private void Draw(Camera camera)
    {
        if (camera.PixelRect is not { Width: >= 1, Height: >= 1 } area) return;
        var target = camera.Target is { IsGone: false } texture ? GpuTexture.TargetOf(texture) : Screen;
        var lighting = camera.Orthographic ? null : SceneLighting.Current;
        var quality = QualityLevel.Of(Quality.Level);
        var (position, direction) = (camera.Eye, camera.ViewDirection);
        var viewProjection = ViewProjection(camera);

        float resolution = _dynamicResolution.Scale;
        // Post-processing and a lower resolution need a target of their own. Copying it to the screen is only possible
        // if the camera clears the area anyway, because the copy replaces what earlier cameras have drawn there.
        bool needsOwnTarget = lighting is not null && (quality.HasPostProcessing || resolution < 1);
        bool hasOwnTarget = needsOwnTarget && camera.Clear == ClearMode.Color;
        float height = hasOwnTarget ? area.Height * resolution : area.Height;
        float slope = MathF.Tan(camera.FieldOfView / 2 * Maths.ToRadians);
        float lowDetailDistance = LowDetailHalfHeight * Math.Max(1, height / LowDetailPixels) / slope;
        if (camera.Orthographic) lowDetailDistance = float.PositiveInfinity;

        var sight = lighting is null ? null : camera.Get<KeepInSight>();
        if (lighting is not null)
        {
            _shadows.Draw(
                _batchRenderer, camera, viewProjection, lighting, quality.ShadowSize, quality.ShadowInterval, sight);
            GpuStats.CountCasters(_shadows.Casters);
        }
        _visibleSet.Gather(
            RenderPass.Visible,
            viewProjection,
            position,
            direction,
            camera.CullingMask,
            camera.Orthographic,
            lowDetailDistance,
            minSize: camera.Orthographic ? 0 : quality.MinSize,
            sight: sight);

        _drawnStage = lighting ?? _drawnStage;
        if (hasOwnTarget) BeginStage((int)(area.Width * resolution), (int)(area.Height * resolution));
        else Begin(target, area);
        Clear(camera, lighting, hasOwnTarget ? null : area);
        // Treat an orthographic camera as if it were extremely far away, because it sees all objects from the same
        // direction.
        var eye = camera.Orthographic ? position - direction * OrthographicDistance : position;
        float pixel = 2 / height * (camera.Orthographic ? camera.OrthographicSize / OrthographicDistance : slope);
        var settings = new DrawSettings(
            viewProjection,
            eye,
            camera.Transform.DirectionToWorld(Vector3.UnitX),
            camera.Transform.DirectionToWorld(Vector3.UnitY),
            pixel,
            new Daylight(lighting),
            lighting is null ? null : _shadows,
            quality.WoolShells,
            lowDetailDistance,
            sight);
        _batchRenderer.Draw(_visibleSet, settings);
        if (camera.CullingMask.Has(0)) DrawRequestedCopies(settings);
        _visibleSet.Clear();
        if (hasOwnTarget)
        {
            Begin(target, area);
            float blur = quality.HasBlur ? lighting!.Miniature : 0;
            if (quality.HasPostProcessing) _batchRenderer.Finish(_stageTarget!, area, blur, PostVolume.For(camera));
            else Fill(_stageTarget!.Color, s_copyMaterial);
        }
        Filter(camera, target, area);
    }

    private void DrawRequestedCopies(in DrawSettings settings)
    {
        for (int i = 0; i < _copyCount; i++)
        {
            var (mesh, material, copyInstances, count) = _copies[i];
            _batchRenderer.DrawCopies(mesh, material, copyInstances, count, _visibleSet, settings);
        }
    }

    private static Matrix4x4 ViewProjection(Camera camera)
    {
        // Use only the rotation: the scale of the camera's object must not distort the world.
        var rotation = Matrix4x4.CreateFromQuaternion(Quaternion.Conjugate(camera.Transform.VisualRotation));
        var view = Matrix4x4.CreateTranslation(-camera.Eye) * rotation;
        float near = camera.Near, far = camera.Far;
        if (camera.Orthographic)
        {
            float half = camera.OrthographicSize;
            near = Math.Min(near, 0);                       // also shows objects that are closer than the near plane
            return view * new Matrix4x4(
                1 / (half * camera.Aspect), 0, 0, 0,
                0, 1 / half, 0, 0,
                0, 0, 2 / (far - near), 0,
                0, 0, -(far + near) / (far - near), 1);
        }
        float slope = 1 / MathF.Tan(camera.FieldOfView / 2 * Maths.ToRadians);
        return view * new Matrix4x4(
            slope / camera.Aspect, 0, 0, 0,
            0, slope, 0, 0,
            0, 0, (far + near) / (far - near), 1,
            0, 0, -2 * far * near / (far - near), 0);
    }

    private void BeginStage(int width, int height)
    {
        if (_stageTarget?.Width != width || _stageTarget.Height != height)
        {
            _stageTarget?.Dispose();
            _stageTarget = new GpuTarget(width, height);
        }
        _stageTarget.Begin();
    }

    private static void Begin(GpuTarget target, Rect area)
    {
        GpuStats.CountTargetChange();
        Gl.BindFramebuffer(Gl.Framebuffer, target.Id);
        Gl.Viewport((int)area.X, (int)area.Y, (int)area.Width, (int)area.Height);
    }

    private static void Clear(Camera camera, SceneLighting? lighting, Rect? clearedArea)
    {
        if (camera.Clear == ClearMode.Nothing) return;
        if (clearedArea is { } area)
        {
            Gl.Enable(Gl.ScissorTest);
            Gl.Scissor((int)area.X, (int)area.Y, (int)area.Width, (int)area.Height);
        }
        if (camera.Clear == ClearMode.Depth) GpuTarget.ClearDepth();
        else GpuTarget.Clear(lighting?.Haze ?? camera.Background);
        Gl.Disable(Gl.ScissorTest);
    }

    /// <summary>Draws UI that doesn't belong to a camera, over the images of all cameras.</summary>
    /// <remarks>Its positions are in screen pixels.</remarks>
    private void DrawOverlays()
    {
        var size = Display.Main.RenderingSize;
        const float depth = 1e4f;
        var viewProjection = new Matrix4x4(2 / size.X, 0, 0, 0, 0, 2 / size.Y, 0, 0, 0, 0, 1 / depth, 0, -1, -1, 0, 1);
        _visibleSet.Gather(
            RenderPass.Overlays, viewProjection, default, Vector3.UnitZ, LayerMask.All, isOrthographic: true);
        if (_visibleSet.Batches.Length == 0) return;
        Screen.Begin();
        GpuTarget.ClearDepth();
        var eye = new Vector3(0, 0, -OrthographicDistance);
        _batchRenderer.Draw(_visibleSet, new DrawSettings(
            viewProjection,
            eye,
            Vector3.UnitX,
            Vector3.UnitY,
            1 / OrthographicDistance,
            new Daylight(null),
            null,
            WoolShells: 0,
            LowDetailDistance: float.PositiveInfinity));
        _visibleSet.Clear();
    }

    // ---- Filters ----

    private void Filter(Camera camera, GpuTarget target, Rect area)
    {
        var components = camera.Object.Components;
        for (int i = 0; i < components.Count; i++)
        {
            if (components[i] is not ICameraFilter filter || !components[i].IsActiveAndEnabled) continue;
            var (width, height) = ((int)area.Width, (int)area.Height);
            if (_filterSource?.Width != width || _filterSource.Height != height)
            {
                Objects.DestroyNow(_filterSource);
                Objects.DestroyNow(_filterResult);
                (_filterSource, _filterResult) = (new(width, height, 0), new(width, height, 0));
            }
            CopyPart(target, area, _filterSource);
            _isFilterResultSet = false;
            try
            {
                filter.OnRendered(_filterSource, _filterResult!);
            }
            catch (Exception e)
            {
                Log.Exception(e, components[i]);
            }
            if (!_isFilterResultSet) continue;
            Begin(target, area);
            Fill(GpuTexture.Get(_filterResult), s_copyMaterial);
        }
    }

    private void CopyPart(GpuTarget from, Rect area, RenderTexture to)
    {
        GpuTexture.TargetOf(to).Begin();
        // Scale and move the whole image so that the area fills the target.
        var scale = new Vector2(from.Width, from.Height) / area.Size;
        var middle = (new Vector2(from.Width, from.Height) / 2 - area.Center) / area.Size * 2;
        var transform = new Matrix4x4(scale.X, 0, 0, 0, 0, scale.Y, 0, 0, 0, 0, 1, 0, middle.X, middle.Y, 0, 1);
        _batchRenderer.Fill(from.Color, s_copyMaterial, transform);
    }

    private void Fill(uint texture, Material material) => _batchRenderer.Fill(texture, material, Matrix4x4.Identity);

    // ---- Drawing outside the regular order of a frame ----

    /// <remarks>While a shader is missing, the stage counts as loading.</remarks>
    public override bool PrepareNext()
    {
        bool isCompiled = false;
        Guard.Run(() => isCompiled = _batchRenderer.CompileNext(QualityLevel.Of(Quality.Level)), this);
        return isCompiled;
    }

    public override void DrawCopies(Mesh mesh, Material material, List<Vector3> positions, List<Quaternion> rotations)
    {
        if (positions.Count == 0) return;
        if (_instances.Length < positions.Count) _instances = new Instance[positions.Count * 3 / 2];
        for (int i = 0; i < positions.Count; i++)
        {
            var transform = Matrix4x4.CreateFromQuaternion(rotations[i]);
            transform.Translation = positions[i];
            _instances[i].Set(transform, Color.White);
        }
        DiscardOldCopies();
        if (_copyCount == _copies.Count) _copies.Add(default);
        var buffer = _copies[_copyCount].Instances ?? new();
        buffer.Load(_instances.AsSpan(0, positions.Count));
        _copies[_copyCount++] = (mesh, material, buffer, positions.Count);
    }

    private void DiscardOldCopies()
    {
        if (_copyFrame != FrameLoop.FrameCount) (_copyCount, _copyFrame) = (0, FrameLoop.FrameCount);
    }

    public override void Copy(Texture? from, RenderTexture? to, Material? material = null)
    {
        Gpu.ForgetBindings();
        _isWhole = false;
        (to is { IsGone: false } ? GpuTexture.TargetOf(to) : Screen).Begin();
        Fill(GpuTexture.Get(from), material ?? s_copyMaterial);
        _isFilterResultSet |= ReferenceEquals(to, _filterResult);
    }

    public override void Clear(RenderTexture? target, bool color, bool depth, Color clearColor, float distance = 1)
    {
        if (!color && !depth) return;
        _isWhole = false;
        (target is { IsGone: false } ? GpuTexture.TargetOf(target) : Screen).Begin();
        if (!color) Gl.ColorMask(0, 0, 0, 0);
        Gl.ClearDepth(distance);
        GpuTarget.Clear(clearColor, depth);
        Gl.ClearDepth(1);
        Gl.ColorMask(1, 1, 1, 1);
    }

    public override void Read(RenderTexture? from, Texture into)
    {
        var target = from is { IsGone: false } ? GpuTexture.TargetOf(from) : Screen;
        if ((into.Width, into.Height) != (target.Width, target.Height)) into.Resize(target.Width, target.Height);
        Gpu.BeginLoading();
        Gl.BindTexture(Gl.Texture2D, target.Color);
        fixed (Color32* pixels = into.Pixels) Gl.GetTexImage(Gl.Texture2D, 0, Gl.Rgba, Gl.Byte, pixels);
        into.Apply();
        Gpu.ForgetBindings();
    }

    public override void CaptureScreen(string relativeFile) => _captures.Add(relativeFile);

    private void Save(string relativeFile)
    {
        var texture = new Texture();
        Read(null, texture);
        var folder = App.PersistentFolder + Path.DirectorySeparatorChar;
        var file = Path.GetFullPath(folder + relativeFile);
        if (!file.StartsWith(folder, StringComparison.Ordinal))
            throw new ArgumentException($"\"{relativeFile}\" is outside of the player's folder");
        FrameLoop.Work(() =>
        {
            SafeFile.Write(file, texture.EncodePng());
            return file;
        }, static saved => Log.Info($"Screenshot saved: {saved}"));
    }
}
