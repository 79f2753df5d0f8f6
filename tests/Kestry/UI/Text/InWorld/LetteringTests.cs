using Kestry.UI.Components.Text;

namespace Kestry.Tests.Touch.Lettering;

public sealed class LetteringTests : IDisposable
{
    private readonly Play _play = new();

    public void Dispose() => _play.Dispose();

    /// <summary>Each character is one wide.</summary>
    [Theory]
    [InlineData("one two three", 9, "one two|three")]
    [InlineData("one two three", 0, "one|two|three")]
    [InlineData("extraordinary is it", 7, "extraordinary|is it")]
    [InlineData("one two\n\nthree", 9, "one two||three")]
    [InlineData("one two !", 9, "one two!")]                 // an end mark stays with its word
    [InlineData("one two (three)", 9, "one two|(three)")]    // an opening one goes with the next
    [InlineData("ここはとても、たのしい", 6, "ここはとて|も、たのし|い")]
    [InlineData("one\u200Btwo three", 9, "one two|three")]
    public void Lines_break_between_words(string text, float width, string lines) =>
        Assert.Equal(lines, LocalizedTextUtility.FormatMultiline(text, width, static word => word.Length).Replace('\n', '|'));

    private TextMesh Label(float width, float height, bool isMultiline)
    {
        var sign = Objects.New("Sign");
        sign.SetActive(false);
        var label = sign.Add<TextMesh>();
        label.CharacterSize = 40;
        sign.Add<BoxCollider>().Size = new(width, height, 1);
        var bounded = sign.Add<BoundedText>();
        (bounded.IsMultiline, bounded.MultilineCharacterSizeStep, bounded.CharacterSizeMin) = (isMultiline, 2, 4);
        sign.SetActive(true);
        _play.Step(2);
        return label;
    }

    [Theory, InlineData(true), InlineData(false)]
    public void A_text_fits_its_box_and_grows_again_with_a_shorter_one(bool isMultiline)
    {
        var label = Label(200, 80, isMultiline);
        var bounded = label.Get<BoundedText>()!;
        bounded.UpdateText("Many words that do not fit in here <at once>, unless they are made smaller");
        var sizes = new TextSizeCalculator(label);
        Assert.InRange(sizes.Width, 1, 200.5f);
        Assert.InRange(sizes.Height, 1, 80.5f);
        Assert.Equal(isMultiline, label.Value.Contains('\n'));
        Assert.True(label.CharacterSize < 40);
        label.Value = "Few";                                 // past the one who keeps it in its box
        _play.Step();
        Assert.Equal(("Few", 40f), (label.Value, label.CharacterSize));
    }

    [Fact]
    public void Lines_on_a_sign_in_a_place_can_still_be_read()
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
    public void A_tag_that_never_ends_is_a_letter()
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
    public void A_paragraph_is_laid_out_word_by_word()
    {
        var picture = Objects.New("Picture");
        var area = Objects.New("Area");
        area.SetActive(false);
        var text = area.Add<TextArea>();
        (text.NormalTextTemplate, text.BoldTextTemplate, text.TextBounds) = (Word("Normal"), Word("Bold"), area.Add<BoxCollider>());
        text.TextBounds.Size = new(300, 10, 1);
        (text.TextObjects, text.DefaultText) = ([picture], "one @two / ^three #0 #9 #");
        area.SetActive(true);

        string Shown() => string.Join(" ", text.TextMeshes.Select(static word => $"{word.Need<TextMesh>().Value}:{word.Transform.Parent!.Name}"));
        Assert.Equal("one:Line0 two:Line0 three:Line-1 #9:Line-1 #:Line-1", Shown());
        Assert.Equal((2, 150f), (text.LineCount, text.GetFlowTextHeight()));
        Assert.Equal("Line-1", picture.Transform.Parent!.Name);
        Assert.Equal(text.WordSpacing * 4, text.TextMeshes[2].Transform.LocalPosition.X, 0.01f);

        area.Transform.LocalScale = new(2);
        text.SetText("again");                               // from nothing
        Assert.Equal(("again:Line0", 1, new(300, 100, 1)), (Shown(), text.LineCount, text.TextBounds.Size));
        Assert.False(picture.ActiveInHierarchy);             // nor is it lost
        text.SetText("#0");
        Assert.True(picture.ActiveInHierarchy);
    }

    [Fact]
    public void A_paragraph_that_is_set_before_it_is_shown_or_copied_keeps_its_words()
    {
        var area = Objects.New("Area");
        area.SetActive(false);
        var text = area.Add<TextArea>();
        (text.NormalTextTemplate, text.DefaultText) = (Word("Normal"), "nothing");
        text.SetText("again");
        area.SetActive(true);
        foreach (var shown in (SceneObject[])[area, Objects.Copy(area)]) Assert.Equal("again", Assert.Single(shown.AllInChildren<TextMesh>()).Value);
    }

    [Theory]
    [InlineData("<credits><section><text type='heading'>Sounds</text><text>Ann</text></section><text>Nobody</text></credits>", "Sounds Ann")]
    [InlineData("<credits><text>Ann</text><text type='image'>7</text><text>Ben</text></credits>", "Ann Ben")]
    [InlineData("<credits><text>Ann</text", "")]
    [InlineData("<credits/>", "")]
    [InlineData(null, "")]
    public void The_credits_rise_and_end(string? file, string names)
    {
        using var folder = new TestContent();
        if (file is not null) folder.Write("test/XML/Credits/EN/Makers.xml", file);
        var roll = Objects.New("Roll");
        roll.SetActive(false);
        var credits = roll.Add<Credits>();
        (credits.FileName, credits.CreditsTextLineObj, credits.IsAutoScroll, credits.IsLooping, credits.ScrollSpeed) = ("Makers", Word("Line"), true, true, 100);
        (credits.TopLimitTransform, credits.BottomLimitTransform) = (Objects.New("Top").Transform, Objects.New("Bottom").Transform);
        (credits.TopLimitTransform.Position, credits.BottomLimitTransform.Position) = (new(0, 100, 0), new(0, -100, 0));
        roll.SetActive(true);
        int ends = 0;
        credits.StartCredits(() => ends++);
        credits.StartCredits(() => ends++);                  // the first roll is forgotten
        string Shown() => string.Join(" ", roll.AllInChildren<TextMesh>().Select(static line => line.Value));
        Assert.Equal(names, Shown());
        if (names.Length == 0)
        {
            _play.StepFor(1);
            Assert.Equal(2, ends);                           // at once, and not again and again
            return;
        }
        _play.StepUntil(() => ends > 0);
        Assert.Equal((1, names), (ends, Shown()));           // it loops
    }

    [Theory, InlineData(true), InlineData(false)]
    public void Everybody_is_named_however_many_they_are(bool rises)
    {
        using var folder = new TestContent();
        folder.Write("test/XML/Credits/EN/Makers.xml", $"<credits>{string.Concat(Enumerable.Repeat("<text>Ann</text>", 130))}<text>Zoe</text></credits>");
        var roll = Objects.New("Roll").Add<Credits>();
        (roll.FileName, roll.CreditsTextLineObj, roll.IsAutoScroll, roll.ScrollSpeed) = ("Makers", Word("Line"), rises, 1000);
        (roll.TopLimitTransform, roll.BottomLimitTransform) = (Objects.New("Top").Transform, Objects.New("Bottom").Transform);
        roll.StartCredits(null);
        _play.StepUntil(() => roll.Object.AllInChildren<TextMesh>().Any(static line => line.Value == "Zoe"), seconds: 30);
    }
}
