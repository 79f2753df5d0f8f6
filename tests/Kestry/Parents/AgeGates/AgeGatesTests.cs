using Kestry.AgeGates;
using Kestry.Saving;
using Kestry.UI;

namespace Kestry.Tests.Parents.Gate;

/// <summary>The gate that asks everybody for their age, and the older ones that stand in the world.</summary>
public sealed class AgeGatesTests
{
    private const int ThisYear = 2026;

    private static AgeGateFixture New(string? document = null)
    {
        var stage = new AgeGateFixture(document);
        Clock.CalendarSource = static () => new(ThisYear, 6, 1, 12, 0, 0, DateTimeKind.Utc);
        return stage;
    }

    private static Sprite? Tick => Objects.Find("Validate")!.Transform.FindBelow("Face")!.Object.Get<KUIImage>()!.Sprite;

    [Theory]
    [InlineData("7", "Success", "False", ThisYear - 7)]
    [InlineData("40", "Success", "True", ThisYear - 40)]
    [InlineData("0", "Success", "False", ThisYear)]
    [InlineData("115", "Failed", "False", 0)]
    [InlineData("", "Cancelled", "False", 0)]
    public void Every_age_comes_in_and_is_remembered(string age, string result, string isAdult, int birthYear)
    {
        using var stage = New();
        stage.Ask(AgeGateChallengeType.CustomMixedAudienceGate, attempts: 1, set: static builder => builder.FlowAction = "GO_TO_MIXED_AUDIENCE_AGE_GATE");
        stage.Type(age);
        stage.Do(age.Length > 0 ? "confirm" : "close");
        Assert.Equal(result, stage.Results[^1]);
        Assert.Contains("AgeGate.UserType result=" + isAdult, stage.Events);
        Assert.Equal((birthYear, result == "Success"), (SaveManager.Instance.Load("BIRTHYEAR", 0), SaveManager.Instance.Load("PASSED_MIXED_AUDIENCE_AGE_GATE", false)));
    }

    [Fact]
    public void The_tick_turns_green_when_the_age_is_complete_and_clearing_begins_anew()
    {
        using var stage = New("""{"AgeEnteredDelay": 2}""");
        Clock.TimeScale = 0;                                  // the game stands still below the question
        stage.Ask(set: static builder => builder.FlowAction = "GO_TO_MIXED_AUDIENCE_AGE_GATE");
        var plain = Tick;
        stage.Type("4");
        stage.Play.StepFor(1);
        stage.Play.Tap("Clear");
        stage.Play.StepFor(2);
        Assert.Equal((plain, ""), (Tick, AgeGateFixture.TextOf("Typed")));
        stage.Type("4");
        stage.Play.Hand.PressKey(Key.Backspace);
        stage.Play.StepFor(2.1f);
        Assert.Equal((plain, ""), (Tick, AgeGateFixture.TextOf("Typed")));
        stage.Type("12");
        stage.Play.StepFor(2.1f);
        Assert.NotEqual(plain, Tick);
        stage.Type("38");                                     // an age has three digits at most
        Assert.Equal("123", AgeGateFixture.TextOf("Typed"));
        stage.Play.Tap("Clear");
        stage.Type("5");
        Assert.Equal((plain, "5"), (Tick, AgeGateFixture.TextOf("Typed")));
    }

    [Fact]
    public void Clearing_while_a_wrong_age_is_named_gives_no_second_try()
    {
        using var stage = New();
        stage.Ask(set: static builder => builder.FlowAction = "GO_TO_MIXED_AUDIENCE_AGE_GATE");
        stage.Type("999");
        stage.Play.Tap("Validate");
        stage.Play.Tap("Clear");
        stage.Type("40");
        stage.Do("confirm");
        Assert.Equal("Failed", stage.Results[^1]);
    }

    [Theory]
    [InlineData("Sequence", "\"InputLength\": 3", "right", "Success")]
    [InlineData("Sequence", "\"NumberOfFailsAllowed\": 2", "wrong right", "Success")]
    [InlineData("Sequence", "", "wrong", "Failed")]
    [InlineData("Sequence", "", "12 close", "Cancelled")]
    [InlineData("Sequence", "", "around", "Cancelled")]
    [InlineData("Multiplication", "", "right", "Success")]
    [InlineData("BirthYear", "", "1990", "Success")]
    [InlineData("BirthYear", "", "2020", "Failed")]
    [InlineData("YearsOld", "", "13 ok", "Success")]
    [InlineData("YearsOld", "", "12 ok", "Failed")]
    public void An_older_gate_stands_in_the_world(string kind, string settings, string deeds, string expected)
    {
        using var stage = New();
        Objects.New("Listens").Add<KUIEventSystem>();        // as in any app: what the gate shows keeps fingers from what lies behind
        Objects.Copy(Resources.Load<SceneObject>("Prefabs/Cameras/GUICamera")!).Need<Camera>().IsMain = true;
        var type = kind == "YearsOld" ? "YearsAgeOldGateView" : kind + "AgeGateView";
        stage.Write("Scenes/OldGate.scene.json", Files.At("Scenes/SequenceGate")[0].ReadText().Replace("\"name\": \"SequenceGate\"", "\"name\": \"OldGate\"")
            .Replace("\"SequenceAgeGateView\"", $"\"{type}\"{(settings.Length > 0 ? ", " : "")}{settings}{(kind == "YearsOld" ? ", \"OkButton\": \"#OK\"" : "")}")
            .Replace("{\"name\": \"Note\"", "{\"name\": \"OK\", \"template\": \"Interface/WorldKey\", \"position\": [-300, -200, -0.2]}, {\"name\": \"Note\""));
        stage.Ask(set: static builder => (builder.FlowAction, builder.MaxAttempts) = ("GO_TO_OLD_GATE", 0));
        if (settings.Contains("InputLength")) Assert.Equal(3, ((IAnswerableChallenge)AgeGateFixture.Gate!.Challenge!).Answer.Length);
        foreach (var deed in deeds.Split(' ')) stage.Do(deed);
        Assert.Equal((expected, "MEADOW"), (stage.Results[^1], AgeGateFixture.Screen));
    }

    [Theory, InlineData("GO_TO_AGE_GATE"), InlineData("GO_TO_OLD_GATE")]
    public void A_year_that_is_to_be_kept_is_kept_whoever_chose_that_question(string way)
    {
        using var stage = New("""{"DefaultAgeGateChallengeType": "BirthYear"}""");
        Objects.Copy(Resources.Load<SceneObject>("Prefabs/Cameras/GUICamera")!).Need<Camera>().IsMain = true;
        stage.Write("Scenes/OldGate.scene.json", Files.At("Scenes/SequenceGate")[0].ReadText().Replace("\"SequenceGate\"", "\"OldGate\"").Replace("\"SequenceAgeGateView\"", "\"BirthYearAgeGateView\""));
        stage.Ask(attempts: 1, set: builder => (builder.FlowAction, builder.SaveBirthYear) = (way, true));
        stage.Do("2019");
        Assert.Equal(("Success", 2019), (stage.Results[^1], SaveManager.Instance.Load("BIRTHYEAR", 0)));
    }
}
