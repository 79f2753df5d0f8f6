using Kestry.Core;
using Kestry.Localization;
using Kestry.UI;

namespace Kestry.Tests.UI.Widgets;

public sealed class TextTests : IDisposable
{
    /// <summary>Uses the texts and the language that a test sets.</summary>
    private sealed class FakeLocalization : ILocalizationService
    {
        public Dictionary<string, string> Texts { get; } = [];
        public event Action<Locale>? LocaleUpdated;
        public Locale? Locale { get; set; }
        public Locale? DefaultLocale => Locale;
        public Locale? PreferredLocale { set { } }
        public IReadOnlyList<Locale?>? SupportedLocales => [Locale];
        public Locale? SystemLocale => Locale;
        public string? FormatCurrency(Locale locale, decimal value) => null;
        public IReadOnlyList<Locale> GetFallbacks(Locale locale) => [locale];
        public LocalizedFont? GetFont(Locale locale, Font? font) => null;
        public string? GetText(string key, string? defaultValue) => Texts.GetValueOrDefault(key, defaultValue!);

        public void SetLanguage(string id)
        {
            Locale = Kestry.Localization.Locale.Parse(id)!;
            LocaleUpdated?.Invoke(Locale);
        }
    }

    private readonly TestCanvas _stage = new();
    private readonly FakeLocalization _localization = new();
    private readonly KUIText _text;

    public TextTests()
    {
        CoreServices.Set<ILocalizationService>(_localization);
        _localization.SetLanguage("en");
        _text = _stage.New<KUIText>("Text", 0, 0, 200, 300);
    }

    public void Dispose() => _stage.Dispose();

    [Theory, InlineData("Title"), InlineData("Label"), InlineData("Button"), InlineData("ToggleButton")]
    public void Text_without_a_translation_is_empty_instead_of_showing_the_template(string widget)
    {
        using var content = new TestContent().IncludeGameContent();
        var template = Resources.Load<SceneObject>($"Interface/{widget}")!;
        var text = Objects.Copy(template, _stage.Canvas.Transform).InChildren<KUIText>()!;
        text.LocalizationKey = "MISSING";
        Assert.Equal("", text.Value);
        Assert.Contains("\"Configs/Localization/en/strings\" has no text \"MISSING\"", _stage.Play.LogLines);
    }

    [Theory, InlineData("en", "A B"), InlineData("zh", "AB"), InlineData("zh-Hant", "AB"), InlineData("ja", "A B")]
    public void Zero_width_space_becomes_a_space_except_in_Chinese(string language, string expected)
    {
        _localization.SetLanguage(language);
        _text.Value = "A\u200BB";
        Assert.Equal(expected, _text.Value);
    }

    [Fact]
    public void Text_follows_the_language_and_keeps_its_value_without_a_translation()
    {
        _text.Value = "Hello";
        var label = Objects.Copy(_text, _stage.Canvas.Transform);
        (_localization.Texts["GREETING"], _localization.Texts["UNTOLD"]) = ("Good morning", "UNTOLD");
        label.LocalizationKey = "GREETING";
        Assert.Equal("Good morning", label.Value);
        _localization.Texts["GREETING"] = "Guten Morgen";
        _localization.SetLanguage("de");
        Assert.Equal("Guten Morgen", label.Value);
        label.LocalizationKey = "MISSING";
        Assert.Equal("Guten Morgen", label.Value);
        label.LocalizationKey = "UNTOLD";
        Assert.Equal("Hello", label.Value);
    }

    [Fact]
    public void Bold_text_is_regular_in_Japanese_and_Korean()
    {
        _localization.Texts["GREETING"] = "...";
        _text.Object.SetActive(false);
        var label = _stage.New<KUIText>("Sign", 0, 0, 100, 40, _text.Transform);
        label.SetStyle(FontStyle.Bold);
        label.LocalizationKey = "GREETING";
        _text.Object.SetActive(true);
        (string, FontStyle)[] styles =
        [
            ("ja", FontStyle.Normal), ("en", FontStyle.Bold), ("ko", FontStyle.Normal), ("fr", FontStyle.Bold)
        ];
        foreach (var (language, style) in styles)
        {
            _localization.SetLanguage(language);
            Assert.Equal(style, label.FontStyle);
        }
        _localization.SetLanguage("ja");
        label.FontStyle = FontStyle.Italic;
        Assert.Equal(FontStyle.Normal, label.FontStyle);
        _localization.SetLanguage("en");
        Assert.Equal(FontStyle.Italic, label.FontStyle);
    }

    [Theory]
    // If a line would begin with the opening bracket "（", the character before the bracket moves to that line as well.
    [InlineData("一二三四五六（七八", "一二三四五\n六（七八")]
    [InlineData("（一二三", "（一二三")]
    [InlineData("一二\n（三四", "一二\n（三四")]
    [InlineData("😀，一", "😀，一", 35)]
    [InlineData("<b>（一二三</b>", "<b>（一二三</b>")]
    [InlineData("<b>一二三四五六</b>（七八", "<b>一二三四五\n六</b>（七八")]
    public void Chinese_lines_do_not_begin_with_forbidden_characters(string text, string expected, int width = 190)
    {
        _localization.SetLanguage("zh");
        _text.Size = 30;
        ((LayoutRect)_text.Transform).SizeDelta = new(width, 300);
        _text.Value = text;
        _stage.Play.Step();
        Assert.Equal(expected, _text.Value);
    }

    [Fact]
    public void Curved_text_is_lower_at_its_sides()
    {
        var text = _stage.New<KUICurvedText>("Bow", 0, 0, 10, 40);
        text.wrapAngle = 180;
        (text.Value, text.Size) = ("wwwwwwwwwww", 20);
        _stage.Play.Step(2);
        Assert.Equal(157.08f, text.Rect.Size.X, 0.01f);
        var shape = new VertexList();
        text.BuildMesh(shape);
        var positions = shape.Vertices.ToArray().Select(vertex => vertex.Position).ToArray();
        var middle = positions.MinBy(position => Math.Abs(position.X));
        var end = positions.MaxBy(position => position.X);
        Assert.True(middle.Y > end.Y + 20);
    }
}
