using Kestry.AgeGates;

namespace Kestry.Tests.Parents.AgeGates;

public sealed class AgeGateTelemetryTests
{
    [Fact]
    public void Age_gate_events_contain_the_properties_set_with_AddProperty()
    {
        using var fixture = new AgeGateFixture();
        AgeGateTelemetry.SetListOfInstalledApps("Beach Days,Harbour");
        AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.AppName, "Harbour");
        AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.EntryPoint, "Drawer");
        AgeGateTelemetry.OpenExitGate();
        fixture.OpenGate(AgeGateChallengeType.ExitShapeImage);
        var first = ((ExitGateChallenge)AgeGateFixture.Gate!.Challenge!).Answer;
        fixture.Perform("wrong");
        var second = ((ExitGateChallenge)AgeGateFixture.Gate!.Challenge!).Answer;
        fixture.Perform("right");
        AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.CloseReason, "done");
        AgeGateTelemetry.CloseExitGate();

        Assert.Contains("OpenExitGate entry_point=Drawer entry_point_details=Unknown app_name=Harbour hub_type=Unknown creative_name=Unknown app_currently_installed=true", fixture.Events);
        var attempts = fixture.Events.Where(static line => line.StartsWith("AttemptGate", StringComparison.Ordinal)).ToList();
        Assert.Equal(2, attempts.Count);
        Assert.Contains("gate_type=ExitShapeImage app_name=Harbour attempts=1", attempts[0]);
        Assert.EndsWith("attempt_result=Failed", attempts[0]);
        Assert.Contains("attempts=2", attempts[1]);
        Assert.EndsWith("attempt_result=Succeed", attempts[1]);
        Assert.Contains($"attempts=2 attempt1_correct_answer={first} ", fixture.Events[^1]);
        Assert.Contains($" attempt2_correct_answer={second} ", fixture.Events[^1]);
        Assert.EndsWith("close_reason=done", fixture.Events[^1]);
    }

    [Theory]
    [InlineData("Settings", "N/A")]
    [InlineData("Beach Days", "true")]
    [InlineData("Beach", "false")]
    [InlineData(null, "false")]
    public void Attempt_event_says_whether_the_app_behind_the_gate_is_installed(string? app, string expected)
    {
        using var fixture = new AgeGateFixture();
        AgeGateTelemetry.SetListOfInstalledApps("Beach Days,Harbour");
        if (app is not null) AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.AppName, app);
        AgeGateTelemetry.AttemptAgeGate(null);
        Assert.Contains($"app_name={app ?? "NotCrossPromo"} ", fixture.Events[^1]);
        Assert.Contains($"app_currently_installed={expected} ", fixture.Events[^1]);
    }

    [Fact]
    public void MixedGate_event_is_sent_once_per_installation()
    {
        using var fixture = new AgeGateFixture();
        for (int i = 0; i < 2; i++)
        {
            Kestry.AgeGates.Telemetry.TelemetryEvents.LogResult(
                "Ads", "ROOM", AgeGateChallengeType.Age, AgeGateChallengeResult.Cancelled, 1, "Map");
        }
        Assert.Equal(2, fixture.Events.Count(static line => line == "Map.AgeGate.Age.Closed Location=ROOM Age Gate Result=Closed Failed Attempts=1 Challenge Type=Age"));
        Assert.Single(fixture.Events, "MixedGate.UnderAge");
        Assert.Single(fixture.Events, "MixedGate IsUnderage=True");
    }
}
