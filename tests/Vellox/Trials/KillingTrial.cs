using System.Diagnostics;
using System.Globalization;

namespace Kestry.Vellox.Tests.Trials;

/// <summary>
/// "dotnet test tests/Vellox -c Release --filter Length=Trial" takes half an hour, and "./test" leaves it out. A program that is played is killed at any
/// moment, again and again, and each time the next one has the gifts and points, what a parent has chosen, and how far the lessons are.
/// </summary>
[Trait("Length", "Trial")]
public sealed class KillingTrial(Xunit.Abstractions.ITestOutputHelper told)
{
    /// <param name="At">By the clock of the program that has told it.</param>
    private sealed record Fact(string What, string How, double At);

    private const int Lives = 50;
    private const double Grace = 1;                         // seconds: a quarter between two savings, the rest for a busy disk

    [Theory, InlineData(1), InlineData(2), InlineData(3), InlineData(4)]
    public void Whoever_pulls_the_plug_finds_everything_as_it_was(int seed)
    {
        var whim = new Random(seed);
        var folder = Directory.CreateTempSubdirectory("killed-");
        List<Fact> before = [];
        double longest = 0;
        for (int life = 0; life < Lives; life++)
        {
            var heard = new List<Fact>();
            using var player = KilledGameProcess.Start(folder.FullName, seed * Lives + life);
            try
            {
                player.OutputDataReceived += (_, line) =>
                {
                    if (line.Data?.Split(": ") is not [var what, var how, var at]) return;
                    lock (heard) heard.Add(new(what, how, double.Parse(at, CultureInfo.InvariantCulture)));
                };
                player.BeginOutputReadLine();
                for (var patience = Stopwatch.StartNew(); !Hears(KilledGameProcess.Plays); Wait(0.02)) Assert.False(player.HasExited || patience.Elapsed.TotalSeconds > 240, $"life {life} did not begin");
                Dictionary<string, string> found;
                lock (heard) found = heard.TakeWhile(static fact => fact.What != KilledGameProcess.Plays).ToDictionary(static fact => fact.What, static fact => fact.How);
                foreach (var what in before.Select(static fact => fact.What).Where(static what => what != KilledGameProcess.Time).Distinct())
                {
                    var how = found.GetValueOrDefault(what);
                    int at = before.FindLastIndex(fact => fact.What == what && fact.How == how);
                    if (at < 0 && what == "points" && how is not null) continue;             // written before it could be told
                    if (before.Find(fact => fact.What == what && before.IndexOf(fact) > at) is not { } lost) continue;
                    double age = before[^1].At - lost.At;
                    longest = Math.Max(longest, age);
                    Assert.True(age < Grace, $"after {life} lives {what} is {how}, though it had been {lost.How} for {age:0.00} s");
                }
                Wait(whim.NextDouble() * 8);
                Assert.False(player.HasExited, $"life {life} ended by itself");
            }
            finally
            {
                player.Kill();
            }
            player.WaitForExit();
            before = [.. heard.Where(static fact => fact.What != KilledGameProcess.Plays)];

            bool Hears(string what)
            {
                lock (heard) return heard.Exists(fact => fact.What == what);
            }
        }
        told.WriteLine($"{Lives} lives; what was lost had been so for {longest:0.00} s at most");
        folder.Delete(recursive: true);
    }

#pragma warning disable RS0030 // it watches another process
    private static void Wait(double seconds) => System.Threading.Thread.Sleep((int)(seconds * 1000));
#pragma warning restore RS0030
}
