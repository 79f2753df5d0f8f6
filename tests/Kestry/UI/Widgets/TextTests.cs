using Kestry.Core;
using Kestry.Localization;
using Kestry.UI;

namespace Kestry.Tests.Frame.Widgets;

public sealed class TextTests : IDisposable
{
    /// <summary>Speaks whatever a test wants.</summary>
    private sealed class Tongue : ILocalizationService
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

        public void Speak(string id)
        {
            Locale = Kestry.Localization.Locale.Parse(id)!;
            LocaleUpdated?.Invoke(Locale);
        }
    }

    private readonly TestCanvas _stage = new();
    private readonly Tongue _tongue = new();
    private readonly KUIText _text;

    public TextTests()
    {
        CoreServices.Set<ILocalizationService>(_tongue);
        _tongue.Speak("en");
        _text = _stage.New<KUIText>("Text", 0, 0, 200, 300);
    }

    public void Dispose() => _stage.Dispose();

    [Theory, InlineData("Title"), InlineData("Label"), InlineData("Button"), InlineData("ToggleButton")]
    public void Where_a_text_is_missing_nobody_reads_a_word_of_the_template(string widget)
    {
        using var content = new TestContent().IncludeGameContent();
        var text = Objects.Copy(Resources.Load<SceneObject>($"Interface/{widget}")!, _stage.Canvas.Transform).InChildren<KUIText>()!;
        text.LocalizationKey = "MISSING";
        Assert.Equal("", text.Value);
        Assert.Contains("\"Configs/Localization/en/strings\" has no text \"MISSING\"", _stage.Play.LogLines);
    }

    [Theory, InlineData("en", "A B"), InlineData("zh", "AB"), InlineData("zh-Hant", "AB"), InlineData("ja", "A B")]
    public void A_hidden_space_is_seen_where_words_are_parted(string language, string expected)
    {
        _tongue.Speak(language);
        _text.Value = "A\u200BB";
        Assert.Equal(expected, _text.Value);
    }

    [Fact]
    public void It_follows_the_language_and_keeps_what_it_has_when_there_is_no_text()
    {
        _text.Value = "Hello";
        var sign = Objects.Copy(_text, _stage.Canvas.Transform);
        (_tongue.Texts["GREETING"], _tongue.Texts["UNTOLD"]) = ("Good morning", "UNTOLD");
        sign.LocalizationKey = "GREETING";
        Assert.Equal("Good morning", sign.Value);
        _tongue.Texts["GREETING"] = "Guten Morgen";
        _tongue.Speak("de");
        Assert.Equal("Guten Morgen", sign.Value);
        sign.LocalizationKey = "MISSING";
        Assert.Equal("Guten Morgen", sign.Value);
        sign.LocalizationKey = "UNTOLD";
        Assert.Equal("Hello", sign.Value);
    }

    [Fact]
    public void Bold_letters_are_plain_in_japanese_also_when_the_key_came_before_the_text_was_seen()
    {
        _tongue.Texts["GREETING"] = "...";
        _text.Object.SetActive(false);
        var sign = _stage.New<KUIText>("Sign", 0, 0, 100, 40, _text.Transform);
        sign.SetStyle(FontStyle.Bold);
        sign.LocalizationKey = "GREETING";
        _text.Object.SetActive(true);
        foreach (var (language, style) in new[] { ("ja", FontStyle.Normal), ("en", FontStyle.Bold), ("ko", FontStyle.Normal), ("fr", FontStyle.Bold) })
        {
            _tongue.Speak(language);
            Assert.Equal(style, sign.FontStyle);
        }
        _tongue.Speak("ja");
        sign.FontStyle = FontStyle.Italic;
        Assert.Equal(FontStyle.Normal, sign.FontStyle);
        _tongue.Speak("en");
        Assert.Equal(FontStyle.Italic, sign.FontStyle);
    }

    [Theory]
    // Where the bracket would begin a line, the letter before it comes along.
    [InlineData("一二三四五六（七八", "一二三四五\n六（七八")]
    [InlineData("（一二三", "（一二三")]
    [InlineData("一二\n（三四", "一二\n（三四")]
    [InlineData("😀，一", "😀，一", 35)]
    [InlineData("<b>（一二三</b>", "<b>（一二三</b>")]
    [InlineData("<b>一二三四五六</b>（七八", "<b>一二三四五\n六</b>（七八")]
    public void No_chinese_line_begins_with_a_mark_that_must_not_lead(string text, string expected, int width = 190)
    {
        _tongue.Speak("zh");
        _text.Size = 30;
        ((LayoutRect)_text.Transform).SizeDelta = new(width, 300);
        _text.Value = text;
        _stage.Play.Step();
        Assert.Equal(expected, _text.Value);
    }

    [Fact]
    public void Text_on_a_circle_goes_down_at_its_sides()
    {
        var bow = _stage.New<KUICurvedText>("Bow", 0, 0, 10, 40);
        bow.wrapAngle = 180;
        (bow.Value, bow.Size) = ("wwwwwwwwwww", 20);
        _stage.Play.Step(2);
        Assert.Equal(157.08f, bow.Rect.Size.X, 0.01f);
        var shape = new VertexList();
        bow.BuildMesh(shape);
        var places = shape.Vertices.ToArray().Select(vertex => vertex.Position).ToArray();
        Assert.True(places.MinBy(place => Math.Abs(place.X)).Y > places.MaxBy(place => place.X).Y + 20);
    }
}
