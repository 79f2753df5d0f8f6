using System.Runtime.InteropServices;
using Desktop.Drawing;
using Kestry.LoadingScreens;

namespace Desktop.Tests;

/// <summary>Renders small scenes and checks single pixels. Needs a display, as "./test" provides.</summary>
public sealed class RenderingTests : IDisposable
{
    private static readonly Color s_red = new(1, 0, 0), s_green = new(0, 1, 0), s_blue = new(0, 0, 1);

    private readonly Play _play = new();
    private readonly Window _window;

    public RenderingTests() => _window = new Window(640, 360, "Test", isHidden: true);

    public void Dispose()
    {
        _window.Dispose();
        _play.Dispose();
    }

    private static Camera CreateUICamera(float depth = 0)
    {
        var camera = Objects.New("GUICamera").Add<Camera>();
        camera.Orthographic = true;
        camera.OrthographicSize = 180;
        camera.Depth = depth;
        camera.Background = Color.Black;
        camera.Transform.LocalPosition = new(0, 0, -600);
        return camera;
    }

    private static SpriteRenderer CreateSquare(Color color, Vector3 position, int order = 0, float size = 100)
    {
        var square = Objects.New("Plate").Add<SpriteRenderer>();
        var texture = new Texture((int)size, (int)size);
        texture.Pixels.Fill(new Color32(255, 255, 255, 255));
        square.Sprite = Sprite.Of(texture);
        square.Color = color;
        square.SortingOrder = order;
        square.Transform.LocalPosition = position;
        return square;
    }

    /// <summary>Returns the colour at a position, in pixels from the centre of the screen.</summary>
    private static Color PixelAt(float x, float y, RenderTexture? target = null)
    {
        var texture = new Texture();
        Painter.Current.Read(target, texture);
        return texture.Pixels[(int)(texture.Height / 2f + y) * texture.Width + (int)(texture.Width / 2f + x)];
    }

    private static void AssertNear(Color expected, Color actual) =>
        Assert.True(Vector4.Distance(expected.AsVector, actual.AsVector) < 0.05f, $"expected {expected}, got {actual}");

    [Fact]
    public void Rendering_works_after_ReleaseCode_has_freed_unused_machine_code()
    {
        CreateUICamera();
        _play.Step();
        // Only releases code that was already loaded at the previous call.
        for (int i = 0; i < 2; i++) SystemMemory.ReleaseCode();
        CreateSquare(s_green, Vector3.Zero);
        _play.Step();
        AssertNear(s_green, PixelAt(0, 0));
    }

    [Fact]
    public void HasWholeImage_is_true_only_right_after_a_complete_frame()
    {
        var camera = CreateUICamera();
        _play.Step();
        Assert.True(_window.Painter.HasWholeImage);
        camera.Render();
        Assert.False(_window.Painter.HasWholeImage);
        _play.Step();
        Assert.True(_window.Painter.HasWholeImage);
        Display.Main.RenderingSize = new(320, 180);
        Assert.False(_window.Painter.HasWholeImage);
    }

    // ---- Order ----

    [Theory]
    [InlineData(0, -3, 0, 0, true)]                         // the nearer sprite is on top, whether it is newer or older
    [InlineData(-3, 0, 0, 0, false)]
    [InlineData(-500, -2.9f, 0, 0, false)]
    [InlineData(-3, 0, 0, 1, true)]                         // a higher order takes precedence over the distance
    [InlineData(0, 0, 0, 0, true)]                          // if the order and the distance are equal, the newer sprite is on top
    public void Sprites_are_sorted_by_order_then_depth_then_age(
        float firstZ, float secondZ, int firstOrder, int secondOrder, bool secondIsOnTop)
    {
        CreateUICamera();
        CreateSquare(s_red, new(0, 0, firstZ), firstOrder);
        CreateSquare(s_green, new(0, 0, secondZ), secondOrder);
        _play.Step();
        AssertNear(secondIsOnTop ? s_green : s_red, PixelAt(0, 0));
    }

    [Fact]
    public void Cameras_draw_in_order_of_depth_and_only_their_layers()
    {
        var (low, high) = (CreateUICamera(), CreateUICamera(depth: 1));
        (high.Clear, high.CullingMask) = (ClearMode.Depth, new LayerMask(1 << 5));
        CreateSquare(s_red, new(0, 0, -50));
        CreateSquare(s_green, Vector3.Zero, size: 50).Object.Layer = 5;
        low.CullingMask = new LayerMask(1);
        _play.Step();
        AssertNear(s_green, PixelAt(0, 0));
        AssertNear(s_red, PixelAt(40, 0));
        AssertNear(Color.Black, PixelAt(80, 0));
    }

