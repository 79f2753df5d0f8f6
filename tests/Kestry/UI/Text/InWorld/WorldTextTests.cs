using Kestry.UI.Components.Text;

namespace Kestry.Tests.Touch.Text;

public sealed class WorldTextTests : IDisposable
{
    private readonly Play _play = new();

    public void Dispose() => _play.Dispose();

    /// <summary>Each character has a width of 1.</summary>
    [Theory]
    [InlineData("one two three", 9, "one two|three")]
    [InlineData("one two three", 0, "one|two|three")]
    [InlineData("extraordinary is it", 7, "extraordinary|is it")]
    [InlineData("one two\n\nthree", 9, "one two||three")]
    [InlineData("one two !", 9, "one two!")]                 // closing punctuation stays with its word
    [InlineData("one two (three)", 9, "one two|(three)")]    // an opening bracket moves with the next word
    [InlineData("ここはとても、たのしい", 6, "ここはとて|も、たのし|い")]
    [InlineData("one\u200Btwo three", 9, "one two|three")]
    public void Lines_break_between_words(string text, float width, string lines)
    {
        var formatted = LocalizedTextUtility.FormatMultiline(text, width, static word => word.Length);
        Assert.Equal(lines, formatted.Replace('\n', '|'));
    }

    private TextMesh Label(float width, float height, bool isMultiline)
    {
        var sign = Objects.New("Sign");
        sign.SetActive(false);
        var label = sign.Add<TextMesh>();
        label.CharacterSize = 40;
        sign.Add<BoxCollider>().Size = new(width, height, 1);
        var bounded = sign.Add<BoundedText>();
        (bounded.IsMultiline, bounded.MultilineCharacterSizeStep, bounded.CharacterSizeMin) = (isMultiline, 2, 4);
        bounded.UpdateText("Few");                           // texts can be set before the label is activated
        sign.SetActive(true);
        _play.Step(2);
        return label;
    }

    [Theory, InlineData(true), InlineData(false)]
    public void BoundedText_shrinks_long_texts_and_restores_the_size_for_short_ones(bool isMultiline)
    {
        var label = Label(200, 80, isMultiline);
        var bounded = label.Get<BoundedText>()!;
        Assert.Equal(bounded.TextColor, label.Material!.Color);
        Assert.Equal(Color.White, Objects.New("Other").Add<TextMesh>().Material!.Color);
        bounded.UpdateText("Many words that do not fit in here <at once>, unless they are made smaller");
        var sizes = new TextSizeCalculator(label);
        Assert.InRange(sizes.Width, 1, 200.5f);
        Assert.InRange(sizes.Height, 1, 80.5f);
        Assert.Equal(isMultiline, label.Value.Contains('\n'));
        Assert.True(label.CharacterSize < 40);
        label.Value = "Few";                                 // changes the label directly instead of calling UpdateText
        _play.Step();
        Assert.Equal(("Few", 40f), (label.Value, label.CharacterSize));
    }

    [Fact]
    public void Multiline_text_in_a_small_box_stays_readable()
    {
        var sign = Objects.New("Sign");
        sign.Add<BoxCollider>().Size = new(2.4f, 0.9f, 0.1f);
        var label = sign.Add<TextMesh>();
        label.CharacterSize = 0.3f;                          // metres
        sign.Add<BoundedText>().IsMultiline = true;
        sign.Get<BoundedText>()!.UpdateText("Please do not feed the ducks here, they had their bread already this morning");
        Assert.InRange(new TextSizeCalculator(label).Height, 0.6f, 0.9f);
    }

    [Fact]
    public void Angle_bracket_outside_a_tag_counts_towards_the_text_width()
    {
        var sizes = new TextSizeCalculator(Label(200, 80, false));
        Assert.True(sizes.GetTextWidth("a < b") > sizes.GetTextWidth("a b"));
        Assert.Equal(sizes.GetTextWidth("ab"), sizes.GetTextWidth("<b>ab</b>"));
    }

    private static SceneObject Word(string name)
    {
        var word = Objects.NewTemplate(name);
        var label = word.Add<TextMesh>();
        (label.CharacterSize, label.Anchor) = (20, Alignment.MiddleLeft);
        return word;
    }

