using System.Runtime.InteropServices;
using Desktop.Drawing;

namespace Desktop.Tests;

/// <summary>Small scenes drawn for real, and a look at single pixels. Needs a screen, as "./test" gives one.</summary>
public sealed class PictureTests : IDisposable
{
    private static readonly Color red = new(1, 0, 0), green = new(0, 1, 0), blue = new(0, 0, 1);

    private readonly Play play = new();
    private readonly Window window;

    public PictureTests() => window = new Window(640, 360, "Test", isHidden: true);

    public void Dispose()
    {
        window.Dispose();
        play.Dispose();
    }

    private static Camera Gui(float depth = 0)
    {
        var camera = Objects.New("GUICamera").Add<Camera>();
        (camera.Orthographic, camera.OrthographicSize, camera.Depth, camera.Background) = (true, 180, depth, Color.Black);
        camera.Transform.LocalPosition = new(0, 0, -600);
        return camera;
    }

    private static SpriteRenderer Plate(Color color, Vector3 at, int order = 0, float size = 100)
    {
        var plate = Objects.New("Plate").Add<SpriteRenderer>();
        var picture = new Texture((int)size, (int)size);
        picture.Pixels.Fill(new Color32(255, 255, 255, 255));
        (plate.Sprite, plate.Color, plate.SortingOrder, plate.Transform.LocalPosition) = (Sprite.Of(picture), color, order, at);
        return plate;
    }

    /// <summary>What is seen there, in pixels from the middle of the screen.</summary>
    private static Color At(float x, float y, RenderTexture? of = null)
    {
        var picture = new Texture();
        Painter.Current.Read(of, picture);
        return picture.Pixels[(int)(picture.Height / 2f + y) * picture.Width + (int)(picture.Width / 2f + x)];
    }

    private static void AssertNear(Color wanted, Color seen) =>
        Assert.True(Vector4.Distance(wanted.AsVector, seen.AsVector) < 0.05f, $"wanted {wanted}, saw {seen}");

    [Fact]
    public void What_was_given_back_after_loading_is_there_when_something_new_is_drawn()
    {
        Gui();
        play.Step();
        for (int i = 0; i < 2; i++) SystemMemory.ReleaseCode();       // what lies where it lay the last time
        Plate(green, Vector3.Zero);
        play.Step();
        AssertNear(green, At(0, 0));
    }

    // ---- Order ----

    [Theory]
    [InlineData(0, -3, 0, 0, true)]                          // the nearer one lies on top, whichever came first
    [InlineData(-3, 0, 0, 0, false)]
    [InlineData(-500, -2.9f, 0, 0, false)]
    [InlineData(-3, 0, 0, 1, true)]                          // unless their order says otherwise
    [InlineData(0, 0, 0, 0, true)]                           // of equal ones the younger
    public void Flat_things_lie_over_each_other_by_their_z(float firstZ, float secondZ, int firstOrder, int secondOrder, bool secondIsOnTop)
    {
        Gui();
        Plate(red, new(0, 0, firstZ), firstOrder);
        Plate(green, new(0, 0, secondZ), secondOrder);
        play.Step();
        AssertNear(secondIsOnTop ? green : red, At(0, 0));
    }

    [Fact]
    public void Cameras_draw_over_each_other_by_depth_and_see_only_their_layers()
    {
        var (low, high) = (Gui(), Gui(depth: 1));
        (high.Clear, high.CullingMask) = (ClearMode.Depth, new LayerMask(1 << 5));
        Plate(red, new(0, 0, -50));
        Plate(green, Vector3.Zero, size: 50).Object.Layer = 5;
        low.CullingMask = new LayerMask(1);
        play.Step();
        AssertNear(green, At(0, 0));
        AssertNear(red, At(40, 0));
        AssertNear(Color.Black, At(80, 0));
    }

