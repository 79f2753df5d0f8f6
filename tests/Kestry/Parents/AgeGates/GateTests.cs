using Kestry.AgeGates;
using Kestry.Core;
using Kestry.Flow;
using Kestry.Localization;
using Kestry.Saving;
using Kestry.UI;
using static Kestry.AgeGates.AgeGateChallengeType;

namespace Kestry.Tests.Parents.Gate;

public sealed class GateTests
{
    [Theory]
    [InlineData(Default, 2, "right", "succeeded Success")]
    [InlineData(Default, 2, "wrong right", "succeeded Success")]
    [InlineData(Default, 2, "wrong wrong", "failed Failed")]
    [InlineData(Default, 1, "wrong", "failed Failed")]
    [InlineData(Default, 0, "wrong wrong", "failed Failed")]                  // as many as the question itself allows
    [InlineData(Default, 3, "wrong wrong right", "succeeded Success")]
    [InlineData(Default, 2, "12 close", "cancelled Cancelled")]
    [InlineData(AgeGateChallengeType.Sequence, 2, "wrong around", "cancelled Cancelled")]
    [InlineData(Multiplication, 2, "wrong right", "succeeded Success")]
    [InlineData(Multiplication, 2, "back", "cancelled Cancelled")]
    [InlineData(Shape, 2, "wrong right", "succeeded Success")]
    [InlineData(Shape, 1, "wrong", "failed Failed")]
    [InlineData(ShapeImage, 2, "right", "succeeded Success")]
    [InlineData(ExitGate, 1, "wrong right", "succeeded Success")]             // shirts have two tries, whoever asks
    [InlineData(ExitGate, 5, "wrong wrong", "failed Failed")]
    [InlineData(ExitGate, 2, "close", "cancelled Cancelled")]
    [InlineData(ExitShapeImage, 2, "right", "succeeded Success")]
    [InlineData(CustomMixedAudienceGate, 2, "right", "succeeded Success")]
    [InlineData(BirthYear, 2, "2026 1990", "succeeded Success")]
    [InlineData(BirthYear, 2, "2019 0000", "failed Failed")]
    public void Whoever_asks_hears_once_how_it_ended(AgeGateChallengeType type, int attempts, string deeds, string expected)
    {
        using var stage = new AgeGateFixture();
        Clock.CalendarSource = static () => new(2026, 6, 1, 12, 0, 0, DateTimeKind.Utc);
        stage.Ask(type, attempts);
        Assert.Equal("AGE_GATE", AgeGateFixture.Screen);
        foreach (var deed in deeds.Split(' ')) stage.Do(deed);
        Assert.Equal("opened " + expected, string.Join(" ", stage.Results));
        Assert.Equal(("MEADOW", true), (AgeGateFixture.Screen, Input.MultiTouch));
    }

    [Fact]
    public void The_back_button_closes_the_question_and_nothing_below_it()
    {
        using var stage = new AgeGateFixture();
        int below = 0;
        FlowManager.Instance.BackButtonReleased += () => below++;
        stage.Ask();
        stage.Do("back");
        Assert.Equal(("MEADOW", 0), (AgeGateFixture.Screen, below));
        stage.Do("back");
        Assert.Equal(1, below);
    }

    [Theory]
    [InlineData("en")]
    [InlineData("de")]
    [InlineData("fr")]
    [InlineData("es")]
    [InlineData("pt-BR")]
    [InlineData("ja")]
    public void Who_can_read_gets_in(string language)
    {
        using var stage = new AgeGateFixture();
        var speaker = new LocalizationService([]);
        speaker.SetLocale(Locale.Parse(language)!);
        CoreServices.Set<ILocalizationService>(speaker);
        stage.Ask();
        var words = Enumerable.Range(0, 10).Select(digit => speaker.GetText($"AGEGATE_{digit}", null)).ToList();
        stage.Do(string.Concat(AgeGateFixture.TextOf("Prompt").Split(", ").Select(word => words.IndexOf(word))));
        Assert.Equal("opened succeeded Success", string.Join(" ", stage.Results));
    }