    [Theory]
    [InlineData(false, false, 1, 1, 1)]                     // without keywords, the square stays white
    [InlineData(false, true, 0, 1, 0)]                      // the green of the vertices tints the square
    [InlineData(true, false, 0, 0, 1)]                      // white becomes the highlight colour, blue
    public void Keywords_enable_features_of_the_grayscale_shader(
        bool colorsGrey, bool usesVertexColors, float r, float g, float b)
    {
        CreateUICamera();
        var square = CreateSquare(s_green, Vector3.Zero);
        var material = new Material(Shader.Grayscale);
        material.Set("_GrayscaleHighlightColor", s_blue);
        material.SetKeyword("USE_GRAYSCALE_COLORING", colorsGrey);
        material.SetKeyword("USE_VERTEX_COLORS", usesVertexColors);
        square.SharedMaterial = material;
        _play.Step();
        AssertNear(new(r, g, b), PixelAt(0, 0));
    }

    // ---- Filters, render textures, the last image ----

    private sealed class ReplacingFilter : Component, ICameraFilter
    {
        public Texture? Replacement;
        public void OnRendered(RenderTexture source, RenderTexture result)
        {
            if (Replacement is not null) Painter.Current.Copy(Replacement, result);
        }
    }

    [Fact]
    public void Camera_filter_can_replace_the_rendered_image_or_leave_it_unchanged()
    {
        var camera = CreateUICamera();
        CreateSquare(s_red, Vector3.Zero);
        camera.Object.Add<ScreenBufferLoadingScreen>();     // changes nothing until it is shown
        var filter = camera.Object.Add<ReplacingFilter>();
        _play.Step();
        AssertNear(s_red, PixelAt(0, 0));
        filter.Replacement = new Texture(4, 4);
        filter.Replacement.Pixels.Fill(new Color32(0, 0, 255, 255));
        _play.Step();
        AssertNear(s_blue, PixelAt(0, 0));
        filter.Enabled = false;
        _play.Step();
        AssertNear(s_red, PixelAt(0, 0));
    }

    [Fact]
    public void Disabled_camera_can_render_once_to_a_texture()
    {
        var camera = CreateUICamera();
        CreateSquare(s_red, Vector3.Zero);
        camera.Enabled = false;
        camera.Target = new RenderTexture(320, 180);
        camera.Render();
        var target = camera.Target;
        camera.Target = null;
        AssertNear(s_red, PixelAt(0, 0, target));
        AssertNear(Color.Black, PixelAt(100, 0, target));
    }

    [Fact]
    public void Last_image_stays_while_no_camera_is_enabled()
    {
        var camera = CreateUICamera();
        var square = CreateSquare(s_red, Vector3.Zero);
        _play.Step();
        camera.Enabled = false;
        square.Color = s_green;
        _play.Step(3);
        AssertNear(s_red, PixelAt(0, 0));
        camera.Enabled = true;
        _play.Step();
        AssertNear(s_green, PixelAt(0, 0));
    }

    [Fact]
    public void Screen_outside_all_viewports_is_black()
    {
        var camera = CreateUICamera();
        (camera.Viewport, camera.Background) = (new(0.25f, 0, 0.5f, 1), s_red);
        _play.Step();
        AssertNear(s_red, PixelAt(0, 0));
        AssertNear(Color.Black, PixelAt(-200, 0));
        AssertNear(Color.Black, PixelAt(200, 0));
    }

    /// <summary>
    /// The drivers of macOS refuse a framebuffer that draws to a colour buffer without an attachment, or reads from
    /// one. Software rendering accepts it, so this test checks what macOS would.
    /// </summary>
    [Fact]
    public void Framebuffers_only_use_color_buffers_that_have_an_attachment()
    {
        const uint drawBuffer0 = 0x8825, readBuffer = 0x0C02;
        const uint attachmentType = 0x8CD0, target = 0x8D40, complete = 0x8CD5;
        Quality.Set(Quality.Find("High"));
        // With a shadow map for static objects, another for moving ones, and post-processing.
        var (camera, _) = CreateStage();
        Objects.Copy(Resources.Load<SceneObject>("Models/floor")!).IsStatic = true;
        camera.Object.Add<ReplacingFilter>();
        var other = CreateUICamera();
        other.Target = new RenderTexture(320, 180);
        _play.Step(2);

        var names = Enumerable.Range(1, 999).Select(static name => (uint)name);
        uint[] framebuffers = [.. names.Where(static name => IsFramebuffer(name) != 0)];
        Assert.True(framebuffers.Length >= 6, $"only {framebuffers.Length} framebuffers: the scene no longer uses each kind");
        uint[] uses = [.. Enumerable.Range((int)drawBuffer0, 8).Select(static buffer => (uint)buffer), readBuffer];
        foreach (uint framebuffer in framebuffers)
        {
            BindFramebuffer(target, framebuffer);
            Assert.Equal(complete, CheckFramebufferStatus(target));
            foreach (uint use in uses)
            {
                GetInteger(use, out int buffer);
                if (buffer == 0) continue;
                GetAttachment(target, (uint)buffer, attachmentType, out int type);
                Assert.True(type != 0, $"framebuffer {framebuffer} uses colour buffer {buffer - 0x8CE0}, which has no attachment");
            }
        }
        BindFramebuffer(target, 0);
    }

