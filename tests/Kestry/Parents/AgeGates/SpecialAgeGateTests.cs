using Kestry.AgeGates;
using Kestry.Saving;
using Kestry.UI;

namespace Kestry.Tests.Parents.AgeGates;

/// <summary>
/// The gate for mixed audiences, which asks for the age, and the older gates that are placed in the scene.
/// </summary>
public sealed class SpecialAgeGateTests
{
    private const int ThisYear = 2026;

    private static AgeGateFixture New(string? document = null)
    {
        var fixture = new AgeGateFixture(document);
        Clock.CalendarSource = static () => new(ThisYear, 6, 1, 12, 0, 0, DateTimeKind.Utc);
        return fixture;
    }

    private static Sprite? ConfirmSprite => Objects.Find("Validate")!.Transform.FindBelow("Face")!.Object.Get<KUIImage>()!.Sprite;

    [Theory]
    [InlineData("7", "Success", "False", ThisYear - 7)]
    [InlineData("40", "Success", "True", ThisYear - 40)]
    [InlineData("0", "Success", "False", ThisYear)]
    [InlineData("115", "Failed", "False", 0)]
    [InlineData("", "Cancelled", "False", 0)]
    public void Mixed_audience_gate_accepts_and_saves_every_age(
        string age, string result, string isAdult, int birthYear)
    {
        using var fixture = New();
        fixture.OpenGate(
            AgeGateChallengeType.CustomMixedAudienceGate,
            attempts: 1,
            set: static builder => builder.FlowAction = "GO_TO_MIXED_AUDIENCE_AGE_GATE");
        fixture.Type(age);
        fixture.Perform(age.Length > 0 ? "confirm" : "close");
        Assert.Equal(result, fixture.Results[^1]);
        Assert.Contains("AgeGate.UserType result=" + isAdult, fixture.Events);
        Assert.Equal((birthYear, result == "Success"), (SaveManager.Instance.Load("BIRTHYEAR", 0), SaveManager.Instance.Load("PASSED_MIXED_AUDIENCE_AGE_GATE", false)));
    }

    [Fact]
    public void Confirm_button_waits_for_AgeEnteredDelay_before_it_changes_its_sprite()
    {
        using var fixture = New("""{"AgeEnteredDelay": 2}""");
        Clock.TimeScale = 0;                                  // the game below the gate is paused
        fixture.OpenGate(set: static builder => builder.FlowAction = "GO_TO_MIXED_AUDIENCE_AGE_GATE");
        var initialSprite = ConfirmSprite;
        fixture.Type("4");
        fixture.Play.StepFor(1);
        fixture.Play.Tap("Clear");
        fixture.Play.StepFor(2);
        Assert.Equal((initialSprite, ""), (ConfirmSprite, AgeGateFixture.TextOf("Typed")));
        fixture.Type("4");
        fixture.Play.Hand.PressKey(Key.Backspace);
        fixture.Play.StepFor(2.1f);
        Assert.Equal((initialSprite, ""), (ConfirmSprite, AgeGateFixture.TextOf("Typed")));
        fixture.Type("12");
        fixture.Play.StepFor(2.1f);
        Assert.NotEqual(initialSprite, ConfirmSprite);
        // Adds two digits to "12", but the 8 is ignored, because an age has at most three digits.
        fixture.Type("38");
        Assert.Equal("123", AgeGateFixture.TextOf("Typed"));
        fixture.Play.Tap("Clear");
        fixture.Type("5");
        Assert.Equal((initialSprite, "5"), (ConfirmSprite, AgeGateFixture.TextOf("Typed")));
    }

    [Fact]
    public void Clearing_a_wrong_answer_does_not_allow_a_second_attempt()
    {
        using var fixture = New();
        fixture.OpenGate(set: static builder => builder.FlowAction = "GO_TO_MIXED_AUDIENCE_AGE_GATE");
        fixture.Type("999");
        fixture.Play.Tap("Validate");
        fixture.Play.Tap("Clear");
        fixture.Type("40");
        fixture.Perform("confirm");
        Assert.Equal("Failed", fixture.Results[^1]);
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
    public void World_space_age_gate_reports_the_result_of_its_challenge(
        string kind, string settings, string steps, string expected)
    {
        using var fixture = New();
        // Every app has an event system; without it, the gate would not block touches on the objects behind its UI.
        Objects.New("Listens").Add<KUIEventSystem>();
        Objects.Copy(Resources.Load<SceneObject>("Prefabs/Cameras/GUICamera")!).Need<Camera>().IsMain = true;
        var type = kind == "YearsOld" ? "YearsAgeOldGateView" : kind + "AgeGateView";
        fixture.Write("Scenes/OldGate.scene.json", Files.At("Scenes/SequenceGate")[0].ReadText().Replace("\"name\": \"SequenceGate\"", "\"name\": \"OldGate\"")
            .Replace("\"SequenceAgeGateView\"", $"\"{type}\"{(settings.Length > 0 ? ", " : "")}{settings}{(kind == "YearsOld" ? ", \"OkButton\": \"#OK\"" : "")}")
            .Replace("{\"name\": \"Note\"", "{\"name\": \"OK\", \"template\": \"Interface/WorldKey\", \"position\": [-300, -200, -0.2]}, {\"name\": \"Note\""));
        fixture.OpenGate(set: static builder => (builder.FlowAction, builder.MaxAttempts) = ("GO_TO_OLD_GATE", 0));
        if (settings.Contains("InputLength")) Assert.Equal(3, ((IAnswerableChallenge)AgeGateFixture.Gate!.Challenge!).Answer.Length);
        foreach (var step in steps.Split(' ')) fixture.Perform(step);
        Assert.Equal((expected, "MEADOW"), (fixture.Results[^1], AgeGateFixture.CurrentViewKey));
    }

    [Theory, InlineData("GO_TO_AGE_GATE"), InlineData("GO_TO_OLD_GATE")]
    public void SaveBirthYear_works_without_an_explicit_challenge_type(string flowAction)
    {
        using var fixture = New("""{"DefaultAgeGateChallengeType": "BirthYear"}""");
        Objects.Copy(Resources.Load<SceneObject>("Prefabs/Cameras/GUICamera")!).Need<Camera>().IsMain = true;
        fixture.Write("Scenes/OldGate.scene.json", Files.At("Scenes/SequenceGate")[0].ReadText().Replace("\"SequenceGate\"", "\"OldGate\"").Replace("\"SequenceAgeGateView\"", "\"BirthYearAgeGateView\""));
        fixture.OpenGate(attempts: 1, set: builder => (builder.FlowAction, builder.SaveBirthYear) = (flowAction, true));
        fixture.Perform("2019");
        Assert.Equal(("Success", 2019), (fixture.Results[^1], SaveManager.Instance.Load("BIRTHYEAR", 0)));
    }
}
