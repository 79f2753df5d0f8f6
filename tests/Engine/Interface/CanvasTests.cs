namespace Engine.Tests;

public sealed class CanvasTests
{
    private static Texture CreateTexture(string name, int size = 8)
    {
        var texture = new Texture(size, size) { Name = name };
        texture.Pixels.Fill(new Color32(255, 255, 255, 255));
        return texture;
    }

    private static Rect DrawnArea(Canvas canvas)
    {
        var bounds = canvas.DrawnMesh!.Bounds;
        var origin = canvas.Transform.ToLocal(Vector3.Zero).XY();
        return Rect.Between(bounds.Min.XY() - origin, bounds.Max.XY() - origin);
    }

    [Fact]
    public void Images_with_the_same_texture_share_a_batch_unless_others_overlap_them()
    {
        using var ui = new TestCanvas();
        var (wood, felt) = (Sprite.Of(CreateTexture("wood")), Sprite.Of(CreateTexture("felt")));
        for (int i = 0; i < 6; i++) ui.New<Image>("Tile", i * 100, 0, 90, 90).Sprite = i % 2 == 0 ? wood : felt;
        ui.Play.Step();
        Assert.Equal(["wood", "felt"], ui.Canvas.SharedMaterials.Select(m => m.MainTexture!.Name));

        ui.New<Image>("On the first", 20, 20, 20, 20).Sprite = felt;
        ui.New<Image>("On that", 25, 25, 10, 10).Sprite = wood;
        ui.Play.Step();
        Assert.Equal(["wood", "felt", "wood"], ui.Canvas.SharedMaterials.Select(m => m.MainTexture!.Name));
    }

    [Fact]
    public void RectMask_clips_drawing_and_touches()
    {
        using var ui = new TestCanvas();
        var outer = ui.New<RectMask>("Outer", 100, 100, 200, 200);
        outer.Object.Get<Image>()!.Enabled = false;
        var inner = ui.New<RectMask>("Inner", 100, 0, 300, 50, outer.Transform);
        inner.Object.Get<Image>()!.Enabled = false;
        var picture = ui.New<Image>("Picture", -500, -500, 1000, 1000, inner.Transform);
        ui.Play.Step();
        Assert.Equal(new Rect(200, 100, 100, 50), DrawnArea(ui.Canvas));

        var hits = new List<RayResult>();
        ui.System.RaycastAll(new PointerEvent(ui.System) { Position = new(250, 120) }, hits);
        Assert.Same(picture.Object, Assert.Single(hits).Object);
        ui.System.RaycastAll(new PointerEvent(ui.System) { Position = new(250, 170) }, hits);
        Assert.Empty(hits);
    }

    [Fact]
    public void Mask_clips_to_the_shape_of_its_image()
    {
        using var ui = new TestCanvas();
        var disc = new Texture(32, 32);
        for (int i = 0; i < 32 * 32; i++)
        {
            var pixel = new Vector2(i % 32 + 0.5f, i / 32 + 0.5f);
            bool isInDisc = Vector2.Distance(pixel, new(16)) < 16;
            disc.Pixels[i] = new Color32(255, 255, 255, (byte)(isInDisc ? 255 : 0));
        }
        var frame = ui.New<Image>("Frame", 100, 100, 200, 200);
        frame.Sprite = Sprite.Of(disc);
        frame.Object.Add<Mask>().ShowPicture = false;
        var portrait = ui.New<Image>("Portrait", 0, 0, 400, 400, frame.Transform);
        ui.Play.Step();
        Assert.Equal(new Rect(100, 100, 200, 200), DrawnArea(ui.Canvas));
        var mesh = ui.Canvas.DrawnMesh!;
        var corner = ui.Canvas.Transform.ToLocal(new(100, 100, 0));
        for (int i = 0; i < 4; i++)
        {
            var expected = (mesh.Vertices[i] - corner).XY() / 200;
            Assert.True(Vector2.Distance(expected, mesh.Uv2[i]) < 1e-4f);
        }

        var hits = new List<RayResult>();
        ui.System.RaycastAll(new PointerEvent(ui.System) { Position = new(200, 200) }, hits);
        Assert.Contains(hits, hit => hit.Object == portrait.Object);
        ui.System.RaycastAll(new PointerEvent(ui.System) { Position = new(110, 110) }, hits);
        Assert.DoesNotContain(hits, hit => hit.Object == portrait.Object);
    }

