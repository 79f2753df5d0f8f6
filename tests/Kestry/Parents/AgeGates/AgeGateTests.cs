using Kestry.AgeGates;
using Kestry.Core;
using Kestry.Flow;
using Kestry.Localization;
using Kestry.Platforms;
using Kestry.Saving;
using Kestry.UI;
using static Kestry.AgeGates.AgeGateChallengeType;

namespace Kestry.Tests.Parents.AgeGates;

public sealed class AgeGateTests
{
    [Theory]
    [InlineData(Default, 2, "right", "succeeded Success")]
    [InlineData(Default, 2, "wrong right", "succeeded Success")]
    [InlineData(Default, 2, "wrong wrong", "failed Failed")]
    [InlineData(Default, 1, "wrong", "failed Failed")]
    [InlineData(Default, 0, "wrong wrong", "failed Failed")]                  // 0 keeps the challenge's own limit of two attempts
    [InlineData(Default, 3, "wrong wrong right", "succeeded Success")]
    [InlineData(Default, 2, "12 close", "cancelled Cancelled")]
    [InlineData(AgeGateChallengeType.Sequence, 2, "wrong around", "cancelled Cancelled")]
    [InlineData(Multiplication, 2, "wrong right", "succeeded Success")]
    [InlineData(Multiplication, 2, "back", "cancelled Cancelled")]
    [InlineData(Shape, 2, "wrong right", "succeeded Success")]
    [InlineData(Shape, 1, "wrong", "failed Failed")]
    [InlineData(ShapeImage, 2, "right", "succeeded Success")]
    [InlineData(ExitGate, 1, "wrong right", "succeeded Success")]             // the exit gate always allows two attempts
    [InlineData(ExitGate, 5, "wrong wrong", "failed Failed")]
    [InlineData(ExitGate, 2, "close", "cancelled Cancelled")]
    [InlineData(ExitShapeImage, 2, "right", "succeeded Success")]
    [InlineData(CustomMixedAudienceGate, 2, "right", "succeeded Success")]
    [InlineData(BirthYear, 2, "2026 1990", "succeeded Success")]
    [InlineData(BirthYear, 2, "2019 0000", "failed Failed")]
    [InlineData(BirthYear, 2, "2009 2008", "succeeded Success")]              // the player turns 17 or 18 this year
    public void Builder_raises_the_result_exactly_once(
        AgeGateChallengeType type, int attempts, string steps, string expected)
    {
        using var fixture = new AgeGateFixture();
        Clock.CalendarSource = static () => new(2026, 6, 1, 12, 0, 0, DateTimeKind.Utc);
        fixture.OpenGate(type, attempts);
        Assert.Equal("AGE_GATE", AgeGateFixture.CurrentViewKey);
        foreach (var step in steps.Split(' ')) fixture.Perform(step);
        Assert.Equal("opened " + expected, string.Join(" ", fixture.Results));
        Assert.Equal(("MEADOW", true), (AgeGateFixture.CurrentViewKey, Input.MultiTouch));
    }

    [Fact]
    public void Back_button_closes_only_the_gate()
    {
        using var fixture = new AgeGateFixture();
        int backPresses = 0;
        FlowManager.Instance.BackButtonReleased += () => backPresses++;
        fixture.OpenGate();
        fixture.Perform("back");
        Assert.Equal(("MEADOW", 0), (AgeGateFixture.CurrentViewKey, backPresses));
        fixture.Perform("back");
        Assert.Equal(1, backPresses);
    }