    [Theory]
    [InlineData(false, false, 1, 1, 1)]                      // the white plate as it is
    [InlineData(false, true, 0, 1, 0)]                       // dyed
    [InlineData(true, false, 0, 0, 1)]                       // white takes the highlight's colour
    public void Keywords_say_what_the_grey_shader_does(bool colorsGrey, bool usesVertexColors, float r, float g, float b)
    {
        Gui();
        var plate = Plate(green, Vector3.Zero);
        var grey = new Material(Shader.Grayscale);
        grey.Set("_GrayscaleHighlightColor", blue);
        grey.Keyword("USE_GRAYSCALE_COLORING", colorsGrey);
        grey.Keyword("USE_VERTEX_COLORS", usesVertexColors);
        plate.SharedMaterial = grey;
        play.Step();
        AssertNear(new(r, g, b), At(0, 0));
    }

    // ---- Filters, targets, the last picture ----

    private sealed class Swap : Component, ICameraFilter
    {
        public Texture? Other;
        public void OnRendered(RenderTexture picture, RenderTexture shown)
        {
            if (Other is not null) Painter.Current.Copy(Other, shown);
        }
    }

    [Fact]
    public void A_filter_leaves_the_picture_or_puts_another_one_in_its_place()
    {
        var camera = Gui();
        Plate(red, Vector3.Zero);
        var filter = camera.Object.Add<Swap>();
        play.Step();
        AssertNear(red, At(0, 0));
        filter.Other = new Texture(4, 4);
        filter.Other.Pixels.Fill(new Color32(0, 0, 255, 255));
        play.Step();
        AssertNear(blue, At(0, 0));
        filter.Enabled = false;
        play.Step();
        AssertNear(red, At(0, 0));
    }

    [Fact]
    public void A_camera_that_is_off_draws_once_into_a_texture()
    {
        var camera = Gui();
        Plate(red, Vector3.Zero);
        camera.Enabled = false;
        camera.Target = new RenderTexture(320, 180);
        camera.Render();
        var picture = camera.Target;
        camera.Target = null;
        AssertNear(red, At(0, 0, picture));
        AssertNear(Color.Black, At(100, 0, picture));
    }

    [Fact]
    public void The_last_picture_stays_while_no_camera_draws()
    {
        var camera = Gui();
        var plate = Plate(red, Vector3.Zero);
        play.Step();
        camera.Enabled = false;
        plate.Color = green;
        play.Step(3);
        AssertNear(red, At(0, 0));
        camera.Enabled = true;
        play.Step();
        AssertNear(green, At(0, 0));
    }

    [Fact]
    public void What_a_viewport_leaves_free_stays_black()
    {
        var camera = Gui();
        (camera.Viewport, camera.Background) = (new(0.25f, 0, 0.5f, 1), red);
        play.Step();
        AssertNear(red, At(0, 0));
        AssertNear(Color.Black, At(-200, 0));
        AssertNear(Color.Black, At(200, 0));
    }

    // ---- Places ----

    private static (Camera Camera, SceneObject Tansy) Place()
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

    [Theory, InlineData("Low"), InlineData("Medium"), InlineData("High")]
    public void A_click_on_a_Trotling_meets_it(string level)
    {
        Quality.Set(Quality.Find(level));
        var (camera, tansy) = Place();
        play.Step();
        var haze = At(-300, 170);
        var body = tansy.InChildren<SkinnedRenderer>()!.WorldBounds;
        var click = camera.WorldToScreen(body.Center).XY();
        Assert.True(body.Intersects(camera.ScreenRay(click), out _));
        var seen = At(click.X - 320, click.Y - 180);
        Assert.True(seen.R > seen.B + 0.2f, $"no honey-coloured coat there, but {seen} in {haze}");
    }

