using Kestry.AgeGates;

namespace Kestry.Tests.Parents.AgeGates;

public sealed class RandomAgeGateTapTests
{
    /// <summary>
    /// Simulates a child who can't read. Half of the taps hit a key, the others any point. When the gate closes, the
    /// child opens it again.
    /// </summary>
    [Theory]
    [InlineData(1)]
    [InlineData(2)]
    [InlineData(3)]
    [InlineData(4)]
    [InlineData(5)]
    [InlineData(6)]
    public void Random_taps_do_not_pass_the_gate_within_two_minutes(int seed)
    {
        using var fixture = new AgeGateFixture();
        var start = new DateTime(2026, 6, 1, 12, 0, 0, DateTimeKind.Utc);
        Clock.CalendarSource = () => start.AddDays(seed).AddSeconds(Clock.UnscaledTime);
        var random = new Random(seed);
        int answers = 0;
        while (Clock.UnscaledTime < 120)
        {
            if (AgeGateFixture.CurrentViewKey != "AGE_GATE") fixture.OpenGate();
            var key = Objects.Find("Key" + random.Next(10));
            bool hitsKey = key is not null && random.Next(2) == 0;
            fixture.Play.Hand.Tap(hitsKey ? Play.PointOf(key!) : new(random.Next(1280), random.Next(720)));
            fixture.Play.StepFor(0.2f);
            fixture.Settle();
            answers = fixture.Events.Count(static line => line.StartsWith("AttemptGate", StringComparison.Ordinal));
        }
        Assert.True(answers > 5, $"the child has given only {answers} answers");
        Assert.DoesNotContain("succeeded", fixture.Results);
        fixture.OpenGate();                                           // an adult can still pass
        fixture.Play.StepFor(1);
        fixture.Perform("right");
        Assert.Equal("Success", fixture.Results[^1]);
    }

    /// <summary>
    /// Simulates children who tap a random shirt again and again, also during the pauses, and always open the gate
    /// again.
    /// </summary>
    [Fact]
    public void Random_taps_need_many_minutes_on_average_to_pass_the_exit_gate()
    {
        const int children = 16;
        double seconds = 0;
        for (int seed = 0; seed < children; seed++)
        {
            using var fixture = new AgeGateFixture();
            var start = new DateTime(2026, 6, 1, 12, 0, 0, DateTimeKind.Utc);
            Clock.CalendarSource = () => start.AddDays(seed).AddSeconds(Clock.UnscaledTime);
            var random = new Random(seed);
            while (!fixture.Results.Contains("succeeded"))
            {
                if (AgeGateFixture.CurrentViewKey != "AGE_GATE") fixture.OpenGate(AgeGateChallengeType.ExitGate);
                fixture.Play.Hand.Tap(Play.PointOf(Objects.Find("Shirt" + random.Next(1, 10))!));
                fixture.Play.StepFor(1, 0.1f);
                fixture.Settle();
            }
            seconds += Clock.UnscaledTime;
        }
        Assert.InRange(seconds / children / 60, 8, 20);
    }
}