    /// <summary>The second line is in English if the game doesn't support the system's language.</summary>
    [Theory, InlineData("la", "en"), InlineData("de", "de")]
    public void Sequence_challenge_can_be_read_in_the_language_of_the_game_and_the_system(
        string systemLanguage, string secondLanguage)
    {
        using var fixture = new AgeGateFixture();
        Phone.Current.LocaleId = systemLanguage;
        var localization = new LocalizationService([]);
        CoreServices.Set<ILocalizationService>(localization);
        foreach (var language in localization.SupportedLocales!)
        {
            localization.SetLocale(language!);
            fixture.Results.Clear();
            fixture.OpenGate();
            var lines = AgeGateFixture.TextOf("Prompt").Split('\n');
            Assert.Equal(language!.ID == secondLanguage ? 1 : 2, lines.Length);
            var answer = Read(lines[0], language.ID == "ja" ? "、" : ", ");
            localization.SetLocale(Locale.Parse(secondLanguage)!);
            Assert.Equal(answer, Read(lines[^1], ", "));
            fixture.Perform(answer);
            Assert.Equal("opened succeeded Success", string.Join(" ", fixture.Results));
        }

        string Read(string line, string separator)
        {
            var words = Enumerable.Range(0, 10).Select(digit => localization.GetText($"AGEGATE_{digit}", null)).ToList();
            return string.Concat(line.Split(separator).Select(word => words.IndexOf(word)));
        }
    }

    [Theory]
    [InlineData(ExitShapeImage, "Harbour", "^To download Harbour, tap the shirt with the [a-z]+\\.$")]
    [InlineData(ExitShapeImage, "", "^Tap the shirt with the [a-z]+\\.$")]
    [InlineData(Default, "Harbour", "^To download Harbour, tap the shirt with the [a-z]+\\.$")]          // remote configuration sets ExitShapeImage as the default
    public void Exit_gate_question_is_one_sentence(AgeGateChallengeType type, string app, string expected)
    {
        using var fixture = new AgeGateFixture("""{"DefaultAgeGateChallengeType": "ExitShapeImage"}""");
        var localization = new LocalizationService([]);
        localization.SetLocale(Locale.Parse("en")!);
        CoreServices.Set<ILocalizationService>(localization);
        fixture.OpenGate(type, set: builder => builder.ChallengeParameters[AgeGateChallengeParameters.AppName] = app);
        Assert.Matches(expected, string.Join(' ', ((string[])["First", "Middle", "End"]).Select(AgeGateFixture.TextOf)).Trim());
    }

    [Fact]
    public void Age_gate_shape_regains_its_colour_after_a_press()
    {
        using var fixture = new AgeGateFixture();
        var shape = Objects.Copy(Resources.Load<SceneObject>("Interface/GateShape")!).Need<KUIImage>();
        var button = shape.Object.Need<KUIButton>();
        foreach (var colour in (Color[])[Color.Black, Color.White])
        {
            shape.Color = colour;
            button.OnPointerEnter(new());
            button.OnPointerDown(new());
            // A black shape can't get darker, so it becomes lighter.
            Assert.Equal(colour == Color.White, shape.Color == colour);
            button.OnPointerExit(new());
            Assert.Equal(colour, shape.Color);
        }
    }

    [Fact]
    public void ShakeButtonEffect_stops_when_the_button_is_hidden()
    {
        using var fixture = new AgeGateFixture();
        var button = Objects.Copy(Resources.Load<SceneObject>("Interface/GateShape")!).Need<KUIButton>();
        var effect = button.Object.Add<ShakeButtonEffect>();
        effect.Enabled = true;
        button.OnSelect(new(EventSystem.Current));
        fixture.Play.Step(3);
        Assert.NotEqual(Vector3.Zero, effect.Transform.LocalPosition);
        button.Object.SetActive(false);
        button.Object.SetActive(true);
        fixture.Play.Step(3);
        Assert.Equal(Vector3.Zero, effect.Transform.LocalPosition);
    }

    [Fact]
    public void Digits_can_be_typed_on_a_keyboard()
    {
        using var fixture = new AgeGateFixture();
        fixture.OpenGate();
        var answer = ((IAnswerableChallenge)AgeGateFixture.Gate!.Challenge!).Answer;
        fixture.Play.Hand.Type($"{answer[..2]}x");
        fixture.Play.Hand.PressKey(Key.Backspace);
        Assert.Equal(answer[..1], AgeGateFixture.TextOf("Typed"));
        fixture.Play.Hand.Type(answer[1..]);                         // the second digit again, but no double click
        fixture.Perform("");                                         // waits while the result is shown
        Assert.Equal("opened succeeded Success", string.Join(" ", fixture.Results));

        fixture.OpenGate(Shape);
        fixture.Play.Hand.Type("1234");
        Assert.Equal(0, AgeGateFixture.Gate!.Challenge!.AttemptsCount);
    }