    [Theory, InlineData("Low"), InlineData("High")]
    public void Who_is_kept_in_sight_is_seen_through_what_stands_before(string level)
    {
        Quality.Set(Quality.Find(level));
        var (camera, tansy) = Place();
        var body = camera.WorldToScreen(tansy.Transform.Position + new Vector3(0, 0.6f, 0)).XY() - new Vector2(320, 180);
        play.Step();
        var open = At(body.X, body.Y);
        var box = Objects.Copy(Resources.Load<SceneObject>("Models/crate")!);
        (box.Transform.LocalScale, box.Transform.LocalPosition) = (new(5), tansy.Transform.Position - new Vector3(0, 0, 4));
        play.Step();
        var (hidden, corner) = (At(body.X, body.Y), At(body.X - 60, body.Y - 20));
        Assert.True(Vector4.Distance(open.AsVector, hidden.AsVector) > 0.2f, "the crate does not hide her");

        var sight = camera.Object.Add<KeepInSight>();
        (sight.Target, sight.Center) = (tansy.Transform, new(0, 0.6f, 0));
        play.Step();
        AssertNear(open, At(body.X, body.Y));
        AssertNear(corner, At(body.X - 60, body.Y - 20));

        box.Transform.SetParent(tansy.Transform);           // she carries it
        play.Step();
        AssertNear(hidden, At(body.X, body.Y));
    }

    /// <summary>With a hole in it its top would hang in the air. But nobody goes for anybody.</summary>
    [Theory, InlineData("Models/lantern", true), InlineData("Models/garrow", false)]
    public void A_lamp_before_whom_is_kept_in_sight_goes_as_a_whole(string who, bool goes)
    {
        var (camera, tansy) = Place();
        var sight = camera.Object.Add<KeepInSight>();
        (sight.Target, sight.Center) = (tansy.Transform, new(0, 0.6f, 0));
        var stranger = Objects.Copy(Resources.Load<SceneObject>(who)!);
        var trunk = stranger.Add<CapsuleCollider>();
        (trunk.Center, trunk.Radius, trunk.Height) = (new(0, 1.25f, 0), 0.3f, 2.5f);
        Vector3 aside = tansy.Transform.Position + new Vector3(-1.6f, 0, -1), before = tansy.Transform.Position - Vector3.UnitZ;
        Assert.True(IsSeen(aside));
        Assert.Equal(!goes, IsSeen(before));

        bool IsSeen(Vector3 spot)
        {
            stranger.Transform.LocalPosition = spot;
            Vector2[] parts = [.. ((float[])[0.5f, 1, 2.2f]).Select(height => camera.WorldToScreen(spot + new Vector3(0, height, 0)).XY() - new Vector2(320, 180))];
            play.Step();
            var seen = Array.ConvertAll(parts, static part => At(part.X, part.Y));
            stranger.SetActive(false);
            play.Step();
            var without = Array.ConvertAll(parts, static part => At(part.X, part.Y));
            stranger.SetActive(true);
            return seen.Zip(without).Any(static pair => Vector4.Distance(pair.First.AsVector, pair.Second.AsVector) > 0.05f);
        }
    }

    [Theory, InlineData(false), InlineData(true)]
    public void What_goes_before_whom_is_kept_in_sight_takes_its_shadow_along(bool isStill)
    {
        var (camera, tansy) = Place();
        Objects.Copy(Resources.Load<SceneObject>("Models/floor")!);
        var post = Objects.New("Post");
        post.IsStatic = isStill;
        var wood = Objects.Copy(Resources.Load<SceneObject>("Models/crate")!, post.Transform);
        (wood.Transform.LocalScale, wood.Transform.LocalPosition) = (new(1, 3.5f, 1), tansy.Transform.Position - Vector3.UnitZ);
        wood.Add<BoxCollider>();
        var sun = SceneLighting.Current!.SunDirection;
        var shade = camera.WorldToScreen((wood.Transform.Position + new Vector3(0, 1.6f, 0) - sun * (1.6f / sun.Y)).WithY(0)).XY() - new Vector2(320, 180);
        play.Step();
        var dark = At(shade.X, shade.Y);
        var sight = camera.Object.Add<KeepInSight>();
        (sight.Target, sight.Center) = (tansy.Transform, new(0, 0.6f, 0));
        play.Step();
        var light = At(shade.X, shade.Y);
        Assert.True(light.R > dark.R + 0.1f, $"{light} after {dark}");
        post.SetActive(false);
        play.Step();
        AssertNear(light, At(shade.X, shade.Y));
    }