    [Fact]
    public void Sliced_image_keeps_its_border_size_and_repeats_its_texture()
    {
        using var ui = new TestCanvas();
        var image = ui.New<Image>("Panel", 0, 0, 207, 100);
        image.Sprite = new Sprite
        {
            Texture = CreateTexture("panel", 64),
            Rect = new(0, 0, 64, 64),
            Border = new(20),
            Repeats = true
        };
        var mesh = new VertexList();
        image.BuildMesh(mesh);
        var columns = mesh.Vertices.ToArray().Select(v => v.Position.X).Distinct().Order();
        Assert.Equal([0, 20, 187, 207], columns.Where(x => x is <= 20 or >= 187));
        Assert.Equal(4 + 2 * 7 + 2 * 3 + 7 * 3, mesh.TriangleCount / 2);

        for (int i = 0; i < mesh.Count; i += 4)
        {
            var size = (mesh[i + 2].Position - mesh[i].Position).XY();
            var sizeInTexture = mesh[i + 2].UV - mesh[i].UV;
            Assert.Equal(size / 64, sizeInTexture, (a, b) => Vector2.Distance(a, b) < 1e-4f);
        }

        image.Rect.SizeDelta = new(10, 10);                                 // smaller than the borders of the image
        mesh.Clear();
        image.BuildMesh(mesh);
        Assert.All(mesh.Vertices.ToArray(), v => Assert.InRange(v.Position.X, 0, 10.001f));
    }

    [Fact]
    public void Image_without_a_sprite_is_visible_only_if_its_color_was_set()
    {
        using var play = new Play();
        using var content = new TestContent();
        content.Write("test/Waiting.template.json", """{"name": "Waiting", "rect": {}, "components": [{"type": "Image"}]}""");
        content.Write("test/White.template.json", """{"name": "White", "rect": {}, "components": [{"type": "Image", "Color": "FFFFFF"}]}""");
        var (waiting, white) = (Objects.Copy(Resources.Load<Image>("Waiting")!), Objects.Copy(Resources.Load<Image>("White")!));
        waiting.Alpha = 0.5f;
        waiting.Alpha = 1;
        Assert.Equal((0, 2), (TrianglesOf(waiting), TrianglesOf(white)));
        waiting.Sprite = Sprite.Of(CreateTexture("felt"));
        Assert.Equal(2, TrianglesOf(waiting));

        static int TrianglesOf(Image image)
        {
            var mesh = new VertexList();
            image.BuildMesh(mesh);
            return mesh.TriangleCount;
        }
    }

    [Fact]
    public void Color_tint_and_group_alpha_are_multiplied()
    {
        using var ui = new TestCanvas();
        var group = ui.New<CanvasGroup>("Group", 0, 0, 100, 100);
        var image = ui.New<Image>("Image", 0, 0, 100, 100, group.Transform);
        group.Object.Get<Image>()!.Enabled = false;
        (image.Color, group.Alpha) = (new Color(1, 0.5f, 1), 0.5f);
        image.CrossFade(new Color(0.5f, 1, 1), 0);
        ui.Play.Step();
        Assert.Equal(new Color32(128, 128, 255, 128), ui.Canvas.DrawnMesh!.Colors[0]);

        image.CrossFade(Color.White, 1);
        Clock.TimeScale = 0;                                                // fades continue while the game is paused
        ui.Play.StepFor(0.5f);
        Assert.InRange(ui.Canvas.DrawnMesh.Colors[0].R, 188, 196);
        Assert.Equal(new Color(1, 0.5f, 1), image.Color);
    }

    [Theory]
    [InlineData(1280, 720, 0.9375f)]
    [InlineData(800, 1000, 1.302f)]
    public void Canvas_fits_the_screen_and_keeps_that_size_in_world_space(float width, float height, float pixels)
    {
        using var ui = new TestCanvas();
        Display.Main.RenderingSize = new(width, height);
        var camera = Objects.New("Eye").Add<Camera>();
        camera.Orthographic = true;
        camera.Transform.Position = new(0, 0, -600);
        var canvas = Objects.New("Screen", layoutRectangle: true).Add<Canvas>();
        canvas.Object.Add<CanvasScaler>();
        (canvas.Mode, canvas.Camera) = (RenderMode.ScreenCamera, camera);
        var rect = (LayoutRect)canvas.Transform;
        Assert.Equal(768, rect.Size.Y, 2);
        Assert.Equal(768 * width / height, rect.Size.X, 2);
        Assert.Equal(pixels, canvas.PixelsPerUnit, 3);

        canvas.Mode = RenderMode.World;
        Display.Main.RenderingSize = new(640, 360);
        ui.Play.Step();
        Assert.Equal(768, rect.Size.Y, 2);
        var top = camera.WorldToScreen(rect.ToWorld(new(0, rect.Rect.YMax, 0)));
        Assert.Equal(360, top.Y, 1);
    }

