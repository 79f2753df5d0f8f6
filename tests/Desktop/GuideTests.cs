using System.Diagnostics;
using System.Text.RegularExpressions;

namespace Desktop.Tests;

/// <summary>
/// Builds the app from the guide "tests/Pairs/README.md", with the C# examples of "RECIPES.md", because readers copy
/// them line by line.
/// </summary>
public sealed partial class GuideTests : IDisposable
{
    private static readonly string s_repository = Path.GetFullPath(Path.Combine(Files.Root, ".."));
    private static readonly string[] s_folders = [FullPath("src/Cellar"), FullPath("tests/Cellar")];

    /// <summary>
    /// Finds the steps of the guide: a new file, lines to insert below an existing one, or a file or folder to copy.
    /// There may be a blank line between the path of a file and its code block.
    /// </summary>
    [GeneratedRegex(@"^`(?<path>[^`\n]+/[^`\n]+)`(, below `(?<above>[^`\n]+)`)?[^\n]*\n\n?```\w+\n(?<text>.+?)```|^cp (-r )?(?<from>\S+) (?<to>\S+)", RegexOptions.Multiline | RegexOptions.Singleline | RegexOptions.ExplicitCapture)]
    private static partial Regex Steps { get; }

    /// <summary>A C# example can begin with using directives, continue with statements, and end with types.</summary>
    [GeneratedRegex(@"```csharp\n(?<usings>(using [\w.]+;\n)*)(?<statements>.*?)(?<types>^(public|///).*?)?^```", RegexOptions.Multiline | RegexOptions.Singleline | RegexOptions.ExplicitCapture)]
    private static partial Regex Examples { get; }

    public GuideTests() => Dispose();                       // a cancelled run may have left files behind

    public void Dispose()
    {
        foreach (var folder in s_folders)
            if (Directory.Exists(folder)) Directory.Delete(folder, recursive: true);
    }

    [Fact]
    public void App_built_with_the_guide_passes_its_tests()
    {
        foreach (Match step in Steps.Matches(ReadGuide("README.md")))
            if (step.Groups["from"].Success) Copy(FullPath(step.Groups["from"].Value), FullPath(step.Groups["to"].Value));
            else Write(FullPath(step.Groups["path"].Value), step.Groups["above"].Value, step.Groups["text"].Value);

        int count = 0;
        foreach (Match example in Examples.Matches(ReadGuide("RECIPES.md")))
            Write(FullPath($"src/Cellar/Example{++count}.cs"), "", $$"""
                {{example.Groups["usings"]}}
                namespace Cellar;
                {{example.Groups["types"]}}
                internal sealed class Example{{count}} : Component
                {
                    public void Run()
                    {
                        {{example.Groups["statements"]}}
                    }
                }
                """);

        using var tests = Process.Start(new ProcessStartInfo("dotnet", ["test", s_folders[1], "-c", "Release", "-nodeReuse:false"])
        {
            RedirectStandardOutput = true, Environment = { ["DOTNET_CLI_UI_LANGUAGE"] = "en" }
        })!;
        var output = tests.StandardOutput.ReadToEnd();
        tests.WaitForExit();
        Assert.True(tests.ExitCode == 0 && output.Contains("Passed!"), output);
    }

    /// <summary>Renames the app in the guide, because no existing app is called "Cellar".</summary>
    private static string ReadGuide(string name) =>
        File.ReadAllText(FullPath("tests/Pairs/" + name)).Replace("Hello", "Cellar").Replace("hello", "cellar").Replace("HELLO", "CELLAR");

    private static string FullPath(string path) => Path.Combine(s_repository, path);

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