    [Fact]
    public void What_fades_before_whom_is_kept_in_sight_hides_its_own_far_side()
    {
        var (camera, tansy) = Place();
        var post = Objects.New("Post");
        post.Transform.LocalPosition = tansy.Transform.Position + new Vector3(0.6f, 0, -1);
        var foot = post.Add<CapsuleCollider>();
        (foot.Center, foot.Radius, foot.Height) = (new(0, 1, 0), 0.25f, 2);
        post.Add<MeshRenderer>().SharedMaterials = [new Material(Shader.Toy)];
        // The far side comes first.
        var boards = post.Add<MeshFilter>().SharedMesh = new Mesh
        {
            Vertices = [.. ((float[])[0.2f, 0]).SelectMany(static z => (Vector3[])[new(-0.25f, 0, z), new(-0.25f, 2, z), new(0.25f, 2, z), new(0.25f, 0, z)])],
            Normals = [.. Enumerable.Repeat(-Vector3.UnitZ, 8)], Triangles = [0, 1, 2, 0, 2, 3, 4, 5, 6, 4, 6, 7]
        };
        var solid = See(behind: red);
        var sight = camera.Object.Add<KeepInSight>();
        (sight.Target, sight.Center) = (tansy.Transform, new(0, 0.6f, 0));
        var faded = See(behind: red);
        Assert.True(Vector4.Distance(solid.AsVector, faded.AsVector) > 0.1f, $"{faded} is as solid as {solid}");
        AssertNear(faded, See(behind: green));

        Color See(Color behind)
        {
            boards.Colors = [.. Enumerable.Repeat((Color32)behind, 4), .. Enumerable.Repeat((Color32)red, 4)];
            play.Step();
            var middle = camera.WorldToScreen(post.Transform.Position + Vector3.UnitY);
            return At(middle.X - 320, middle.Y - 180);
        }
    }

    [Fact]
    public void A_picture_taken_between_frames_shows_the_pose_of_that_moment()
    {
        var (camera, tansy) = Place();
        play.Step();
        var before = camera.WorldToScreen(tansy.Transform.Position + new Vector3(0, 0.6f, 0)).XY() - new Vector2(320, 180);
        tansy.Transform.LocalPosition = new(-3, 0, 1);
        camera.Target = new RenderTexture(640, 360);
        camera.Render();
        var after = camera.WorldToScreen(tansy.Transform.Position + new Vector3(0, 0.6f, 0)).XY() - new Vector2(320, 180);
        Assert.True(At(after.X, after.Y, camera.Target).R > At(before.X, before.Y, camera.Target).R + 0.05f);
    }

    [Fact]
    public void Still_things_throw_shadows_and_so_do_walkers()
    {
        Place().Tansy.SetActive(false);
        Objects.Copy(Resources.Load<SceneObject>("Models/floor")!);
        play.Step();
        // The sun stands behind on the left: shadows fall to the right.
        var bare = At(70, 0);
        var crate = Objects.New("Still");
        crate.IsStatic = true;
        var box = Objects.Copy(Resources.Load<SceneObject>("Models/crate")!, crate.Transform);
        box.Transform.LocalScale = new(3);
        play.Step();
        Assert.True(At(70, 0).R < bare.R - 0.1f);
        box.Transform.LocalPosition = new(0, 0, 40);         // moved after all
        play.Step();
        AssertNear(bare, At(70, 0));
        var walker = Objects.Copy(Resources.Load<SceneObject>("Models/crate")!);
        walker.Transform.LocalScale = new(3);
        long casters = Counters.Read("Shadow Casters Count");
        play.Step();
        Assert.True(At(70, 0).R < bare.R - 0.1f);
        Assert.True(Counters.Read("Shadow Casters Count") > casters);
    }