    [Fact]
    public void Moving_the_whole_canvas_does_not_rebuild_its_mesh()
    {
        using var ui = new TestCanvas();
        ui.Canvas.Mode = RenderMode.World;
        var image = ui.New<Image>("Image", 0, 0, 100, 100);
        ui.Play.Step(2);
        int version = ui.Canvas.DrawnMesh!.Version;
        ui.Canvas.Transform.Position += Vector3.One;
        ui.Play.Step();
        Assert.Equal(version, ui.Canvas.DrawnMesh.Version);
        image.Transform.Position += Vector3.UnitX;
        ui.Play.Step();
        Assert.NotEqual(version, ui.Canvas.DrawnMesh.Version);
    }

    [Fact]
    public void Image_anchored_to_an_edge_moves_with_it_when_the_screen_gets_wider()
    {
        using var ui = new TestCanvas();
        Display.Main.RenderingSize = new(1000, 600);
        var clock = ui.New<Image>("Clock", 0, 0, 100, 100).Rect;
        clock.Set(Vector2.One, Vector2.One, new(-100), new(100));
        ui.Play.Step();
        Display.Main.RenderingSize = new(1400, 600);
        ui.Play.Step();
        Assert.Equal(new Rect(1300, 500, 100, 100), DrawnArea(ui.Canvas));
    }

    [Fact]
    public void Text_is_aligned_to_whole_pixels_unless_it_moves()
    {
        using var ui = new TestCanvas();
        var text = ui.New<Text>("Text", 100.3f, 100.4f, 200, 50);
        text.Value = "l";
        ui.Play.Step(2);
        Assert.True(IsAtWholePixel());
        text.Rect.AnchoredPosition += new Vector2(0.4f, 0.3f);
        ui.Play.Step();
        // While the text moves, it is not aligned, so that the movement is smooth.
        Assert.False(IsAtWholePixel());
        ui.Play.Step();
        Assert.True(IsAtWholePixel());

        bool IsAtWholePixel() => MathF.Abs(DrawnArea(ui.Canvas).YMin - MathF.Round(DrawnArea(ui.Canvas).YMin)) < 1e-3f;
    }

    [Fact]
    public void Texts_are_rebuilt_when_the_glyph_atlas_is_enlarged()
    {
        using var ui = new TestCanvas();
        var old = ui.New<Text>("Old", 0, 100, 300, 50);
        old.Value = "Saltmere";
        ui.Play.Step(2);
        int side = old.Texture!.Width;
        var crowd = ui.New<Text>("Crowd", 0, 0, 1280, 80);
        crowd.Value = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789";
        for (crowd.Size = 40; crowd.Size < 200 && old.Texture.Width == side; crowd.Size++) ui.Play.Step();
        Assert.True(old.Texture.Width > side);

        crowd.Object.SetActive(false);
        var young = ui.New<Text>("Young", 0, 200, 300, 50);
        young.Value = "Saltmere";
        ui.Play.Step(2);
        var uv = ui.Canvas.DrawnMesh!.Uv;
        Assert.Equal(uv[32..64], uv[..32]);
    }

    [Fact]
    public void Chinese_and_Japanese_draw_the_same_character_differently()
    {
        using var ui = new TestCanvas();
        Font.Language = "ja";
        ui.New<Text>("Text", 0, 100, 300, 50).Value = "骨";
        ui.Play.Step(2);
        var before = ui.Canvas.DrawnMesh!.Uv[0];
        Font.Language = "zh-Hans";
        ui.Play.Step();
        Assert.NotEqual(before, ui.Canvas.DrawnMesh.Uv[0]);
    }

    private sealed class PassRecorder : Component, ICanvasElement
    {
        public readonly List<string> Events = [];
        public void Rebuild(CanvasPass pass) => Events.Add($"{pass}");
        public void LayoutComplete()
        {
            Events.Add("layout complete");
            // This must not repeat the layout in the same pass.
            CanvasElements.RegisterForLayout(this);
        }
        public void GraphicUpdateComplete() => Events.Add("graphics complete");
    }

    [Fact]
    public void Canvas_element_is_rebuilt_once_per_pass_however_often_it_was_registered()
    {
        using var ui = new TestCanvas();
        var recorder = ui.New<PassRecorder>("Diary", 0, 0, 10, 10);
        CanvasElements.RegisterForLayout(recorder);
        CanvasElements.RegisterForLayout(recorder);
        CanvasElements.RegisterForGraphics(recorder);
        Canvas.UpdateAll();
        Assert.Equal(["Layout", "layout complete", "Graphics", "graphics complete"], recorder.Events);
        ui.Play.Step();
        Assert.Equal(6, recorder.Events.Count);
    }
}