    /// <summary>
    /// People who seldom use a computer double-click everything. Others type the same digit twice just as fast, because
    /// the answer contains it twice.
    /// </summary>
    /// <param name="answer">If empty, the right answer to the question. A &lt; deletes the last digit.</param>
    /// <param name="clicks">How often the player clicks each key.</param>
    [Theory]
    [InlineData(Default, "", 2, 0.2f), InlineData(Default, "", 2, 0.35f), InlineData(Default, "", 1, 0.1f), InlineData(Multiplication, "", 2, 0.2f)]
    [InlineData(BirthYear, "1990", 2, 0.2f), InlineData(BirthYear, "1990", 1, 0.1f), InlineData(BirthYear, "2000", 2, 0.2f), InlineData(BirthYear, "2000", 1, 0.1f)]
    [InlineData(BirthYear, "11<1990", 1, 0.1f)]                      // only the first key is double-clicked, and then corrected
    public void Answer_is_accepted_if_every_key_is_double_clicked_or_digits_are_typed_fast(
        AgeGateChallengeType type, string answer, int clicks, float interval)
    {
        using var fixture = new AgeGateFixture();
        Clock.CalendarSource = static () => new(2026, 6, 1, 12, 0, 0, DateTimeKind.Utc);
        fixture.OpenGate(type, attempts: 1);
        if (answer.Length == 0) answer = ((IAnswerableChallenge)AgeGateFixture.Gate!.Challenge!).Answer;
        foreach (char key in answer)
            for (int i = 0; i < clicks; i++)
            {
                if (key == '<') fixture.Play.Hand.PressKey(Key.Backspace);
                else fixture.Play.Tap("Key" + key);
                fixture.Play.StepFor(interval);
            }
        fixture.Perform("");                                         // waits while the result is shown
        Assert.Equal("opened succeeded Success", string.Join(" ", fixture.Results));
    }

    [Fact]
    public void Sequence_only_repeats_a_digit_after_the_second_one()
    {
        using var fixture = new AgeGateFixture();
        var challenge = new SequenceChallenge();
        var answers = Enumerable.Range(0, 500).Select(_ => challenge.CreateAnswer()).ToList();
        Assert.DoesNotContain(answers, static answer => answer[0] == answer[1]);
        Assert.Contains(answers, static answer => answer[1] == answer[2]);
    }

    [Fact]
    public void Keys_are_ignored_while_a_wrong_answer_is_reported()
    {
        using var fixture = new AgeGateFixture();
        fixture.OpenGate();
        var question = AgeGateFixture.TextOf("Prompt");
        fixture.Type("123");
        Assert.Equal("123", AgeGateFixture.TextOf("Typed"));
        fixture.Type("" + (((IAnswerableChallenge)AgeGateFixture.Gate!.Challenge!).Answer[3] == '4' ? '5' : '4'));
        Assert.Equal("AGEGATE_TRY", AgeGateFixture.TextOf("Typed"));
        fixture.Type("12345678");
        Assert.Equal(("AGEGATE_TRY", 1), (AgeGateFixture.TextOf("Typed"), AgeGateFixture.Gate.Challenge.AttemptsCount));
        fixture.Play.StepFor(1);
        Assert.Equal("", AgeGateFixture.TextOf("Typed"));
        Assert.NotEqual(question, AgeGateFixture.TextOf("Prompt"));
    }

    /// <param name="label">The text element that contains the question.</param>
    [Theory, InlineData(ExitGate, "Title"), InlineData(ExitShapeImage, "End"), InlineData(Shape, "Title")]
    public void Waiting_time_after_two_wrong_answers_continues_when_the_gate_reopens(
        AgeGateChallengeType type, string label)
    {
        using var fixture = new AgeGateFixture();
        fixture.OpenGate(type);
        fixture.Perform("wrong");
        Assert.DoesNotMatch("AGEGATE_(TRY|WAIT)", AgeGateFixture.TextOf(label));
        fixture.Perform("wrong");
        fixture.OpenGate(type);
        Assert.StartsWith("AGEGATE_WAIT 0:0", AgeGateFixture.TextOf(label));
        fixture.Perform("right");                                     // ignored
        Assert.Equal("AGE_GATE", AgeGateFixture.CurrentViewKey);
        fixture.Play.StepFor(4);
        Assert.DoesNotMatch("AGEGATE_(TRY|WAIT)", AgeGateFixture.TextOf(label));
        fixture.Perform("right");
        Assert.Equal("Success", fixture.Results[^1]);
    }

