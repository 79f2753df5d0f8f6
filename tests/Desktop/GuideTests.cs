using System.Diagnostics;
using System.Text.RegularExpressions;

namespace Desktop.Tests;

/// <summary>
/// Builds the app from the guide "tests/Pairs/README.md", with the C# examples of "RECIPES.md", because readers copy
/// them line by line.
/// </summary>
/// <remarks>
/// The app is created in a temporary folder, which refers to the build settings and the framework of the repository.
/// Everything is built in the temporary folder, because "tests/Playthrough" can build the framework in the repository
/// at the same time.
/// </remarks>
public sealed partial class GuideTests : IDisposable
{
    private static readonly string s_repository = Path.GetFullPath(Path.Combine(Files.Root, ".."));
    /// <summary>The build settings that an app finds above or beside its own folder.</summary>
    private static readonly string[] s_settings =
    [
        "Directory.Build.props", "Directory.Build.targets", "Directory.Packages.props",
        "src/Directory.Build.props", "src/Desktop/App.props", "tests/Directory.Build.props"
    ];

    private readonly string _folder = Directory.CreateTempSubdirectory("guide-").FullName;

    public GuideTests()
    {
        foreach (var file in s_settings) Write(file, "", $"""<Project><Import Project="{InRepository(file)}" /></Project>""");
        foreach (var file in (string[])[".editorconfig", "tests/AppPlay.cs"]) File.Copy(InRepository(file), InCopy(file));
    }

    /// <summary>
    /// Finds the steps of the guide: a new file, lines to insert below an existing one, or a file or folder to copy.
    /// There may be a blank line between the path of a file and its code block.
    /// </summary>
    [GeneratedRegex(@"^`(?<path>[^`\n]+/[^`\n]+)`(, below `(?<above>[^`\n]+)`)?[^\n]*\n\n?```\w+\n(?<text>.+?)```|^cp (-r )?(?<from>\S+) (?<to>\S+)", RegexOptions.Multiline | RegexOptions.Singleline | RegexOptions.ExplicitCapture)]
    private static partial Regex Steps { get; }

    /// <summary>A C# example can begin with using directives, continue with statements, and end with types.</summary>
    [GeneratedRegex(@"```csharp\n(?<usings>(using [\w.]+;\n)*)(?<statements>.*?)(?<types>^(public|///).*?)?^```", RegexOptions.Multiline | RegexOptions.Singleline | RegexOptions.ExplicitCapture)]
    private static partial Regex Examples { get; }

    public void Dispose() => Directory.Delete(_folder, recursive: true);

    [Fact]
    public void App_built_with_the_guide_passes_its_tests()
    {
        foreach (Match step in Steps.Matches(ReadGuide("README.md")))
            if (step.Groups["from"].Success) Copy(InRepository(step.Groups["from"].Value), InCopy(step.Groups["to"].Value));
            else Write(step.Groups["path"].Value, step.Groups["above"].Value, step.Groups["text"].Value);

        int count = 0;
        foreach (Match example in Examples.Matches(ReadGuide("RECIPES.md")))
            Write($"src/Cellar/Example{++count}.cs", "", $$"""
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

        string[] command = ["test", InCopy("tests/Cellar"), "-c", "Release", "-nodeReuse:false", "--artifacts-path", InCopy("build")];
        using var tests = Process.Start(new ProcessStartInfo("dotnet", command)
        {
            RedirectStandardOutput = true, Environment = { ["DOTNET_CLI_UI_LANGUAGE"] = "en" }
        })!;
        var output = tests.StandardOutput.ReadToEnd();
        tests.WaitForExit();
        Assert.True(tests.ExitCode == 0 && output.Contains("Passed!"), output);
    }

    /// <summary>Renames the app, because the guide promises that this is possible.</summary>
    private static string ReadGuide(string name) =>
        File.ReadAllText(InRepository("tests/Pairs/" + name)).Replace("Hello", "Cellar").Replace("hello", "cellar").Replace("HELLO", "CELLAR")
            .Replace("../Play/Play.csproj", InRepository("tests/Play/Play.csproj"));

    private static string InRepository(string path) => Path.Combine(s_repository, path);
    private string InCopy(string path) => Path.Combine(_folder, path);

    private void Write(string path, string above, string text)
    {
        var file = InCopy(path);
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