    [Theory, InlineData("High"), InlineData("Low")]
    public void What_lay_at_rest_takes_its_shadow_along_in_the_frame_in_which_it_is_pushed(string level)
    {
        Quality.Set(Quality.Find(level));
        Place().Tansy.SetActive(false);
        Objects.Copy(Resources.Load<SceneObject>("Models/floor")!);
        var crate = Objects.Copy(Resources.Load<SceneObject>("Models/crate")!).Transform;
        crate.LocalScale = new(3);
        var paint = crate.Object.InChildren<MeshRenderer>()!.Material!;
        play.Step(2);
        var dark = At(70, 0);
        play.StepFor(1.5f);
        AssertNear(dark, At(70, 0));                         // it has come to rest, and nobody sees that
        crate.LocalPosition = new(0, 0, 40);
        play.Step();
        var bare = At(70, 0);
        Assert.True(bare.R > dark.R + 0.1f, $"{bare} after {dark}");
        crate.LocalPosition = default;
        play.StepFor(1.5f);
        AssertNear(dark, At(70, 0));
        paint.Queue = 3000;                                  // what turns transparent where it lies throws none
        play.Step();
        AssertNear(bare, At(70, 0));
    }

    [Fact]
    public void No_shadow_shivers_when_something_begins_to_move_and_none_is_left_behind_by_the_view()
    {
        var (camera, tansy) = Place();
        tansy.SetActive(false);
        var unseen = Objects.Copy(Resources.Load<SceneObject>("Models/crate")!).Transform;
        unseen.LocalPosition = new(0, 0, 200);
        foreach (float x in (float[])[0, 60])
        {
            Objects.Copy(Resources.Load<SceneObject>("Models/floor")!).Transform.LocalPosition = new(x, 0, 0);
            var crate = Objects.Copy(Resources.Load<SceneObject>("Models/crate")!).Transform;
            (crate.LocalPosition, crate.LocalScale) = (new(x, 0, 0), new(3));
        }
        play.StepFor(1.5f);
        var (dark, draws) = (At(70, 0), Counters.Read("Draw Calls Count"));
        camera.Transform.LocalPosition += new Vector3(0.37f, 0, 0.21f);
        var (before, after) = (new Texture(), new Texture());
        play.Step();
        Assert.Equal(draws, Counters.Read("Draw Calls Count"));                // no shadow was drawn anew
        Painter.Current.Read(null, before);
        unseen.LocalPosition = new(0, 0, 201);
        play.Step();
        Painter.Current.Read(null, after);
        Assert.True(before.Pixels.SequenceEqual(after.Pixels));

        camera.Transform.LocalPosition += new Vector3(60 - 0.37f, 0, -0.21f);
        play.Step();
        AssertNear(dark, At(70, 0));
    }

    [Fact]
    public void A_shadow_ends_where_the_sun_looks_no_farther()
    {
        Place().Tansy.SetActive(false);
        SceneLighting.Current!.ShadowRange = 1;
        Objects.Copy(Resources.Load<SceneObject>("Models/floor")!);
        Objects.New("Still").IsStatic = true;
        play.Step();
        Color[] bare = [.. Rim()];
        // It stands half within the sun's view.
        var crate = Objects.Copy(Resources.Load<SceneObject>("Models/crate")!, Objects.Find("Still")!.Transform);
        (crate.Transform.LocalScale, crate.Transform.LocalPosition) = (new(3), new(3, 0, 0));
        play.Step();
        foreach (var (before, after) in bare.Zip(Rim())) AssertNear(before, after);

        IEnumerable<Color> Rim() => Enumerable.Range(-4, 9).SelectMany(row => (Color[])[At(-300, row * 40), At(300, row * 40)]);
    }

    [Theory, InlineData("Low"), InlineData("High")]
    public void A_lamp_shines_on_what_is_near_while_it_is_on(string level)
    {
        Quality.Set(Quality.Find(level));
        Place().Tansy.SetActive(false);
        Objects.Copy(Resources.Load<SceneObject>("Models/floor")!);
        play.Step();
        var (near, far) = (At(0, 0), At(250, 0));
        var lamp = Objects.New("Lamp").Add<Light>();
        (lamp.Transform.LocalPosition, lamp.Color, lamp.Range) = (new(0, 1, 0), blue, 3);
        play.Step();
        Assert.True(At(0, 0).B > near.B + 0.1f, $"{At(0, 0)} after {near}");
        AssertNear(far, At(250, 0));
        lamp.Enabled = false;
        play.Step();
        AssertNear(near, At(0, 0));
    }