    // ---- Stages ----

    private static (Camera Camera, SceneObject Tansy) CreateStage()
    {
        Objects.New("Light").Add<SceneLighting>();
        var camera = Objects.New("Camera").Add<Camera>();
        camera.IsMain = true;
        camera.Transform.LocalRotation = Maths.FromEuler(36, 0, 0);
        camera.Transform.LocalPosition = new Vector3(0, 0.9f, 0) - camera.Transform.Forward * 16;
        var tansy = Objects.Copy(Resources.Load<SceneObject>("Models/tansy")!);
        tansy.Transform.LocalPosition = new(2, 0, 1);
        return (camera, tansy);
    }

    /// <summary>Returns where a point is drawn, in pixels from the centre of the screen.</summary>
    private static Vector2 OnScreen(Camera camera, Vector3 point) =>
        camera.WorldToScreen(point).XY() - new Vector2(320, 180);

    [Theory, InlineData("Low"), InlineData("Medium"), InlineData("High")]
    public void Character_is_drawn_where_a_screen_ray_hits_it(string level)
    {
        Quality.Set(Quality.Find(level));
        var (camera, tansy) = CreateStage();
        _play.Step();
        var background = PixelAt(-300, 170);
        var body = tansy.InChildren<SkinnedRenderer>()!.WorldBounds;
        var screenPosition = camera.WorldToScreen(body.Center).XY();
        Assert.True(body.Intersects(camera.ScreenRay(screenPosition), out _));
        var pixel = PixelAt(screenPosition.X - 320, screenPosition.Y - 180);
        Assert.True(pixel.R > pixel.B + 0.2f, $"expected a honey-coloured coat, got {pixel} in front of {background}");
    }

    /// <summary>Draws the slanted edge of a square, from the top of the screen to its bottom.</summary>
    [Theory, InlineData("Low", false, false), InlineData("Medium", true, false), InlineData("High", true, true)]
    public void Quality_level_decides_which_edges_are_smooth_or_blurred(string level, bool isSmooth, bool isBlurred)
    {
        Quality.Set(Quality.Find(level));
        var (camera, tansy) = CreateStage();
        tansy.SetActive(false);
        var square = CreateSquare(Color.Black, default).Transform;
        square.LocalScale = new(0.2f);                      // 20 m wide, and larger than the view
        var view = camera.Transform;
        square.LocalRotation = view.LocalRotation * Maths.FromEuler(0, 0, 10);
        square.LocalPosition = view.LocalPosition + view.Forward * 16 + view.Right * 10;
        _play.Step(2);
        var image = new Texture();
        Painter.Current.Read(null, image);
        float middle = EdgeWidth(160), bottom = EdgeWidth(0);
        Assert.True(middle > 0.5f == isSmooth, $"the edge is {middle} pixels wide");
        Assert.True(bottom > 1.5f == isBlurred, $"the edge is {bottom} pixels wide at the bottom of the screen");

        // The average number of pixels whose colour is between those of the square and the background.
        float EdgeWidth(int firstRow)
        {
            const int rows = 20;
            int count = 0;
            for (int row = firstRow; row < firstRow + rows; row++)
            {
                var pixels = image.Pixels.Slice(row * image.Width, image.Width);
                float light = pixels[20].G, dark = pixels[^20].G;
                Assert.True(light > dark + 100, $"the edge is not in row {row}: {light}, {dark}");
                foreach (var pixel in pixels[20..^20])
                    if ((pixel.G - dark) / (light - dark) is > 0.1f and < 0.9f) count++;
            }
            return (float)count / rows;
        }
    }

    [Theory, InlineData("Low", false), InlineData("Medium", true), InlineData("High", false), InlineData("High", true)]
    public void Preparing_all_shaders_avoids_compilation_while_a_stage_is_drawn(string level, bool hasLamp)
    {
        Quality.Set(Quality.Find(level));
        if (hasLamp) Objects.New("Lamp").Add<Light>();
        while (Painter.Current.PrepareNext()) { }
        int programs = CountPrograms();
        var (camera, tansy) = CreateStage();
        Objects.Copy(Resources.Load<SceneObject>("Models/floor")!).IsStatic = true;
        Objects.New("Sparkles").Add<ParticleSystem>();
        var crate = Objects.Copy(Resources.Load<SceneObject>("Models/crate")!);
        crate.Transform.LocalScale = new(5);
        crate.Transform.LocalPosition = tansy.Transform.Position - new Vector3(0, 0, 4);
        var keepInSight = camera.Object.Add<KeepInSight>();
        (keepInSight.Target, keepInSight.Center) = (tansy.Transform, new(0, 0.6f, 0));
        _play.StepFor(1);
        // As when an object is highlighted.
        foreach (var renderer in Objects.FindActive<MeshRenderer>()) renderer.Material!.Set("_WhiteRatio", 0.5f);
        _play.Step();
        Assert.Equal(programs, CountPrograms());

        static int CountPrograms() => Enumerable.Range(1, 999).Count(static name => IsProgram((uint)name) != 0);
    }

