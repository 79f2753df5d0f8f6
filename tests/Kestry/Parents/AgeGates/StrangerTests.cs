namespace Kestry.Tests.Parents.Gate;

public sealed class StrangerTests
{
    /// <summary>Half of the time a child hits a key, otherwise anything. When the gate goes, the child taps the gear again.</summary>
    [Theory]
    [InlineData(1)]
    [InlineData(2)]
    [InlineData(3)]
    [InlineData(4)]
    [InlineData(5)]
    [InlineData(6)]
    public void Who_cannot_read_stays_outside_for_two_minutes(int seed)
    {
        using var stage = new AgeGateFixture();
        var start = new DateTime(2026, 6, 1, 12, 0, 0, DateTimeKind.Utc);
        Clock.CalendarSource = () => start.AddDays(seed).AddSeconds(Clock.UnscaledTime);
        var whim = new Random(seed);
        int judged = 0;
        while (Clock.UnscaledTime < 120)
        {
            if (AgeGateFixture.Screen != "AGE_GATE") stage.Ask();
            var key = Objects.Find("Key" + whim.Next(10));
            stage.Play.Hand.Tap(key is not null && whim.Next(2) == 0 ? Play.PointOf(key) : new(whim.Next(1280), whim.Next(720)));
            stage.Play.StepFor(0.2f);
            stage.Settle();
            judged = stage.Events.Count(static line => line.StartsWith("AttemptGate", StringComparison.Ordinal));
        }
        Assert.True(judged > 5, $"the child has only answered {judged} times");
        Assert.DoesNotContain("succeeded", stage.Results);
        stage.Ask();                                           // and a grown-up still gets in
        stage.Play.StepFor(1);
        stage.Do("right");
        Assert.Equal("Success", stage.Results[^1]);
    }
}