    [Fact]
    public void Texts_fit_in_every_language()
    {
        using var fixture = new AgeGateFixture();
        var localization = new LocalizationService([]);
        CoreServices.Set<ILocalizationService>(localization);
        AgeGateChallengeType[] types = [Default, BirthYear, Shape, ShapeImage, ExitGate, ExitShapeImage];
        foreach (var language in localization.SupportedLocales!)
            foreach (var type in types)
            {
                localization.Locale = language;
                fixture.OpenGate(type, set: static gate =>
                {
                    gate.ChallengeParameters[AgeGateChallengeParameters.AppName] = "Burrow Bakery: Cakes & Cookies";
                    gate.ChallengeParameters[AgeGateChallengeParameters.Image] = new Texture();
                });
                Assert.All(Objects.FindActive<KUIText>(), text =>
                    Assert.True(Fits(text), $"{language!.ID}, {type}: \"{text.Value}\" does not fit into {text.Name}"));
            }

        static bool Fits(KUIText text)
        {
            var layout = new TextLayout();
            var settings = text.SettingsFor(text.Rect.Size);
            layout.Generate(text.Value, settings);
            var needed = TextLayout.Measure(text.Value, settings with { BestFit = false, Size = layout.FittedSize });
            return needed.X <= settings.Extents.X + 0.5f && needed.Y <= settings.Extents.Y + 0.5f;
        }
    }

    /// <summary>After a third wrong answer, the gate pauses for 25 seconds.</summary>
    [Theory, InlineData(60, true), InlineData(700, false)]
    public void Wrong_answers_are_forgotten_after_ten_minutes(float secondsBeforeThird, bool isPaused)
    {
        using var fixture = new AgeGateFixture();
        fixture.OpenGate(ExitGate);
        fixture.Perform("wrong");
        fixture.Perform("wrong");
        fixture.Play.StepFor(secondsBeforeThird, 1);
        fixture.OpenGate(ExitGate);
        fixture.Perform("wrong");
        Assert.Equal(isPaused, AgeGateFixture.TextOf("Title").Contains("AGEGATE_WAIT"));
    }

    [Fact]
    public void Opening_another_view_cancels_the_gate()
    {
        using var fixture = new AgeGateFixture();
        fixture.OpenGate();
        FlowManager.Instance.TriggerAction("LEAVE");          // removes all views without closing them first
        fixture.Settle();
        Assert.Equal(("SHOP", "opened cancelled Cancelled", true), (AgeGateFixture.CurrentViewKey, string.Join(" ", fixture.Results), Input.MultiTouch));
    }

    [Fact]
    public void Gate_that_was_solved_behind_another_view_closes_together_with_it()
    {
        using var fixture = new AgeGateFixture();
        fixture.OpenGate();
        fixture.Type(((IAnswerableChallenge)AgeGateFixture.Gate!.Challenge!).Answer);
        FlowManager.Instance.TriggerAction("GO_TO_SHOP");
        fixture.Play.StepFor(2);
        FlowManager.Instance.TriggerAction("CLOSE");
        fixture.Settle();
        Assert.Equal(("MEADOW", "opened succeeded Success"), (AgeGateFixture.CurrentViewKey, string.Join(" ", fixture.Results)));
    }

    [Fact]
    public void Success_handler_can_open_another_view()
    {
        using var fixture = new AgeGateFixture();
        bool hasOpenedView = false;
        void OpenShop() => hasOpenedView = Input.MultiTouch && FlowManager.Instance.TriggerAction("GO_TO_SHOP");
        fixture.OpenGate(set: builder => builder.Succeeded += OpenShop);
        fixture.Perform("right");
        Assert.Equal((true, "SHOP"), (hasOpenedView, AgeGateFixture.CurrentViewKey));
        fixture.Perform("back");
        Assert.Equal("MEADOW", AgeGateFixture.CurrentViewKey);
    }

