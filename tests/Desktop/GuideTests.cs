using System.Diagnostics;
using System.Text.RegularExpressions;

namespace Desktop.Tests;

/// <summary>Builds the app from the guide "tests/Pairs/README.md", because readers copy it line by line.</summary>
public sealed partial class GuideTests : IDisposable
{
    private static readonly string repository = Path.GetFullPath(Path.Combine(Files.Root, ".."));
    private static readonly string[] folders = [FullPath("src/Cellar"), FullPath("tests/Cellar")];

    /// <summary>Finds the steps of the guide: a new file, lines to insert below an existing one, or a file or folder to copy.</summary>
    [GeneratedRegex(@"^`(?<path>[^`\n]+/[^`\n]+)`(, below `(?<above>[^`\n]+)`)?[^\n]*\n```\w+\n(?<text>.+?)```|^cp (-r )?(?<from>\S+) (?<to>\S+)", RegexOptions.Multiline | RegexOptions.Singleline | RegexOptions.ExplicitCapture)]
    private static partial Regex Steps { get; }

    public GuideTests() => Dispose();                       // a cancelled run may have left files behind

    public void Dispose()
    {
        foreach (var folder in folders)
            if (Directory.Exists(folder)) Directory.Delete(folder, recursive: true);
    }

    [Fact]
    public void App_built_with_the_guide_passes_its_tests()
    {
        // Renames the app in the guide, because no existing app is called "Cellar".
        var guide = File.ReadAllText(FullPath("tests/Pairs/README.md")).Replace("Hello", "Cellar").Replace("hello", "cellar").Replace("HELLO", "CELLAR");
        foreach (Match step in Steps.Matches(guide))
            if (step.Groups["from"].Success) Copy(FullPath(step.Groups["from"].Value), FullPath(step.Groups["to"].Value));
            else Write(FullPath(step.Groups["path"].Value), step.Groups["above"].Value, step.Groups["text"].Value);

        using var tests = Process.Start(new ProcessStartInfo("dotnet", ["test", folders[1], "-c", "Release", "-nodeReuse:false"])
        {
            RedirectStandardOutput = true, Environment = { ["DOTNET_CLI_UI_LANGUAGE"] = "en" }
        })!;
        var output = tests.StandardOutput.ReadToEnd();
        tests.WaitForExit();
        Assert.True(tests.ExitCode == 0 && output.Contains("Passed!"), output);
    }

    private static string FullPath(string path) => Path.Combine(repository, path);

    private static void Write(string file, string above, string text)
    {
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        if (above.Length == 0)
        {
            File.WriteAllText(file, text);
            return;
        }
        var original = File.ReadAllText(file);
        int index = original.IndexOf('\n', original.IndexOf(above, StringComparison.Ordinal)) + 1;
        File.WriteAllText(file, original.Insert(index, text));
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