    [Theory]
    [InlineData(ExitShapeImage, "Harbour", "^To download Harbour, tap the shirt with the [a-z]+\\.$")]
    [InlineData(ExitShapeImage, "", "^Tap the shirt with the [a-z]+\\.$")]
    [InlineData(Default, "Harbour", "^To download Harbour, tap the shirt with the [a-z]+\\.$")]          // the operators have made it the usual one
    public void The_question_before_another_app_is_one_sentence(AgeGateChallengeType type, string app, string expected)
    {
        using var stage = new AgeGateFixture("""{"DefaultAgeGateChallengeType": "ExitShapeImage"}""");
        var speaker = new LocalizationService([]);
        speaker.SetLocale(Locale.Parse("en")!);
        CoreServices.Set<ILocalizationService>(speaker);
        stage.Ask(type, set: builder => builder.ChallengeParameters[AgeGateChallengeParameters.AppName] = app);
        Assert.Matches(expected, string.Join(' ', ((string[])["First", "Middle", "End"]).Select(AgeGateFixture.TextOf)).Trim());
    }

    [Fact]
    public void A_shape_has_its_colour_again_after_a_tap()
    {
        using var stage = new AgeGateFixture();
        var shape = Objects.Copy(Resources.Load<SceneObject>("Interface/GateShape")!).Need<KUIImage>();
        var button = shape.Object.Need<KUIButton>();
        foreach (var colour in (Color[])[Color.Black, Color.White])
        {
            shape.Color = colour;
            button.OnPointerEnter(new());
            button.OnPointerDown(new());
            Assert.Equal(colour == Color.White, shape.Color == colour);      // black cannot get darker
            button.OnPointerExit(new());
            Assert.Equal(colour, shape.Color);
        }
    }

    [Fact]
    public void What_trembles_while_it_is_chosen_stands_still_after_it_was_hidden()
    {
        using var stage = new AgeGateFixture();
        var button = Objects.Copy(Resources.Load<SceneObject>("Interface/GateShape")!).Need<KUIButton>();
        var effect = button.Object.Add<ShakeButtonEffect>();
        effect.Enabled = true;
        button.OnSelect(new(EventSystem.Current));
        stage.Play.Step(3);
        Assert.NotEqual(Vector3.Zero, effect.Transform.LocalPosition);
        button.Object.SetActive(false);
        button.Object.SetActive(true);
        stage.Play.Step(3);
        Assert.Equal(Vector3.Zero, effect.Transform.LocalPosition);
    }

    [Fact]
    public void Who_has_a_keyboard_types_there()
    {
        using var stage = new AgeGateFixture();
        stage.Ask();
        var answer = ((IAnswerableChallenge)AgeGateFixture.Gate!.Challenge!).Answer;
        stage.Play.Hand.Type($"{answer[..2]}x7");
        stage.Play.Hand.PressKey(Key.Backspace);
        Assert.Equal(answer[..2], AgeGateFixture.TextOf("Typed"));
        stage.Play.Hand.Type(answer[2..]);
        stage.Do("");                                         // the verdict is shown
        Assert.Equal("opened succeeded Success", string.Join(" ", stage.Results));

        stage.Ask(Shape);
        stage.Play.Hand.Type("1234");
        Assert.Equal(0, AgeGateFixture.Gate!.Challenge!.AttemptsCount);
    }

    [Fact]
    public void A_wrong_answer_is_named_and_no_key_counts_until_the_next_question()
    {
        using var stage = new AgeGateFixture();
        stage.Ask();
        var question = AgeGateFixture.TextOf("Prompt");
        stage.Type("123");
        Assert.Equal("123", AgeGateFixture.TextOf("Typed"));
        stage.Type("" + (((IAnswerableChallenge)AgeGateFixture.Gate!.Challenge!).Answer[3] == '4' ? '5' : '4'));
        Assert.Equal("AGEGATE_TRY", AgeGateFixture.TextOf("Typed"));
        stage.Type("12345678");
        Assert.Equal(("AGEGATE_TRY", 1), (AgeGateFixture.TextOf("Typed"), AgeGateFixture.Gate.Challenge.AttemptsCount));
        stage.Play.StepFor(1);
        Assert.Equal("", AgeGateFixture.TextOf("Typed"));
        Assert.NotEqual(question, AgeGateFixture.TextOf("Prompt"));
    }

    [Fact]
    public void Leaving_for_another_place_cancels_the_question()
    {
        using var stage = new AgeGateFixture();
        stage.Ask();
        FlowManager.Instance.TriggerAction("LEAVE");          // takes all screens away, without asking them
        stage.Settle();
        Assert.Equal(("SHOP", "opened cancelled Cancelled", true), (AgeGateFixture.Screen, string.Join(" ", stage.Results), Input.MultiTouch));
    }

