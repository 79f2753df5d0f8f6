using System.Diagnostics;
using System.Text.RegularExpressions;

namespace Playthrough.Tests;

/// <summary>The benchmarks and the Gallery also play the game.</summary>
public sealed partial class ToolTests : IDisposable
{
    private const string Pictures =
        "go=SaltmereBay tap=Tansy 1 hold=0.6,0.4 1 lift stand=-12,3 after=Tansy film=0.1 close=3 photo " +
        "hide=Controls photo gift=Decor_Globe 2 back 1 photo tap=Stay weigh";
    private const string Sounds = "go=Beach record play=4";

    private readonly string _folder = Directory.CreateTempSubdirectory("tools-").FullName;

    public void Dispose() => Directory.Delete(_folder, recursive: true);

    /// <summary>Finds the steps in the summary of <c>Visit</c>, such as "tap=Play".</summary>
    [GeneratedRegex("(?<=/// <item>.*)\"([a-z]+)[=\"]")]
    private static partial Regex Steps { get; }

    [Fact]
    public void All_benchmarks_work() => Run("bench", "bench", "--once");

    [Theory, InlineData("visit.jpg", Pictures), InlineData("visit.wav", Sounds)]
    public void Gallery_visits_the_game(string file, string steps)
    {
        var path = Path.Combine(_folder, file);
        Run("tests/Gallery", "Gallery", "visit", path, "--does", steps);
        Assert.True(new FileInfo(path).Length > 50_000, $"{file} is empty");
    }

    [Fact]
    public void Visits_contain_each_step_that_the_Gallery_lists()
    {
        var list = File.ReadAllText(Path.Combine(GameProcess.FindRoot(), "tests/Gallery/Visit.cs"));
        string[] tested = [.. $"{Pictures} {Sounds}".Split(' ').Select(static step => step.Split('=')[0])];
        Assert.Empty(Steps.Matches(list).Select(static step => step.Groups[1].Value).Except(tested));
    }

    /// <summary>Runs a tool on a virtual display, for at most 20 minutes.</summary>
    /// <remarks>The benchmark of the startup may have to build the game first.</remarks>
    private void Run(string project, string name, params string[] arguments)
    {
        using var display = new VirtualDisplay(1280, 720, _folder, hasTouchScreen: false);
        var program = AppContext.BaseDirectory.Replace("tests/Playthrough", project) + $"{name}.dll";
        string[] command = ["-c", "exec timeout 1200 dotnet \"$@\" 2>&1", "sh", program, .. arguments];
        using var tool = Process.Start(new ProcessStartInfo("sh", command)
        {
            RedirectStandardOutput = true, Environment = { ["DISPLAY"] = display.Name }
        })!;
        var output = tool.StandardOutput.ReadToEnd();
        tool.WaitForExit();
        Assert.True(tool.ExitCode == 0, output);
    }
}
