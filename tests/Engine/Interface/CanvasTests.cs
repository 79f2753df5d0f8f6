namespace Engine.Tests;

public sealed class CanvasTests
{
    private static Texture Picture(string name, int size = 8)
    {
        var made = new Texture(size, size) { Name = name };
        made.Pixels.Fill(new Color32(255, 255, 255, 255));
        return made;
    }

    private static Rect Seen(Canvas canvas) => Rect.Between(canvas.DrawnMesh!.Bounds.Min.XY() - canvas.Transform.ToLocal(Vector3.Zero).XY(), canvas.DrawnMesh.Bounds.Max.XY() - canvas.Transform.ToLocal(Vector3.Zero).XY());

    [Fact]
    public void Pictures_of_one_texture_are_drawn_together_unless_something_lies_between()
    {
        using var stage = new TestCanvas();
        var (wood, felt) = (Sprite.Of(Picture("wood")), Sprite.Of(Picture("felt")));
        for (int i = 0; i < 6; i++) stage.New<Image>("Tile", i * 100, 0, 90, 90).Sprite = i % 2 == 0 ? wood : felt;
        stage.Play.Step();
        Assert.Equal(["wood", "felt"], stage.Canvas.SharedMaterials.Select(m => m.MainTexture!.Name));

        stage.New<Image>("On the first", 20, 20, 20, 20).Sprite = felt;
        stage.New<Image>("On that", 25, 25, 10, 10).Sprite = wood;
        stage.Play.Step();
        Assert.Equal(["wood", "felt", "wood"], stage.Canvas.SharedMaterials.Select(m => m.MainTexture!.Name));
    }

    [Fact]
    public void Masks_cut_what_is_seen_and_what_is_touched()
    {
        using var stage = new TestCanvas();
        var outer = stage.New<RectMask>("Outer", 100, 100, 200, 200);
        outer.Object.Get<Image>()!.Enabled = false;
        var inner = stage.New<RectMask>("Inner", 100, 0, 300, 50, outer.Transform);
        inner.Object.Get<Image>()!.Enabled = false;
        var picture = stage.New<Image>("Picture", -500, -500, 1000, 1000, inner.Transform);
        stage.Play.Step();
        Assert.Equal(new Rect(200, 100, 100, 50), Seen(stage.Canvas));

        var hits = new List<RayResult>();
        stage.System.RaycastAll(new PointerEvent(stage.System) { Position = new(250, 120) }, hits);
        Assert.Same(picture.Object, Assert.Single(hits).Object);
        stage.System.RaycastAll(new PointerEvent(stage.System) { Position = new(250, 170) }, hits);
        Assert.Empty(hits);
    }

    [Fact]
    public void A_round_picture_masks_round()
    {
        using var stage = new TestCanvas();
        var disc = new Texture(32, 32);
        for (int i = 0; i < 32 * 32; i++) disc.Pixels[i] = new Color32(255, 255, 255, (byte)(Vector2.Distance(new(i % 32 + 0.5f, i / 32 + 0.5f), new(16)) < 16 ? 255 : 0));
        var frame = stage.New<Image>("Frame", 100, 100, 200, 200);
        frame.Sprite = Sprite.Of(disc);
        frame.Object.Add<Mask>().ShowPicture = false;
        var portrait = stage.New<Image>("Portrait", 0, 0, 400, 400, frame.Transform);
        stage.Play.Step();
        Assert.Equal(new Rect(100, 100, 200, 200), Seen(stage.Canvas));
        var mesh = stage.Canvas.DrawnMesh!;
        for (int i = 0; i < 4; i++) Assert.True(Vector2.Distance((mesh.Vertices[i] - stage.Canvas.Transform.ToLocal(new(100, 100, 0))).XY() / 200, mesh.Uv2[i]) < 1e-4f);

        var hits = new List<RayResult>();
        stage.System.RaycastAll(new PointerEvent(stage.System) { Position = new(200, 200) }, hits);
        Assert.Contains(hits, hit => hit.Object == portrait.Object);
        stage.System.RaycastAll(new PointerEvent(stage.System) { Position = new(110, 110) }, hits);
        Assert.DoesNotContain(hits, hit => hit.Object == portrait.Object);
    }

