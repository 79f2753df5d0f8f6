using Kestry.UI;

namespace Kestry.Tests.UI.Widgets;

public sealed class StyleTests
{
    private const string Screen = """
        {"name": "Screen", "components": [{"type": "DialogPromptView"}],
         "children": [{"name": "Hidden", "active": false, "rect": {}, "components": [{"type": "KUIImage"}, {"type": "GraphicColorStyler", "_target": "#Hidden"}]}]}
        """;

    [Fact]
    public void Colour_scheme_is_generated_from_the_primary_colour()
    {
        using var play = new Play();
        var style = Resources.Create<KUIStyleResource>();
        (style.PrimaryColor, style.DisabledColor) = (new(200, 40, 40, 255), new(128, 128, 128, 255));
        var fade = style.ButtonColors.FadeDuration;
        style.GenerateColorSchemeFromPrimaryColor();
        Assert.Equal(
            (new Color32(0, 0, 0, 255), style.PrimaryColor, fade),
            (style.TextColor, style.BackgroundColor, style.ButtonColors.FadeDuration));
        Assert.Equal(
            (new Color32(230, 230, 230, 255), new Color32(228, 148, 148, 255)),
            ((Color32)style.ButtonColors.Pressed, (Color32)style.ToggleButtonColors.Pressed));
        // Half the lightness, but the same hue.
        Assert.Equal(new Color32(100, 20, 20, 255), style.GrayscaleColors.OutlineColor);
    }

    [Theory]
    [InlineData("Default", 10, 20, 30)]
    [InlineData("TextInverted", 245, 235, 225)]
    [InlineData("Neutral", 200, 210, 220)]
    [InlineData("PrimaryInverted", 254, 253, 252)]
    public void Graphic_gets_the_selected_colour_of_the_style(string type, byte r, byte g, byte b)
    {
        using var play = new Play();
        var style = Resources.Create<KUIStyleResource>();
        style.TextColor = new(10, 20, 30, 255);
        style.NeutralColor = new(200, 210, 220, 255);
        style.PrimaryColor = new(1, 2, 3, 255);
        var colorType = Enum.Parse<GraphicColorStyler.ColorType>(type);
        Assert.Equal(new Color32(r, g, b, 255), GraphicColorStyler.GetColor(style, colorType));
    }

    [Fact]
    public void First_of_several_style_masks_for_the_same_platform_is_used()
    {
        using var content = new TestContent();
        using var play = new Play();
        content.Write("test/Button.template.json", """
            {"name": "Button", "rect": {}, "components": [{"type": "KUIButton", "DefaultStyleMask": "Background",
                "PlatformSpecificStyleMasks": {"KeyValuePairList": [{"_key": "Android", "_value": "Text"}, {"_key": "Android", "_value": "SoundEffects"}]} }]}
            """);
        Assert.Equal(KUIStyleMask.Text, Objects.Copy(Resources.Load<KUIButton>("Button")!).ActiveStyleMask);
    }

    [Theory]
    [InlineData("""{"type": "KUIStyle", "_styleResource": "Blue"}""", null, "0000FF")]
    [InlineData("""{"type": "KUIStyle", "_styleResource": "Blue"}""", "Red", "FF0000")]
    [InlineData("""{"type": "KUIStyle", "_styleResource": "Blue"}""", "Nowhere", "0000FF")]
    [InlineData("""{"type": "KUIStyle"}""", null, "00FF00")]
    public void View_applies_its_style_to_all_its_elements(string settings, string? style, string expected)
    {
        using var content = new TestContent();
        using var play = new Play();
        content.Write("test/UI/KUIStyle.asset.json", settings);
        foreach (var (path, color) in new[] { ("Blue", "0000FF"), ("Red", "FF0000"), ("UI/Styles/DefaultStyle", "00FF00") })
            content.Write($"test/{path}.asset.json", $$"""{"type": "KUIStyleResource", "_textColor": "{{color}}"}""");
        content.Write("test/Screen.template.json", Screen);
        var screen = Objects.Copy(Resources.Load<DialogPromptView>("Screen")!);
        screen.OnViewLoaded(style is null ? null : new() { ["STYLE"] = style });
        Color.TryParse(expected, out var color32);
        Assert.Equal(color32, screen.Object.InChildren<KUIImage>(inactive: true)!.Color);
        Assert.Equal(style == "Nowhere", play.LogLines.Any(line => line.Contains("\"Nowhere\"")));
        if (style is null) return;
        Assert.Throws<InvalidCastException>(() => screen.GetParameterValue<int>("STYLE"));
    }
}
