using Kestry.UI;

namespace Kestry.Tests.UI.Widgets;

public sealed class TextContentTests
{
    [Fact]
    public void Lines_of_text_content_become_reusable_text_and_image_objects()
    {
        using var content = new TestContent().IncludeGameContent();
        using var stage = new TestCanvas();
        content.Write("test/Credits/Tansy.png", "");
        File.WriteAllBytes(Path.Combine(content.Path, "test/Credits/Tansy.png"), new Texture(8, 4).EncodePng());
        var view = Objects.Copy(Resources.Load<SceneObject>("Interface/LongText")!, stage.Canvas.Transform);
        var lines = view.InChildren<KUITextContent>()!;
        int completed = 0;
        lines.LayoutCompleted += () => completed++;

        string Shown() => string.Join("|", lines.Transform.Children.Select(static child =>
            child.Object.Get<KUIText>()?.Value ?? $"<{child.Object.Get<KUIImage>()!.Sprite!.Name}>"));

        lines.Value = "Made by\n<IMG SRC='Credits/Tansy.png' />and words that nobody sees\n\n<img src=\"Credits/Nobody.png\"/>\n<img src='Credits/Tansy.png' alt='x'/>";
        Assert.Equal("Made by|<Tansy>||<img src='Credits/Tansy.png' alt='x'/>", Shown());
        stage.Play.Step();
        Assert.True(completed > 0);

        var before = lines.Transform.Children.Select(child => child.Object).ToHashSet();
        lines.Value = "One\nTwo";
        Assert.Equal("One|Two", Shown());
        Assert.Subset(before, lines.Transform.Children.Select(child => child.Object).ToHashSet());
        lines.Value = "";
        Assert.Equal("", Shown());
    }

    [Fact]
    public void KUITextPool_can_be_a_child_of_the_text_content_that_uses_it()
    {
        using var content = new TestContent();
        using var stage = new TestCanvas();
        content.Write("test/Lines.template.json", """
            {"name": "Lines", "rect": {}, "components": [{"type": "KUITextContent", "_textPool": "#Words"}], "children": [{"name": "Words", "rect": {}, "components": [{"type": "KUITextPool"}]}]}
            """);
        var lines = Objects.Copy(Resources.Load<KUITextContent>("Lines")!, stage.Canvas.Transform);
        foreach (var text in (string[])["One\nTwo", "Three", "Four\nFive\nSix"])
        {
            lines.Value = text;
            Assert.Equal(text, string.Join("\n", lines.Object.AllInChildren<KUIText>().Select(static line => line.Value)));
            lines = Objects.Copy(lines, stage.Canvas.Transform);               // a copy can show a different text
        }
    }

    [Fact]
    public void Text_can_be_set_while_its_view_is_inactive()
    {
        using var content = new TestContent().IncludeGameContent();
        using var stage = new TestCanvas();
        var page = Objects.New("Page", stage.Canvas.Transform, layoutRectangle: true);
        page.SetActive(false);
        var template = Resources.Load<SceneObject>("Interface/LongText")!;
        var lines = Objects.Copy(template, page.Transform).InChildren<KUITextContent>(inactive: true)!;
        lines.Value = "One\nTwo";
        page.SetActive(true);
        stage.Play.Step();
        Assert.Equal(["One", "Two"], lines.Object.AllInChildren<KUIText>().Select(static line => line.Value));
    }

    [Theory, InlineData("../../secrets.png"), InlineData("/etc/passwd"), InlineData("")]
    public void Images_are_only_loaded_from_content_folders(string path)
    {
        using var play = new Play();
        Assert.Null(KUITextContent.LoadTexture(path));
    }
}