    [Fact]
    public void Whoever_hears_of_it_can_go_on_at_once_and_finds_everything_as_it_was()
    {
        using var stage = new AgeGateFixture();
        bool canGoOn = false;
        stage.Ask(set: builder => builder.Succeeded += () => canGoOn = Input.MultiTouch && FlowManager.Instance.TriggerAction("GO_TO_SHOP"));
        stage.Do("right");
        Assert.Equal((true, "SHOP"), (canGoOn, AgeGateFixture.Screen));
        stage.Do("back");
        Assert.Equal("MEADOW", AgeGateFixture.Screen);
    }

    [Fact]
    public void The_verdict_counts_although_the_gate_is_closed_while_it_is_shown()
    {
        using var stage = new AgeGateFixture();
        stage.Ask(place: "Room");
        stage.Type(((IAnswerableChallenge)AgeGateFixture.Gate!.Challenge!).Answer);
        stage.Play.Tap("Close");
        stage.Settle();
        Assert.Equal("opened succeeded Success", string.Join(" ", stage.Results));
        Assert.Contains("AgeGate result=Success type=Default location=ROOM failedAttempts=1", stage.Events);
        Assert.Equal(1, SaveManager.Instance.Load("AGE_GATE_SUCCESSES_ROOM", 0));
    }

    [Fact]
    public void A_verdict_that_is_still_shown_does_not_count_for_the_next_question()
    {
        using var stage = new AgeGateFixture();
        stage.Ask();
        stage.Type(((IAnswerableChallenge)AgeGateFixture.Gate!.Challenge!).Answer);
        AgeGateFixture.Gate.SetChallengeType(Multiplication);
        stage.Do("");
        Assert.Equal("AGE_GATE", AgeGateFixture.Screen);
        stage.Do("close");
        Assert.Equal("opened cancelled Cancelled", string.Join(" ", stage.Results));
    }

    [Fact]
    public void A_second_question_ends_the_first()
    {
        using var stage = new AgeGateFixture();
        stage.Ask();
        stage.Ask();
        stage.Do("right");
        Assert.Equal("opened cancelled Cancelled opened succeeded Success", string.Join(" ", stage.Results));
    }

    [Fact]
    public void The_game_s_dice_roll_on_as_if_nobody_had_asked()
    {
        using var stage = new AgeGateFixture();
        Dice.Seed(7);
        var expected = Dice.State;
        stage.Ask();
        stage.Do("wrong");
        stage.Do("right");
        Assert.Equal(expected, Dice.State);
    }

    [Fact]
    public void A_listener_that_fails_keeps_no_other_from_the_answer()
    {
        using var stage = new AgeGateFixture();
        stage.Play.ExpectErrors();
        stage.Ask(set: static builder => builder.Succeeded += static () => throw new InvalidOperationException("on purpose"));
        stage.Do("right");
        Assert.Equal("opened succeeded Success", string.Join(" ", stage.Results));
    }

    [Fact]
    public void A_request_that_leads_nowhere_says_so()
    {
        using var stage = new AgeGateFixture();
        Assert.False(new AgeGateBuilder { FlowAction = "" }.ShowAgeGate());
        Assert.False(new AgeGateBuilder { FlowAction = "GO_NOWHERE" }.ShowAgeGate());
        FlowManager.Instance.TriggerAction("GO_TO_SHOP");
        Assert.True(new AgeGateBuilder().ShowAgeGate());      // it waits for its turn
        stage.Settle();
        stage.Settle();
        Assert.Equal("AGE_GATE", AgeGateFixture.Screen);
    }

    [Theory]
    [InlineData("12345", "12345", "entered")]
    [InlineData("12345", "1234", "")]
    [InlineData("12345", "12346", "failed")]
    [InlineData("1234", "1234", "")]                          // no code at all
    [InlineData(null, "00000", "")]
    public void Those_who_make_the_game_have_a_code_and_one_try(string? code, string typed, string expected)
    {
        using var stage = new AgeGateFixture();
        if (code is not null) AccessCodeAgeGate.SetAccessCode(code);
        var result = "";
        AccessCodeAgeGate.Show(() => result = "entered");
        stage.Settle();
        stage.Do(typed);
        if (expected == "failed") Assert.Equal(("MEADOW", ""), (AgeGateFixture.Screen, result));
        else Assert.Equal((expected, expected.Length > 0 ? "MEADOW" : "AGE_GATE"), (result, AgeGateFixture.Screen));
        Assert.DoesNotContain(stage.Play.LogLines, line => code is not null && line.Contains(code));
    }
}