    [Theory, InlineData("Low"), InlineData("High")]
    public void KeepInSight_shows_its_target_through_an_object_in_front_of_it(string level)
    {
        Quality.Set(Quality.Find(level));
        var (camera, tansy) = CreateStage();
        var body = OnScreen(camera, tansy.Transform.Position + new Vector3(0, 0.6f, 0));
        _play.Step();
        var (visible, ground) = (PixelAt(body.X, body.Y), PixelAt(body.X - 60, body.Y + 20));
        var crate = Objects.Copy(Resources.Load<SceneObject>("Models/crate")!);
        crate.Transform.LocalScale = new(5);
        crate.Transform.LocalPosition = tansy.Transform.Position - new Vector3(0, 0, 4);
        _play.Step();
        var (hidden, corner) = (PixelAt(body.X, body.Y), PixelAt(body.X - 60, body.Y + 20));
        bool isBodyHidden = Vector4.Distance(visible.AsVector, hidden.AsVector) > 0.2f;
        bool isGroundHidden = Vector4.Distance(ground.AsVector, corner.AsVector) > 0.2f;
        Assert.True(isBodyHidden && isGroundHidden, "the crate does not hide the character");

        var keepInSight = camera.Object.Add<KeepInSight>();
        (keepInSight.Target, keepInSight.Center) = (tansy.Transform, new(0, 0.6f, 0));
        _play.Step();
        AssertNear(visible, PixelAt(body.X, body.Y));
        AssertNear(ground, PixelAt(body.X - 60, body.Y + 20));

        crate.Transform.SetParent(tansy.Transform);         // the character carries the crate
        _play.StepFor(1);
        AssertNear(hidden, PixelAt(body.X, body.Y));
    }

