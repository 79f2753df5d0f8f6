using System.Diagnostics;
using System.Globalization;

namespace Kestry.Vellox.Tests.Trials;

/// <summary>
/// Kills the game at random moments, again and again. Each time, the next run must still have the items, the points,
/// the settings and the progress in the tutorials. This takes half an hour, so it only runs on request:
/// "dotnet test tests/Vellox -c Release --settings tests/Trials.runsettings".
/// </summary>
[Trait("Length", "Trial")]
public sealed class KillingTrial(Xunit.Abstractions.ITestOutputHelper output)
{
    /// <param name="Time">The game time of the process that has reported the value.</param>
    private sealed record Report(string Name, string Value, double Time);

    private const int Runs = 50;
    // The game saves every quarter of a second; the rest is a reserve for a busy disk.
    private const double MaxLossSeconds = 1;

    [Theory, InlineData(1), InlineData(2), InlineData(3), InlineData(4)]
    public void Killed_game_loses_no_more_than_one_second_of_progress(int seed)
    {
        var random = new Random(seed);
        var folder = Directory.CreateTempSubdirectory("killed-");
        List<Report> before = [];
        double maxLoss = 0;
        for (int run = 0; run < Runs; run++)
        {
            var reports = new List<Report>();
            using var game = KilledGameProcess.Start(folder.FullName, seed * Runs + run);
            try
            {
                game.OutputDataReceived += (_, line) =>
                {
                    if (line.Data?.Split(": ") is not [var name, var value, var time]) return;
                    lock (reports) reports.Add(new(name, value, double.Parse(time, CultureInfo.InvariantCulture)));
                };
                game.BeginOutputReadLine();
                for (var stopwatch = Stopwatch.StartNew(); !HasReported(KilledGameProcess.Started); Wait(0.02))
                {
                    bool hasFailed = game.HasExited || stopwatch.Elapsed.TotalSeconds > 240;
                    Assert.False(hasFailed, $"run {run} did not start");
                }
                Dictionary<string, string> savedValues;
                lock (reports)
                {
                    var saved = reports.TakeWhile(static report => report.Name != KilledGameProcess.Started);
                    savedValues = saved.ToDictionary(static report => report.Name, static report => report.Value);
                }
                var names = before.Select(static report => report.Name).Distinct();
                foreach (var name in names.Where(static name => name != KilledGameProcess.Time))
                {
                    var value = savedValues.GetValueOrDefault(name);
                    int index = before.FindLastIndex(report => report.Name == name && report.Value == value);
                    // The points were saved, but the game was killed before it reported them.
                    if (index < 0 && name == "points" && value is not null) continue;
                    var lost = before.Find(report => report.Name == name && before.IndexOf(report) > index);
                    if (lost is null) continue;
                    double age = before[^1].Time - lost.Time;
                    maxLoss = Math.Max(maxLoss, age);
                    Assert.True(age < MaxLossSeconds, $"After run {run}, {name} is {value}, although it had been {lost.Value} for {age:0.00} s");
                }
                Wait(random.NextDouble() * 8);
                Assert.False(game.HasExited, $"run {run} ended by itself");
            }
            finally
            {
                game.Kill();
            }
            game.WaitForExit();
            before = [.. reports.Where(static report => report.Name != KilledGameProcess.Started)];

            bool HasReported(string name)
            {
                lock (reports) return reports.Exists(report => report.Name == name);
            }
        }
        output.WriteLine($"{Runs} runs; changes that were lost were at most {maxLoss:0.00} s old");
        folder.Delete(recursive: true);
    }

#pragma warning disable RS0030 // waits for another process
    private static void Wait(double seconds) => System.Threading.Thread.Sleep((int)(seconds * 1000));
#pragma warning restore RS0030
}
