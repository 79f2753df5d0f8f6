using System.Diagnostics;
using System.Text.RegularExpressions;

namespace Desktop.Tests;

/// <summary>The app in "tests/Pairs/README.md", which others copy line by line.</summary>
public sealed partial class GuideTests : IDisposable
{
    private static readonly string repository = Path.GetFullPath(Path.Combine(Files.Root, ".."));
    private static readonly string[] folders = [At("src/Cellar"), At("tests/Cellar")];

    /// <summary>A file, or only the lines that go below one of its own; or something to be copied.</summary>
    [GeneratedRegex(@"^`(?<path>[^`\n]+/[^`\n]+)`(, below `(?<above>[^`\n]+)`)?[^\n]*\n```\w+\n(?<text>.+?)```|^cp (-r )?(?<from>\S+) (?<to>\S+)", RegexOptions.Multiline | RegexOptions.Singleline | RegexOptions.ExplicitCapture)]
    private static partial Regex Steps { get; }

    public GuideTests() => Dispose();                        // a run that was killed may have left some

    public void Dispose()
    {
        foreach (var folder in folders)
            if (Directory.Exists(folder)) Directory.Delete(folder, recursive: true);
    }

    [Fact]
    public void Whoever_follows_it_has_an_app_and_its_tests_are_green()
    {
        // Nobody has an app of that name.
        var guide = File.ReadAllText(At("tests/Pairs/README.md")).Replace("Hello", "Cellar").Replace("hello", "cellar").Replace("HELLO", "CELLAR");
        foreach (Match step in Steps.Matches(guide))
            if (step.Groups["from"].Success) Copy(At(step.Groups["from"].Value), At(step.Groups["to"].Value));
            else Write(At(step.Groups["path"].Value), step.Groups["above"].Value, step.Groups["text"].Value);

        using var tests = Process.Start(new ProcessStartInfo("dotnet", ["test", folders[1], "-c", "Release", "-nodeReuse:false"])
        {
            RedirectStandardOutput = true, Environment = { ["DOTNET_CLI_UI_LANGUAGE"] = "en" }
        })!;
        var told = tests.StandardOutput.ReadToEnd();
        tests.WaitForExit();
        Assert.True(tests.ExitCode == 0 && told.Contains("Passed!"), told);
    }

    private static string At(string path) => Path.Combine(repository, path);

    private static void Write(string file, string above, string text)
    {
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        if (above.Length == 0)
        {
            File.WriteAllText(file, text);
            return;
        }
        var there = File.ReadAllText(file);
        int place = there.IndexOf('\n', there.IndexOf(above, StringComparison.Ordinal)) + 1;
        File.WriteAllText(file, there.Insert(place, text));
    }

    private static void Copy(string from, string folder)
    {
        var copy = Path.Combine(folder, Path.GetFileName(from));
        if (File.Exists(from))
        {
            Directory.CreateDirectory(folder);
            File.Copy(from, copy);
            return;
        }
        Directory.CreateDirectory(copy);
        foreach (var file in Directory.GetFiles(from)) Copy(file, copy);
    }
}
