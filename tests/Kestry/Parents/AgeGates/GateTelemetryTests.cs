using Kestry.AgeGates;

namespace Kestry.Tests.Parents.Gate;

public sealed class GateTelemetryTests
{
    [Fact]
    public void What_all_sides_know_goes_with_each_event()
    {
        using var stage = new AgeGateFixture();
        AgeGateTelemetry.SetListOfInstalledApps("Beach Days,Harbour");
        AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.AppName, "Harbour");
        AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.EntryPoint, "Drawer");
        AgeGateTelemetry.OpenExitGate();
        stage.Ask(AgeGateChallengeType.ExitShapeImage);
        var first = ((ExitGateChallenge)AgeGateFixture.Gate!.Challenge!).Answer;
        stage.Do("wrong");
        var second = ((ExitGateChallenge)AgeGateFixture.Gate!.Challenge!).Answer;
        stage.Do("right");
        AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.CloseReason, "done");
        AgeGateTelemetry.CloseExitGate();

        Assert.Contains("OpenExitGate entry_point=Drawer entry_point_details=Unknown app_name=Harbour hub_type=Unknown creative_name=Unknown app_currently_installed=true", stage.Events);
        var attempts = stage.Events.Where(static line => line.StartsWith("AttemptGate", StringComparison.Ordinal)).ToList();
        Assert.Equal(2, attempts.Count);
        Assert.Contains("gate_type=ExitShapeImage app_name=Harbour attempts=1", attempts[0]);
        Assert.EndsWith("attempt_result=Failed", attempts[0]);
        Assert.Contains("attempts=2", attempts[1]);
        Assert.EndsWith("attempt_result=Succeed", attempts[1]);
        Assert.Contains($"attempts=2 attempt1_correct_answer={first} ", stage.Events[^1]);
        Assert.Contains($" attempt2_correct_answer={second} ", stage.Events[^1]);
        Assert.EndsWith("close_reason=done", stage.Events[^1]);
    }

    [Theory]
    [InlineData("Settings", "N/A")]
    [InlineData("Beach Days", "true")]
    [InlineData("Beach", "false")]
    [InlineData(null, "false")]
    public void An_attempt_says_whether_the_app_behind_the_gate_is_there(string? app, string expected)
    {
        using var stage = new AgeGateFixture();
        AgeGateTelemetry.SetListOfInstalledApps("Beach Days,Harbour");
        if (app is not null) AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.AppName, app);
        AgeGateTelemetry.AttemptAgeGate(null);
        Assert.Contains($"app_name={app ?? "NotCrossPromo"} ", stage.Events[^1]);
        Assert.Contains($"app_currently_installed={expected} ", stage.Events[^1]);
    }

    [Fact]
    public void The_age_of_the_players_is_told_once_for_each_installation()
    {
        using var stage = new AgeGateFixture();
        for (int i = 0; i < 2; i++) Kestry.AgeGates.Telemetry.TelemetryEvents.LogResult("Ads", "ROOM", AgeGateChallengeType.Age, AgeGateChallengeResult.Cancelled, 1, "Map");
        Assert.Equal(2, stage.Events.Count(static line => line == "Map.AgeGate.Age.Closed Location=ROOM Age Gate Result=Closed Failed Attempts=1 Challenge Type=Age"));
        Assert.Single(stage.Events, "MixedGate.UnderAge");
        Assert.Single(stage.Events, "MixedGate IsUnderage=True");
    }
}