    [Fact]
    public void Borders_keep_their_size_and_grain_is_repeated_not_stretched()
    {
        using var stage = new TestCanvas();
        var image = stage.New<Image>("Panel", 0, 0, 207, 100);
        image.Sprite = new Sprite { Texture = Picture("panel", 64), Rect = new(0, 0, 64, 64), Border = new(20), Repeats = true };
        var mesh = new VertexList();
        image.BuildMesh(mesh);
        Assert.Equal([0, 20, 187, 207], mesh.Vertices.ToArray().Select(v => v.Position.X).Distinct().Order().Where(x => x is <= 20 or >= 187));
        Assert.Equal(4 + 2 * 7 + 2 * 3 + 7 * 3, mesh.TriangleCount / 2);

        for (int i = 0; i < mesh.Count; i += 4)
            Assert.Equal((mesh[i + 2].Position - mesh[i].Position).XY() / 64, mesh[i + 2].UV - mesh[i].UV, (a, b) => Vector2.Distance(a, b) < 1e-4f);

        image.Rect.SizeDelta = new(10, 10);                                 // smaller than its borders
        mesh.Clear();
        image.BuildMesh(mesh);
        Assert.All(mesh.Vertices.ToArray(), v => Assert.InRange(v.Position.X, 0, 10.001f));
    }

    [Fact]
    public void Only_an_image_that_was_given_a_colour_is_a_sheet_before_its_picture_comes()
    {
        using var play = new Play();
        using var content = new TestContent();
        content.Write("test/Waiting.template.json", """{"name": "Waiting", "rect": {}, "components": [{"type": "Image"}]}""");
        content.Write("test/White.template.json", """{"name": "White", "rect": {}, "components": [{"type": "Image", "Color": "FFFFFF"}]}""");
        var (waiting, white) = (Objects.Copy(Resources.Load<Image>("Waiting")!), Objects.Copy(Resources.Load<Image>("White")!));
        waiting.Alpha = 0.5f;
        waiting.Alpha = 1;
        Assert.Equal((0, 2), (TrianglesOf(waiting), TrianglesOf(white)));
        waiting.Sprite = Sprite.Of(Picture("felt"));
        Assert.Equal(2, TrianglesOf(waiting));

        static int TrianglesOf(Image image)
        {
            var mesh = new VertexList();
            image.BuildMesh(mesh);
            return mesh.TriangleCount;
        }
    }

    [Fact]
    public void Colour_tint_and_all_groups_multiply()
    {
        using var stage = new TestCanvas();
        var group = stage.New<CanvasGroup>("Group", 0, 0, 100, 100);
        var image = stage.New<Image>("Image", 0, 0, 100, 100, group.Transform);
        group.Object.Get<Image>()!.Enabled = false;
        (image.Color, group.Alpha) = (new Color(1, 0.5f, 1), 0.5f);
        image.CrossFade(new Color(0.5f, 1, 1), 0);
        stage.Play.Step();
        Assert.Equal(new Color32(128, 128, 255, 128), stage.Canvas.DrawnMesh!.Colors[0]);

        image.CrossFade(Color.White, 1);
        Clock.TimeScale = 0;                                                // fades go on while the game stands still
        stage.Play.StepFor(0.5f);
        Assert.InRange(stage.Canvas.DrawnMesh.Colors[0].R, 188, 196);
        Assert.Equal(new Color(1, 0.5f, 1), image.Color);
    }

    [Theory]
    [InlineData(1280, 720, 0.9375f)]
    [InlineData(800, 1000, 1.302f)]
    public void A_canvas_fills_its_screen_and_keeps_that_in_the_world(float width, float height, float pixels)
    {
        using var stage = new TestCanvas();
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
        stage.Play.Step();
        Assert.Equal(768, rect.Size.Y, 2);
        var top = camera.WorldToScreen(rect.ToWorld(new(0, rect.Rect.YMax, 0)));
        Assert.Equal(360, top.Y, 1);
    }