    [Theory, InlineData("Models/lantern", true), InlineData("Models/garrow", false)]
    public void KeepInSight_hides_a_whole_lamp_but_never_a_character(string model, bool disappears)
    {
        var (camera, tansy) = CreateStage();
        var keepInSight = camera.Object.Add<KeepInSight>();
        (keepInSight.Target, keepInSight.Center) = (tansy.Transform, new(0, 0.6f, 0));
        var occluder = Objects.Copy(Resources.Load<SceneObject>(model)!);
        var collider = occluder.Add<CapsuleCollider>();
        (collider.Center, collider.Radius, collider.Height) = (new(0, 1.25f, 0), 0.3f, 2.5f);
        var beside = tansy.Transform.Position + new Vector3(-1.6f, 0, -1);
        var inFront = tansy.Transform.Position - Vector3.UnitZ;
        Assert.True(IsVisible(beside));
        Assert.Equal(!disappears, IsVisible(inFront));

        bool IsVisible(Vector3 position)
        {
            occluder.Transform.LocalPosition = position;
            float[] heights = [0.5f, 1, 2.2f];
            var parts = Array.ConvertAll(heights, height => OnScreen(camera, position + new Vector3(0, height, 0)));
            _play.StepFor(0.3f);
            var withOccluder = Array.ConvertAll(parts, static part => PixelAt(part.X, part.Y));
            occluder.SetActive(false);
            _play.Step();
            var withoutOccluder = Array.ConvertAll(parts, static part => PixelAt(part.X, part.Y));
            occluder.SetActive(true);
            var pixels = withOccluder.Zip(withoutOccluder);
            return pixels.Any(static pair => Vector4.Distance(pair.First.AsVector, pair.Second.AsVector) > 0.05f);
        }
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Object_hidden_by_KeepInSight_casts_no_shadow(bool isStatic)
    {
        var (camera, tansy) = CreateStage();
        Objects.Copy(Resources.Load<SceneObject>("Models/floor")!);
        var post = Objects.New("Post");
        post.IsStatic = isStatic;
        var crate = Objects.Copy(Resources.Load<SceneObject>("Models/crate")!, post.Transform);
        crate.Transform.LocalScale = new(1, 3.5f, 1);
        crate.Transform.LocalPosition = tansy.Transform.Position - Vector3.UnitZ;
        crate.Add<BoxCollider>();
        var sun = SceneLighting.Current!.SunDirection;
        var top = crate.Transform.Position + new Vector3(0, 1.6f, 0);
        var shadow = OnScreen(camera, (top - sun * (1.6f / sun.Y)).WithY(0));
        _play.Step();
        var dark = PixelAt(shadow.X, shadow.Y);
        var keepInSight = camera.Object.Add<KeepInSight>();
        (keepInSight.Target, keepInSight.Center) = (tansy.Transform, new(0, 0.6f, 0));
        _play.Step();
        var light = PixelAt(shadow.X, shadow.Y);
        Assert.True(light.R > dark.R + 0.1f, $"{light} is not lighter than {dark}");
        post.SetActive(false);
        _play.Step();
        AssertNear(light, PixelAt(shadow.X, shadow.Y));
    }

    [Theory, InlineData("Low"), InlineData("High")]
    public void Half_transparent_object_does_not_show_its_own_back_side(string level)
    {
        Quality.Set(Quality.Find(level));
        var (camera, tansy) = CreateStage();
        var post = Objects.New("Post");
        post.Transform.LocalPosition = tansy.Transform.Position - Vector3.UnitZ;
        var collider = post.Add<CapsuleCollider>();
        (collider.Center, collider.Radius, collider.Height) = (new(0, 1, 0), 0.25f, 2);
        post.Add<MeshRenderer>().SharedMaterials = [new Material(Shader.Toy)];
        // The triangles of the back side come first, so they are drawn before those of the front side.
        var mesh = post.Add<MeshFilter>().SharedMesh = new Mesh
        {
            Vertices = [.. ((float[])[0.2f, 0]).SelectMany(static z => (Vector3[])[new(-0.25f, 0, z), new(-0.25f, 2, z), new(0.25f, 2, z), new(0.25f, 0, z)])],
            Normals = [.. Enumerable.Repeat(-Vector3.UnitZ, 8)], Triangles = [0, 1, 2, 0, 2, 3, 4, 5, 6, 4, 6, 7]
        };
        var keepInSight = camera.Object.Add<KeepInSight>();
        (keepInSight.Target, keepInSight.Center) = (tansy.Transform, new(0, 0.6f, 0));
        var solid = PixelWithBackSide(backSide: s_red, fadingSeconds: 0);
        var faded = PixelWithBackSide(backSide: s_red, fadingSeconds: 0.1f);
        Assert.True(Vector4.Distance(solid.AsVector, faded.AsVector) > 0.1f, $"{faded} is as opaque as {solid}");
        var transparent = PixelWithBackSide(backSide: s_red, fadingSeconds: 1);
        Assert.True(Vector4.Distance(transparent.AsVector, faded.AsVector) > 0.1f, $"{faded} is already transparent");
        AssertNear(faded, PixelWithBackSide(backSide: s_green, fadingSeconds: 0.1f));

        Color PixelWithBackSide(Color backSide, float fadingSeconds)
        {
            mesh.Colors = [.. Enumerable.Repeat((Color32)backSide, 4), .. Enumerable.Repeat((Color32)s_red, 4)];
            keepInSight.Layers = default;
            _play.StepFor(2);
            keepInSight.Layers = LayerMask.All;
            if (fadingSeconds > 0) _play.StepFor(fadingSeconds);
            var center = camera.WorldToScreen(post.Transform.Position + Vector3.UnitY);
            return PixelAt(center.X - 320, center.Y - 180);
        }
    }

    [Fact]
    public void Rendering_a_camera_manually_uses_the_current_object_positions()
    {
        var (camera, tansy) = CreateStage();
        _play.Step();
        var before = OnScreen(camera, tansy.Transform.Position + new Vector3(0, 0.6f, 0));
        tansy.Transform.LocalPosition = new(-3, 0, 1);
        camera.Target = new RenderTexture(640, 360);
        camera.Render();
        var after = OnScreen(camera, tansy.Transform.Position + new Vector3(0, 0.6f, 0));
        Assert.True(PixelAt(after.X, after.Y, camera.Target).R > PixelAt(before.X, before.Y, camera.Target).R + 0.05f);
    }

    [Fact]
    public void Static_and_moving_objects_cast_shadows()
    {
        CreateStage().Tansy.SetActive(false);
        Objects.Copy(Resources.Load<SceneObject>("Models/floor")!);
        _play.Step();
        // The sun is behind the camera on the left, so shadows fall to the right.
        var bare = PixelAt(70, 0);
        var crate = Objects.New("Still");
        crate.IsStatic = true;
        var box = Objects.Copy(Resources.Load<SceneObject>("Models/crate")!, crate.Transform);
        box.Transform.LocalScale = new(3);
        _play.Step();
        Assert.True(PixelAt(70, 0).R < bare.R - 0.1f);
        box.Transform.LocalPosition = new(0, 0, 40);        // static objects can still be moved
        _play.Step();
        AssertNear(bare, PixelAt(70, 0));
        var walker = Objects.Copy(Resources.Load<SceneObject>("Models/crate")!);
        walker.Transform.LocalScale = new(3);
        long casters = Counters.Read("Shadow Casters Count");
        _play.Step();
        Assert.True(PixelAt(70, 0).R < bare.R - 0.1f);
        Assert.True(Counters.Read("Shadow Casters Count") > casters);
    }

    [Theory, InlineData("High"), InlineData("Low")]
    public void Shadow_moves_in_the_same_frame_as_an_object_that_was_at_rest(string level)
    {
        Quality.Set(Quality.Find(level));
        CreateStage().Tansy.SetActive(false);
        Objects.Copy(Resources.Load<SceneObject>("Models/floor")!);
        var crate = Objects.Copy(Resources.Load<SceneObject>("Models/crate")!).Transform;
        crate.LocalScale = new(3);
        var material = crate.Object.InChildren<MeshRenderer>()!.Material!;
        _play.Step(2);
        var dark = PixelAt(70, 0);
        _play.StepFor(1.5f);
        AssertNear(dark, PixelAt(70, 0));                   // the crate is at rest now, which must not change the image
        crate.LocalPosition = new(0, 0, 40);
        _play.Step();
        var bare = PixelAt(70, 0);
        Assert.True(bare.R > dark.R + 0.1f, $"{bare} is not lighter than {dark}");
        crate.LocalPosition = default;
        _play.StepFor(1.5f);
        AssertNear(dark, PixelAt(70, 0));
        material.Queue = 3000;                              // a transparent object casts no shadow
        _play.Step();
        AssertNear(bare, PixelAt(70, 0));
    }

    /// <summary>In deeper shade, cream would look grey.</summary>
    [Theory, InlineData("Low"), InlineData("Medium"), InlineData("High")]
    public void Shade_darkens_a_cream_muzzle_by_10_to_25_percent(string level)
    {
        Quality.Set(Quality.Find(level));
        var (camera, tansy) = CreateStage();
        tansy.Transform.LocalEuler = new(0, 180, 0);
        var muzzle = tansy.Transform.Find("root/hips/chest/neck/head/at.mouth")!.Position;
        camera.Transform.LocalPosition = muzzle - camera.Transform.Forward * 3;
        _play.Step(2);
        float inSun = BrightnessAroundCenter();
        var roof = Objects.Copy(Resources.Load<SceneObject>("Models/crate")!).Transform;
        (roof.LocalScale, roof.LocalPosition) = (new(4), muzzle + SceneLighting.Current!.SunDirection * 6);
        _play.Step(2);
        Assert.InRange(BrightnessAroundCenter() / inSun, 0.75f, 0.9f);

        static float BrightnessAroundCenter() => Enumerable.Range(0, 81)
            .Select(static i => PixelAt(i % 9 - 4, i / 9 - 4))
            .Average(static pixel => (pixel.R + pixel.G + pixel.B) / 3);
    }

    /// <summary>At the level "Low", the shadows of moving objects are only redrawn in every second frame.</summary>
    [Fact]
    public void Fast_prop_is_not_darkened_by_its_own_old_shadow()
    {
        Quality.Set(Quality.Find("Low"));
        CreateStage().Tansy.SetActive(false);
        var crate = Objects.Copy(Resources.Load<SceneObject>("Models/crate")!).Transform;
        crate.LocalScale = new(3);
        _play.Step(2);
        for (int i = 1; i <= 4; i++)
        {
            crate.LocalPosition = new(0, 0, 0.2f * i);       // away from the sun, which is behind the camera
            _play.Step();
            var moving = PixelAt(0, -20);
            _play.Step(2);                                  // the crate stands still, and its shadow has been redrawn
            AssertNear(PixelAt(0, -20), moving);
        }
    }

    [Fact]
    public void Shadows_do_not_flicker_while_the_camera_and_other_objects_move()
    {
        var (camera, tansy) = CreateStage();
        tansy.SetActive(false);
        var distant = Objects.Copy(Resources.Load<SceneObject>("Models/crate")!).Transform;
        distant.LocalPosition = new(0, 0, 200);
        foreach (float x in (float[])[0, 60])
        {
            Objects.Copy(Resources.Load<SceneObject>("Models/floor")!).Transform.LocalPosition = new(x, 0, 0);
            var crate = Objects.Copy(Resources.Load<SceneObject>("Models/crate")!).Transform;
            (crate.LocalPosition, crate.LocalScale) = (new(x, 0, 0), new(3));
        }
        _play.StepFor(1.5f);
        var (dark, draws) = (PixelAt(70, 0), Counters.Read("Draw Calls Count"));
        camera.Transform.LocalPosition += new Vector3(0.37f, 0, 0.21f);
        var (before, after) = (new Texture(), new Texture());
        _play.Step();
        Assert.Equal(draws, Counters.Read("Draw Calls Count"));     // no shadow was redrawn
        Painter.Current.Read(null, before);
        distant.LocalPosition = new(0, 0, 201);
        _play.Step();
        Painter.Current.Read(null, after);
        Assert.True(before.Pixels.SequenceEqual(after.Pixels));

        camera.Transform.LocalPosition += new Vector3(60 - 0.37f, 0, -0.21f);
        _play.Step();
        AssertNear(dark, PixelAt(70, 0));
    }

    [Fact]
    public void Shadow_ends_at_the_edge_of_the_shadow_range()
    {
        CreateStage().Tansy.SetActive(false);
        SceneLighting.Current!.ShadowRange = 1;
        Objects.Copy(Resources.Load<SceneObject>("Models/floor")!);
        Objects.New("Still").IsStatic = true;
        _play.Step();
        Color[] bare = [.. EdgePixels()];
        // Half of the crate is within the shadow range.
        var crate = Objects.Copy(Resources.Load<SceneObject>("Models/crate")!, Objects.Find("Still")!.Transform);
        (crate.Transform.LocalScale, crate.Transform.LocalPosition) = (new(3), new(3, 0, 0));
        _play.Step();
        foreach (var (before, after) in bare.Zip(EdgePixels())) AssertNear(before, after);

        IEnumerable<Color> EdgePixels() =>
            Enumerable.Range(-4, 9).SelectMany(row => (Color[])[PixelAt(-300, row * 40), PixelAt(300, row * 40)]);
    }

    [Theory, InlineData("Low"), InlineData("High")]
    public void Enabled_light_illuminates_only_nearby_objects(string level)
    {
        Quality.Set(Quality.Find(level));
        CreateStage().Tansy.SetActive(false);
        Objects.Copy(Resources.Load<SceneObject>("Models/floor")!);
        _play.Step();
        var (near, far) = (PixelAt(0, 0), PixelAt(250, 0));
        var lamp = Objects.New("Lamp").Add<Light>();
        (lamp.Transform.LocalPosition, lamp.Color, lamp.Range) = (new(0, 1, 0), s_blue, 3);
        _play.Step();
        Assert.True(PixelAt(0, 0).B > near.B + 0.1f, $"{PixelAt(0, 0)} has no more blue than {near}");
        AssertNear(far, PixelAt(250, 0));
        lamp.Enabled = false;
        _play.Step();
        AssertNear(near, PixelAt(0, 0));
    }

    [Fact]
    public void Pixels_of_a_drawn_texture_can_still_be_read_and_changed()
    {
        const string path = "Textures/Marks/News";
        var file = new Texture();
        file.Decode(Files.At(path)[0].ReadBytes());
        CreateUICamera();
        var square = CreateSquare(Color.White, Vector3.Zero);
        square.Sprite = Sprite.Of(Resources.Load<Texture>(path)!);
        _play.Step();

        var texture = square.Sprite!.Texture!;
        for (float coordinate = 0.05f; coordinate < 1; coordinate += 0.1f)
            Assert.Equal(file.IsOpaque(coordinate, 0.5f), texture.IsOpaque(coordinate, 0.5f));
        Assert.Equal(file.Pixels, texture.Pixels);
        texture.Pixels.Fill(new(0, 0, 255, 255));
        texture.Apply();
        _play.Step(2);
        AssertNear(s_blue, PixelAt(0, 0));
        Assert.Equal(new(0, 0, 255, 255), texture.Pixels[0]);
    }

    [Fact]
    public void Large_texture_stays_in_GPU_memory_only_while_it_is_drawn()
    {
        CreateUICamera();
        var square = CreateSquare(Color.White, Vector3.Zero);
        square.Sprite = Sprite.Of(Resources.Load<Texture>("Textures/Opening/SplashMark")!);
        _play.Step();
        // Textures of earlier tests are counted until they are finalized.
        GC.Collect();
        GC.WaitForPendingFinalizers();
        var (pixel, usedBytes) = (PixelAt(0, 0), Counters.Read("Used Textures Bytes"));
        _play.StepFor(100, delta: 1);
        Assert.Equal(usedBytes, Counters.Read("Used Textures Bytes"));

        square.Object.SetActive(false);
        _play.StepFor(100, delta: 1);
        Assert.InRange(usedBytes - Counters.Read("Used Textures Bytes"), 960 * 960 * 4, usedBytes);
        square.Object.SetActive(true);
        _play.Step();
        AssertNear(pixel, PixelAt(0, 0));
    }

    /// <summary>Decoding the images of a loading screen takes longer than a frame.</summary>
    [Fact]
    public void Loading_screen_reads_its_released_images_before_it_appears()
    {
        using var content = new TestContent().IncludeGameContent();
        content.Write("test/Screens/Mark.asset.json", """{"type": "LoadingScreenDescriptorAsset", "_data": {"_id": "Mark", "_sceneReference": "Scenes/Mark"}}""");
        content.Write("test/Scenes/Mark.scene.json", """
            {"objects": [{"name": "Mark", "components": [{"type": "FlowLoadingScreenBehaviour", "_id": "Mark", "_instance": "#./Canvas"}], "children": [
              {"name": "Canvas", "active": false, "rect": {}, "components": [{"type": "Canvas"}, {"type": "LoadingScreen"}], "children": [
                {"name": "Image", "rect": {"SizeDelta": [100, 100]}, "components": [{"type": "Image", "Sprite": "Textures/Opening/SplashMark"}]}
              ]}
            ]}]}
            """);
        const int imageBytes = 960 * 960 * 4;
        CreateUICamera();
        var service = new LoadingScreenService(Resources.Load<LoadingScreenDescriptorAsset>("Screens/Mark")!);
        long allocatedBytes = 0;                            // in the frame that has allocated most
        for (int journey = 0; journey < 2; journey++)
        {
            allocatedBytes = 0;
            service.ShowScreen();
            _play.StepUntil(() =>
            {
                long before = GC.GetAllocatedBytesForCurrentThread();
                _play.Step();
                allocatedBytes = Math.Max(allocatedBytes, GC.GetAllocatedBytesForCurrentThread() - before);
                return PixelAt(0, 0) != Color.Black;
            });
            long usedBytes = Counters.Read("Used Textures Bytes");
            service.HideScreen();
            _play.StepFor(100, delta: 1);
            Assert.InRange(usedBytes - Counters.Read("Used Textures Bytes"), imageBytes, usedBytes);
        }
        Assert.InRange(allocatedBytes, 0, imageBytes / 2);
    }

    [Fact]
    public void Sampling_a_large_texture_does_not_keep_it_in_memory()
    {
        CreateUICamera();
        var square = CreateSquare(Color.White, Vector3.Zero);
        var texture = Resources.Load<Texture>("Textures/Opening/SplashMark")!;
        square.Sprite = Sprite.Of(texture);
        _play.Step();
        texture.Sample(0.5f, 0.5f);
        long usedBytes = Counters.Read("Used Textures Bytes");
        square.Object.SetActive(false);
        _play.StepFor(100, delta: 1);
        Assert.InRange(usedBytes - Counters.Read("Used Textures Bytes"), 960 * 960 * 4, usedBytes);
    }

    [Fact]
    public void Rendering_an_unchanged_scene_allocates_nothing()
    {
        var (_, tansy) = CreateStage();
        Objects.New("Sparkles").Add<ParticleSystem>();
        _play.Step(120);
        Assert.Equal(0, Play.AllocatedBytes(() =>
        {
            for (int i = 0; i < 12; i++)
            {
                tansy.Transform.LocalEuler = new(0, i, 0);
                FrameLoop.Step(1 / 60f);
            }
        }));
    }

    [Theory, InlineData(true), InlineData(false)]
    public void Unused_GPU_resources_are_released(bool isDestroyed)
    {
        CreateUICamera();
        CreateSquare(s_red, Vector3.Zero);
        _play.Step(3);
        var before = CountGpuResources();
        for (int round = 0; round < 5; round++)
        {
            ShowSquares();
            GC.Collect();
            // Releases the resources of textures that were not destroyed explicitly.
            GC.WaitForPendingFinalizers();
            _play.Step(3);
        }
        // A few resources may remain, because reused lists still refer to the objects that they contained last.
        Assert.InRange(CountGpuResources().Buffers, before.Buffers, before.Buffers + 20);
        Assert.InRange(CountGpuResources().Textures, before.Textures, before.Textures + 10);

        // A method of its own, because local variables would keep the objects alive.
        void ShowSquares()
        {
            var squares = Enumerable.Range(0, 10).Select(i => CreateSquare(s_blue, new(i * 20, 0, 0))).ToArray();
            _play.Step(3);
            foreach (var square in squares)
            {
                if (isDestroyed) Objects.Destroy(square.Sprite!.Texture);
                Objects.Destroy(square.Object);
            }
            _play.Step();
        }

        static (int Buffers, int Textures) CountGpuResources()
        {
            int buffers = Enumerable.Range(1, 9999).Count(static name => IsBuffer((uint)name) != 0);
            int textures = Enumerable.Range(1, 9999).Count(static name => IsTexture((uint)name) != 0);
            return (buffers, textures);
        }
    }

    [DllImport("libGL.so.1", EntryPoint = "glIsBuffer")]
    private static extern byte IsBuffer(uint name);

    [DllImport("libGL.so.1", EntryPoint = "glIsTexture")]
    private static extern byte IsTexture(uint name);

    [DllImport("libGL.so.1", EntryPoint = "glIsProgram")]
    private static extern byte IsProgram(uint name);

    [DllImport("libGL.so.1", EntryPoint = "glIsFramebuffer")]
    private static extern byte IsFramebuffer(uint name);

    [DllImport("libGL.so.1", EntryPoint = "glBindFramebuffer")]
    private static extern void BindFramebuffer(uint target, uint name);

    [DllImport("libGL.so.1", EntryPoint = "glCheckFramebufferStatus")]
    private static extern uint CheckFramebufferStatus(uint target);

    [DllImport("libGL.so.1", EntryPoint = "glGetFramebufferAttachmentParameteriv")]
    private static extern void GetAttachment(uint target, uint attachment, uint property, out int value);

    [DllImport("libGL.so.1", EntryPoint = "glGetIntegerv")]
    private static extern void GetInteger(uint property, out int value);
}
