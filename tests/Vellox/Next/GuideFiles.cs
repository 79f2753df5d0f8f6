using System.Runtime.CompilerServices;
using System.Text.RegularExpressions;

namespace Kestry.Vellox.Tests;

/// <summary>
/// Creates the files that the guides for developers contain, so that tests can check them. In a guide, a paragraph
/// begins with the path of a file, and the text of the file follows:
/// <code>
/// `attic/Audio/Locations/Attic.asset.json`
///
/// ```json
/// </code>
/// A test creates all files of a chapter before the game starts: <c>content.Follow("Add a location", ("Attic",
/// "Cellar"))</c>.
/// </summary>
internal static partial class GuideFiles
{
    private static readonly string[] s_pages = ["content/README.md", "src/Vellox/README.md"];

    [GeneratedRegex("^`([^`\n]+/[^`\n]+)`[^\n]*\n\n```\\w+\n(.+?)^```", RegexOptions.Multiline | RegexOptions.Singleline)]
    private static partial Regex File { get; }

    /// <param name="names">
    /// Names in the guide and their replacements. Upper-case and lower-case forms are replaced, too. This avoids
    /// clashes with the files of a developer who is following the guide.
    /// </param>
    public static void Follow(
        this TestContent content, string chapter, params (string Guide, string Replacement)[] names)
    {
        var files = File.Matches(Read(chapter));
        Assert.NotEmpty(files);
        foreach (Match file in files) content.Write(Renamed(file.Groups[1].Value), Renamed(file.Groups[2].Value));

        string Renamed(string text)
        {
            foreach (var (original, replacement) in names)
            {
                text = text.Replace(original, replacement);
                text = text.Replace(original.ToUpperInvariant(), replacement.ToUpperInvariant());
                text = text.Replace(original.ToLowerInvariant(), replacement.ToLowerInvariant());
            }
            return text;
        }
    }

    private static string Read(string chapter, [CallerFilePath] string sourceFile = "")
    {
        var root = Path.Combine(Path.GetDirectoryName(sourceFile)!, "../../..");
        var chapters = s_pages.SelectMany(page => System.IO.File.ReadAllText(Path.Combine(root, page)).Split("\n## "));
        return Assert.Single(chapters, text => text.StartsWith(chapter + "\n", StringComparison.Ordinal));
    }
}
