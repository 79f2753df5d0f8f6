using System.Text.RegularExpressions;
using Kestry.AgeGates;
using Kestry.Analytics;
using Kestry.Flow;
using Kestry.Platforms;
using Kestry.TouchInput;
using Kestry.UI;

namespace Kestry.Tests.Parents.AgeGates;

/// <summary>Opens age gates over another view, the meadow.</summary>
internal sealed class AgeGateFixture : IEventHandler, IDisposable
{
    private readonly TestContent _content = new TestContent().IncludeGameContent();

    public AgeGateFixture(string? document = null)
    {
        _content.Write("test/XML/Flow.xml", """
            <flow>
                <view key="MEADOW" name="Meadow"/> <view key="SHOP" name="Shop" defaultAction="CLOSE"/> <view key="OLD_GATE" name="OldGate" base="AGE_GATE"/>
                <action key="GO_TO_SHOP" view="SHOP" popup="true"/> <action key="LEAVE" view="SHOP"/> <action key="GO_TO_OLD_GATE" view="OLD_GATE" popup="true"/>
            </flow>
            """);
        foreach (var name in (string[])["Meadow", "Shop"]) _content.Write($"test/Scenes/{name}.scene.json", $$"""{"objects": [{"name": "{{name}}", "components": [{"type": "View"}]}]}""");
        AgeGateInitializer.OnApplicationLaunch();
        AgeGateInitializer.Configuration!.LoadFromJsonString(document);
        KestryTelemetry.AddEventHandler(this);
        TouchManager.PrewarmInstance();
        FlowManager.Instance.BackButton = BackButton.Create();
        FlowManager.Instance.Launch("XML/Flow", "MEADOW");
        Settle();
    }

    public Play Play { get; } = new();
    /// <summary>The names of the events that the builder has raised, such as "opened".</summary>
    /// <remarks>When the gate closes, the result is added, such as "Success".</remarks>
    public List<string> Results { get; } = [];
    public List<string> Events { get; } = [];

    public void Dispose()
    {
        Play.Dispose();
        _content.Dispose();
    }

    public void Write(string path, string text) => _content.Write("test/" + path, text);

    void IEventHandler.OnEventLogged(string eventName, Dictionary<string, string>? parameters, bool isLogged) =>
        Events.Add(eventName + string.Concat(parameters?.Select(static p => $" {p.Key}={p.Value}") ?? []));

    public static AgeGate? Gate => Objects.FindActive<AgeGate>().FirstOrDefault();
    public static string? CurrentViewKey => FlowManager.Instance.CurrentViewNode?.Key;
    public static string TextOf(string name) => Objects.Find(name)?.Get<KUIText>()?.Value ?? "";

    /// <summary>Waits until the flow has finished opening and closing views.</summary>
    public void Settle()
    {
        Play.Step();
        Play.StepUntil(static () => !FlowManager.Instance.IsBusy, seconds: 5);
        Play.StepFor(0.15f);                                // no player taps sooner after a view has opened
    }

    public AgeGateBuilder OpenGate(
        AgeGateChallengeType type = AgeGateChallengeType.Default,
        int attempts = 2,
        string location = "",
        Action<AgeGateBuilder>? set = null)
    {
        var builder = new AgeGateBuilder { ChallengeType = type, MaxAttempts = attempts };
        builder.Opened += () => Results.Add("opened");
        builder.Succeeded += () => Results.Add("succeeded");
        builder.Failed += () => Results.Add("failed");
        builder.Cancelled += () => Results.Add("cancelled");
        builder.Closed += result => Results.Add(result.ToString());
        if (location.Length > 0) builder.FlowParameters[AgeGateParameters.FiringLocation] = location;
        set?.Invoke(builder);
        Assert.True(builder.ShowAgeGate());
        Settle();
        return builder;
    }

    /// <summary>
    /// Answers "right" or "wrong", taps "close", "confirm", "ok" or "around" the gate, presses the "back" button, or
    /// types digits.
    /// </summary>
    public void Perform(string what)
    {
        switch (what)
        {
            case "right" or "wrong": Answer(what == "right"); break;
            case "close": Play.Tap(Objects.Find("Close") is not null ? "Close" : "Back"); break;
            case "around": Play.Hand.Tap(new(20, 20)); break;
            case "back": Play.Hand.PressKey(Key.Escape); break;
            case "confirm": Play.Tap("Validate"); break;
            case "ok": Play.Tap("OK"); break;
            default: Type(what); break;
        }
        Play.StepFor(1.1f);                                  // while the result is shown
        Settle();
    }

    /// <summary>
    /// Taps each digit once. If the first two are the same, there is a pause between them, because they would count as
    /// a double click.
    /// </summary>
    public void Type(string digits)
    {
        for (int i = 0; i < digits.Length; i++)
        {
            if (i == 1 && digits[1] == digits[0]) Play.StepFor(1);
            Play.Tap("Key" + digits[i]);
        }
    }

    private void Answer(bool isCorrect)
    {
        if (Gate!.Challenge is not (ShapeChallenge or ExitGateChallenge))
        {
            var answer = ((IAnswerableChallenge)Gate.Challenge!).Answer;
            Type(isCorrect ? answer : Regex.Replace(answer, "[0-9]", static digit => digit.Value == "1" ? "2" : "1"));
            return;
        }
        var image = Gate.Challenge is ExitGateChallenge exit ? exit.Answer : ((ShapeChallenge)Gate.Challenge).Answer;
        var buttons = Objects.FindActive<AgeGateViewUi>().Single().ShownButtons;
        var tapped = buttons.First(button => button.Text!.Value == image == isCorrect);
        Play.Hand.Tap(Play.PointOf(tapped.Object));
    }
}