    [Fact]
    public void Closing_the_gate_after_the_right_answer_counts_as_success()
    {
        using var fixture = new AgeGateFixture();
        fixture.OpenGate(location: "Room");
        fixture.Type(((IAnswerableChallenge)AgeGateFixture.Gate!.Challenge!).Answer);
        fixture.Play.Tap("Close");
        fixture.Settle();
        Assert.Equal("opened succeeded Success", string.Join(" ", fixture.Results));
        Assert.Contains("AgeGate result=Success type=Default location=ROOM failedAttempts=1", fixture.Events);
        Assert.Equal(1, SaveManager.Instance.Load("AGE_GATE_SUCCESSES_ROOM", 0));
    }

    [Fact]
    public void Changing_the_challenge_discards_an_answer_that_was_just_accepted()
    {
        using var fixture = new AgeGateFixture();
        fixture.OpenGate();
        fixture.Type(((IAnswerableChallenge)AgeGateFixture.Gate!.Challenge!).Answer);
        AgeGateFixture.Gate.SetChallengeType(Multiplication);
        fixture.Perform("");
        Assert.Equal("AGE_GATE", AgeGateFixture.CurrentViewKey);
        fixture.Perform("close");
        Assert.Equal("opened cancelled Cancelled", string.Join(" ", fixture.Results));
    }

    [Fact]
    public void Opening_a_second_gate_cancels_the_first()
    {
        using var fixture = new AgeGateFixture();
        fixture.OpenGate();
        fixture.OpenGate();
        fixture.Perform("right");
        Assert.Equal("opened cancelled Cancelled opened succeeded Success", string.Join(" ", fixture.Results));
    }

    [Fact]
    public void Age_gate_does_not_change_the_random_numbers_of_the_game()
    {
        using var fixture = new AgeGateFixture();
        Dice.Seed(7);
        var expected = Dice.State;
        fixture.OpenGate();
        fixture.Perform("wrong");
        fixture.Perform("right");
        Assert.Equal(expected, Dice.State);
    }

    [Fact]
    public void Exception_in_a_Succeeded_handler_does_not_suppress_Closed()
    {
        using var fixture = new AgeGateFixture();
        fixture.Play.ExpectErrors();
        fixture.OpenGate(set: static builder =>
            builder.Succeeded += static () => throw new InvalidOperationException("on purpose"));
        fixture.Perform("right");
        Assert.Equal("opened succeeded Success", string.Join(" ", fixture.Results));
    }

    [Fact]
    public void ShowAgeGate_returns_false_without_a_valid_flow_action()
    {
        using var fixture = new AgeGateFixture();
        Assert.False(new AgeGateBuilder { FlowAction = "" }.ShowAgeGate());
        Assert.False(new AgeGateBuilder { FlowAction = "GO_NOWHERE" }.ShowAgeGate());
        FlowManager.Instance.TriggerAction("GO_TO_SHOP");
        Assert.True(new AgeGateBuilder().ShowAgeGate());      // the flow is busy, but this action is queued
        fixture.Settle();
        fixture.Settle();
        Assert.Equal("AGE_GATE", AgeGateFixture.CurrentViewKey);
    }

    [Theory]
    [InlineData("12345", "12345", "entered")]
    [InlineData("12345", "1234", "")]
    [InlineData("12345", "12346", "failed")]
    [InlineData("1234", "1234", "")]                          // not a valid code, so it is ignored
    [InlineData(null, "00000", "")]
    public void Access_code_gate_allows_one_attempt(string? code, string typed, string expected)
    {
        using var fixture = new AgeGateFixture();
        if (code is not null) AccessCodeAgeGate.SetAccessCode(code);
        var result = "";
        AccessCodeAgeGate.Show(() => result = "entered");
        fixture.Settle();
        fixture.Perform(typed);
        if (expected == "failed") Assert.Equal(("MEADOW", ""), (AgeGateFixture.CurrentViewKey, result));
        else Assert.Equal((expected, expected.Length > 0 ? "MEADOW" : "AGE_GATE"), (result, AgeGateFixture.CurrentViewKey));
        Assert.DoesNotContain(fixture.Play.LogLines, line => code is not null && line.Contains(code));
    }
}