    [Fact]
    public void A_canvas_that_moves_as_a_whole_is_not_built_anew()
    {
        using var stage = new TestCanvas();
        stage.Canvas.Mode = RenderMode.World;
        var image = stage.New<Image>("Image", 0, 0, 100, 100);
        stage.Play.Step(2);
        int version = stage.Canvas.DrawnMesh!.Version;
        stage.Canvas.Transform.Position += Vector3.One;
        stage.Play.Step();
        Assert.Equal(version, stage.Canvas.DrawnMesh.Version);
        image.Transform.Position += Vector3.UnitX;
        stage.Play.Step();
        Assert.NotEqual(version, stage.Canvas.DrawnMesh.Version);
    }

    [Fact]
    public void What_hangs_on_an_edge_is_drawn_there_when_the_screen_becomes_wider()
    {
        using var stage = new TestCanvas();
        Display.Main.RenderingSize = new(1000, 600);
        var clock = stage.New<Image>("Clock", 0, 0, 100, 100).Rect;
        clock.Set(Vector2.One, Vector2.One, new(-100), new(100));
        stage.Play.Step();
        Display.Main.RenderingSize = new(1400, 600);
        stage.Play.Step();
        Assert.Equal(new Rect(1300, 500, 100, 100), Seen(stage.Canvas));
    }

    [Fact]
    public void Small_letters_lie_on_whole_pixels_when_they_rest()
    {
        using var stage = new TestCanvas();
        var text = stage.New<Text>("Text", 100.3f, 100.4f, 200, 50);
        text.Value = "l";
        stage.Play.Step(2);
        Assert.True(IsWhole());
        text.Rect.AnchoredPosition += new Vector2(0.4f, 0.3f);
        stage.Play.Step();
        Assert.False(IsWhole());                                            // it glides while it moves
        stage.Play.Step();
        Assert.True(IsWhole());

        bool IsWhole() => MathF.Abs(Seen(stage.Canvas).YMin - MathF.Round(Seen(stage.Canvas).YMin)) < 1e-3f;
    }

    [Fact]
    public void Texts_find_their_letters_again_when_the_atlas_begins_anew()
    {
        using var stage = new TestCanvas();
        var old = stage.New<Text>("Old", 0, 100, 300, 50);
        old.Value = "Saltmere";
        stage.Play.Step(2);
        int side = old.Texture!.Width;
        var crowd = stage.New<Text>("Crowd", 0, 0, 1280, 80);
        crowd.Value = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789";
        for (crowd.Size = 40; crowd.Size < 200 && old.Texture.Width == side; crowd.Size++) stage.Play.Step();
        Assert.True(old.Texture.Width > side);

        crowd.Object.SetActive(false);
        var young = stage.New<Text>("Young", 0, 200, 300, 50);
        young.Value = "Saltmere";
        stage.Play.Step(2);
        var uv = stage.Canvas.DrawnMesh!.Uv;
        Assert.Equal(uv[32..64], uv[..32]);
    }

    [Fact]
    public void Chinese_and_Japanese_write_the_same_character_each_in_its_own_form()
    {
        using var stage = new TestCanvas();
        Font.Language = "ja";
        stage.New<Text>("Text", 0, 100, 300, 50).Value = "骨";
        stage.Play.Step(2);
        var before = stage.Canvas.DrawnMesh!.Uv[0];
        Font.Language = "zh-Hans";
        stage.Play.Step();
        Assert.NotEqual(before, stage.Canvas.DrawnMesh.Uv[0]);
    }

    private sealed class Diary : Component, ICanvasElement
    {
        public readonly List<string> Said = [];
        public void Rebuild(CanvasPass pass) => Said.Add($"{pass}");
        public void LayoutComplete()
        {
            Said.Add("laid out");
            CanvasElements.RegisterForLayout(this);                         // must not go on within the same pass
        }
        public void GraphicUpdateComplete() => Said.Add("drawn");
    }

    [Fact]
    public void Who_asks_for_a_pass_is_served_once_and_may_ask_for_the_next()
    {
        using var stage = new TestCanvas();
        var diary = stage.New<Diary>("Diary", 0, 0, 10, 10);
        CanvasElements.RegisterForLayout(diary);
        CanvasElements.RegisterForLayout(diary);
        CanvasElements.RegisterForGraphics(diary);
        Canvas.UpdateAll();
        Assert.Equal(["Layout", "laid out", "Graphics", "drawn"], diary.Said);
        stage.Play.Step();
        Assert.Equal(6, diary.Said.Count);
    }
}