    [Fact]
    public void TextArea_lays_out_its_text_word_by_word()
    {
        var image = Objects.New("Picture");
        var area = Objects.New("Area");
        area.SetActive(false);
        var text = area.Add<TextArea>();
        (text.NormalTextTemplate, text.BoldTextTemplate, text.TextBounds) = (Word("Normal"), Word("Bold"), area.Add<BoxCollider>());
        text.TextBounds.Size = new(300, 10, 1);
        (text.TextObjects, text.DefaultText) = ([image], "one @two / ^three #0 #9 #");
        area.SetActive(true);

        string GetText() => string.Join(" ", text.TextMeshes.Select(static word =>
            $"{word.Need<TextMesh>().Value}:{word.Transform.Parent!.Name}"));
        Assert.Equal("one:Line0 two:Line0 three:Line-1 #9:Line-1 #:Line-1", GetText());
        Assert.Equal((2, 150f), (text.LineCount, text.GetFlowTextHeight()));
        Assert.Equal("Line-1", image.Transform.Parent!.Name);
        Assert.Equal(text.WordSpacing * 4, text.TextMeshes[2].Transform.LocalPosition.X, 0.01f);

        area.Transform.LocalScale = new(2);
        text.SetText("again");
        Assert.Equal(("again:Line0", 1, new(300, 100, 1)), (GetText(), text.LineCount, text.TextBounds.Size));
        Assert.False(image.ActiveInHierarchy);               // hidden, but not destroyed
        text.SetText("#0");
        Assert.True(image.ActiveInHierarchy);
    }

    [Fact]
    public void TextArea_keeps_a_text_that_was_set_before_it_was_activated_or_copied()
    {
        var area = Objects.New("Area");
        area.SetActive(false);
        var text = area.Add<TextArea>();
        (text.NormalTextTemplate, text.DefaultText) = (Word("Normal"), "nothing");
        text.SetText("again");
        area.SetActive(true);
        foreach (var shown in (SceneObject[])[area, Objects.Copy(area)])
            Assert.Equal("again", Assert.Single(shown.AllInChildren<TextMesh>()).Value);
    }

    [Theory]
    [InlineData("<credits><section><text type='heading'>Sounds</text><text>Ann</text></section><text>Nobody</text></credits>", "Sounds Ann")]
    [InlineData("<credits><text>Ann</text><text type='image'>7</text><text>Ben</text></credits>", "Ann Ben")]
    [InlineData("<credits><text>Ann</text", "")]
    [InlineData("<credits/>", "")]
    [InlineData(null, "")]
    public void Credits_scroll_to_their_end_and_loop(string? file, string names)
    {
        using var folder = new TestContent();
        if (file is not null) folder.Write("test/XML/Credits/EN/Makers.xml", file);
        var creditsObject = Objects.New("Roll");
        creditsObject.SetActive(false);
        var credits = creditsObject.Add<Credits>();
        credits.FileName = "Makers";
        credits.CreditsTextLineObj = Word("Line");
        credits.IsAutoScroll = true;
        credits.IsLooping = true;
        credits.ScrollSpeed = 100;
        (credits.TopLimitTransform, credits.BottomLimitTransform) = (Objects.New("Top").Transform, Objects.New("Bottom").Transform);
        (credits.TopLimitTransform.Position, credits.BottomLimitTransform.Position) = (new(0, 100, 0), new(0, -100, 0));
        creditsObject.SetActive(true);
        int ends = 0;
        credits.StartCredits(() => ends++);
        credits.StartCredits(() => ends++);                  // replaces the first call
        string GetText() => string.Join(" ", creditsObject.AllInChildren<TextMesh>().Select(static line => line.Value));
        Assert.Equal(names, GetText());
        if (names.Length == 0)
        {
            _play.StepFor(1);
            Assert.Equal(2, ends);                           // without texts, each StartCredits ends immediately
            return;
        }
        _play.StepUntil(() => ends > 0);
        Assert.Equal((1, names), (ends, GetText()));         // the credits have started again
    }

    [Theory, InlineData(true), InlineData(false)]
    public void Long_credits_show_every_name(bool scrolls)
    {
        using var folder = new TestContent();
        folder.Write("test/XML/Credits/EN/Makers.xml", $"<credits>{string.Concat(Enumerable.Repeat("<text>Ann</text>", 130))}<text>Zoe</text></credits>");
        var creditsObject = Objects.New("Roll").Add<Credits>();
        creditsObject.FileName = "Makers";
        creditsObject.CreditsTextLineObj = Word("Line");
        creditsObject.IsAutoScroll = scrolls;
        creditsObject.ScrollSpeed = 1000;
        creditsObject.TopLimitTransform = Objects.New("Top").Transform;
        creditsObject.BottomLimitTransform = Objects.New("Bottom").Transform;
        creditsObject.StartCredits(null);
        bool IsZoeShown() => creditsObject.Object.AllInChildren<TextMesh>().Any(static line => line.Value == "Zoe");
        _play.StepUntil(IsZoeShown, seconds: 30);
    }
}