    [Fact]
    public void A_picture_of_the_content_that_was_drawn_can_still_be_touched_read_and_painted()
    {
        const string path = "Textures/Marks/News";
        var file = new Texture();
        file.Decode(Files.At(path)[0].ReadBytes());
        Gui();
        var drawn = Plate(Color.White, Vector3.Zero);
        drawn.Sprite = Sprite.Of(Resources.Load<Texture>(path)!);
        play.Step();

        var picture = drawn.Sprite!.Texture!;
        for (float at = 0.05f; at < 1; at += 0.1f) Assert.Equal(file.IsOpaque(at, 0.5f), picture.IsOpaque(at, 0.5f));
        Assert.Equal(file.Pixels, picture.Pixels);
        picture.Pixels.Fill(new(0, 0, 255, 255));
        picture.Apply();
        play.Step(2);
        AssertNear(blue, At(0, 0));
        Assert.Equal(new(0, 0, 255, 255), picture.Pixels[0]);
    }

    [Fact]
    public void A_large_picture_lies_on_the_card_only_as_long_as_somebody_sees_it()
    {
        Gui();
        var plate = Plate(Color.White, Vector3.Zero);
        plate.Sprite = Sprite.Of(Resources.Load<Texture>("Textures/Opening/SplashMark")!);
        play.Step();
        var (seen, held) = (At(0, 0), Counters.Read("Used Textures Bytes"));
        play.StepFor(100, delta: 1);
        Assert.Equal(held, Counters.Read("Used Textures Bytes"));

        plate.Object.SetActive(false);
        play.StepFor(100, delta: 1);
        Assert.InRange(held - Counters.Read("Used Textures Bytes"), 960 * 960 * 4, held);
        plate.Object.SetActive(true);
        play.Step();
        AssertNear(seen, At(0, 0));
    }

    [Fact]
    public void A_steady_picture_leaves_no_garbage()
    {
        var (_, tansy) = Place();
        Objects.New("Sparkles").Add<ParticleSystem>();
        play.Step(120);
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
    public void What_nobody_needs_any_more_leaves_the_graphics_card(bool isDestroyed)
    {
        Gui();
        Plate(red, Vector3.Zero);
        play.Step(3);
        var before = OnCard();
        for (int round = 0; round < 5; round++)
        {
            ShowPlates();
            GC.Collect();
            GC.WaitForPendingFinalizers();                   // of those that were only forgotten
            play.Step(3);
        }
        // Lists that are used again may still know what was last in them.
        Assert.InRange(OnCard().Buffers, before.Buffers, before.Buffers + 20);
        Assert.InRange(OnCard().Textures, before.Textures, before.Textures + 10);

        // In a method of its own, or its variables would keep them alive.
        void ShowPlates()
        {
            var plates = Enumerable.Range(0, 10).Select(i => Plate(blue, new(i * 20, 0, 0))).ToArray();
            play.Step(3);
            foreach (var plate in plates)
            {
                if (isDestroyed) Objects.Destroy(plate.Sprite!.Texture);
                Objects.Destroy(plate.Object);
            }
            play.Step();
        }

        static (int Buffers, int Textures) OnCard() => (Enumerable.Range(1, 9999).Count(static name => IsBuffer((uint)name) != 0), Enumerable.Range(1, 9999).Count(static name => IsTexture((uint)name) != 0));
    }

    [DllImport("libGL.so.1", EntryPoint = "glIsBuffer")]
    private static extern byte IsBuffer(uint name);

    [DllImport("libGL.so.1", EntryPoint = "glIsTexture")]
    private static extern byte IsTexture(uint name);
}
