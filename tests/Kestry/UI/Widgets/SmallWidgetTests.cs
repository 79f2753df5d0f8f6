using Kestry.UI;

namespace Kestry.Tests.UI.Widgets;

public sealed class SmallWidgetTests
{
    [Fact]
    public void List_scrolls_to_the_selected_button()
    {
        using var content = new TestContent().IncludeGameContent();
        using var stage = new TestCanvas();
        var camera = Kestry.Cameras.CameraManager.Instance.GUICamera!;
        (stage.Canvas.Camera, stage.Canvas.Mode) = (camera, RenderMode.ScreenCamera);
        var list = Objects.Copy(Resources.Load<KUIScrollRect>("Interface/ScrollView")!, stage.Canvas.Transform);
        for (int i = 0; i < 20; i++) Objects.Copy(Resources.Load<SceneObject>("Interface/Button")!, list.Content!).Name = $"{i}";
        stage.Play.Step(2);
        list.Object.Add<KUIAutoScroller>();
        float top = list.VerticalNormalized;
        Select("1");
        Assert.Equal(top, list.VerticalNormalized);
        Select("19");
        Assert.Equal(0, list.VerticalNormalized, 0.05f);
        Select("0");
        Assert.Equal(1, list.VerticalNormalized, 0.05f);

        void Select(string name)
        {
            list.Content!.Find(name)!.Object.Get<KUIButton>()!.Select();
            stage.Play.StepFor(0.6f);
        }
    }

    [Theory, InlineData("Button"), InlineData("RoundButton"), InlineData("Card")]
    public void Disabled_button_shows_other_sprites_until_it_is_enabled(string template)
    {
        using var content = new TestContent().IncludeGameContent();
        using var stage = new TestCanvas();
        var button = Objects.Copy(Resources.Load<KUIButton>("Interface/" + template)!, stage.Canvas.Transform);
        var enabledSprites = GetSpriteNames();
        button.Interactable = false;
        Assert.NotEqual(enabledSprites, GetSpriteNames());
        button.Interactable = true;
        Assert.Equal(enabledSprites, GetSpriteNames());

        string GetSpriteNames()
        {
            var images = button.Object.AllInChildren<Image>();
            return string.Join(' ', images.Select(static part => (part.OverrideSprite ?? part.Sprite)?.Name));
        }
    }

    [Theory, InlineData(true), InlineData(false)]
    public void Canvas_receives_touches_after_its_own_camera_was_destroyed(bool usesDestroyCamera)
    {
        using var content = new TestContent().IncludeGameContent();
        using var play = new Play();
        Kestry.Cameras.CameraManager.Init();
        content.Write("test/Board.template.json", """
            {"name": "Board", "layer": "UI", "rect": {"SizeDelta": [1280, 768]}, "components": [{"type": "Canvas"}, {"type": "CanvasRaycaster"}, {"type": "KUICanvas", "_renderCamera": "#Own"}],
             "children": [{"name": "Own", "position": [0, 0, -100], "components": [{"type": "Camera", "Orthographic": true, "OrthographicSize": 384}]},
                          {"name": "Go", "layer": "UI", "rect": {"SizeDelta": [100, 100]}, "components": [{"type": "Image"}, {"type": "KUIButton"}]}]}
            """);
        var board = Objects.Copy(Resources.Load<KUICanvas>("Board")!);
        board.Transform.Position = Vector3.Zero;
        Objects.New("Events").Add<EventSystem>();
        int released = 0;
        board.Object.InChildren<KUIButton>()!.Released += _ => released++;
        if (usesDestroyCamera) board.DestroyCamera();
        else Objects.Destroy(Objects.Find("Own"));
        play.Step(2);
        play.Hand.Tap(Display.Main.RenderingSize / 2);
        Assert.Equal(1, released);
    }

    [Fact]
    public void Fade_can_be_reversed_and_blocks_no_touches_after_fading_out()
    {
        using var content = new TestContent();
        using var stage = new TestCanvas();
        content.Write("test/Controls.template.json", """
            {"name": "Controls", "rect": {}, "components": [{"type": "Image"}, {"type": "GraphicFader", "_targetGraphics": ["#"], "_easeInType": "Linear", "_easeOutType": "Linear"}]}
            """);
        var fader = Objects.Copy(Resources.Load<GraphicFader>("Controls")!, stage.Canvas.Transform);
        var image = fader.Object.Get<Image>()!;
        stage.Play.Step();
        fader.FadeOut();
        stage.Play.StepFor(0.125f);
        float half = image.Color.A;
        fader.FadeIn();
        stage.Play.Step();
        Assert.InRange(image.Color.A, half, half + 0.1f);
        stage.Play.StepFor(0.3f);
        Assert.Equal((1, true), (image.Color.A, image.ReceivesRays));
        fader.FadeOut();
        stage.Play.StepFor(0.3f);
        Assert.Equal((0, false), (image.Color.A, image.ReceivesRays));
    }

    [Fact]
    public void Graphic_that_starts_hidden_can_fade_in_immediately()
    {
        using var content = new TestContent();
        using var stage = new TestCanvas();
        content.Write("test/Controls.template.json", """{"name": "Controls", "rect": {}, "components": [{"type": "Image"}, {"type": "GraphicFader", "_targetGraphics": ["#"], "_isVisibleOnAwake": false}]}""");
        var fader = Objects.Copy(Resources.Load<GraphicFader>("Controls")!, stage.Canvas.Transform);
        fader.FadeIn();
        stage.Play.Step(2);
        Assert.InRange(fader.GetAlpha(), 0.001f, 0.2f);
    }
}
