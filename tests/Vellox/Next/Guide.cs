using System.Runtime.CompilerServices;
using System.Text.RegularExpressions;

namespace Kestry.Vellox.Tests;

/// <summary>
/// The files that the guides have others copy. In them a paragraph begins with the file's path, and its text follows:
/// <code>
/// `attic/Audio/Locations/Attic.asset.json` is its music.
///
/// ```json
/// </code>
/// A test writes those of a chapter, before the game starts: <c>content.Follow("A new place", ("Attic", "Cellar"))</c>.
/// </summary>
internal static partial class Guide
{
    [GeneratedRegex("^`([^`\n]+/[^`\n]+)`[^\n]*\n\n```\\w+\n(.+?)^```", RegexOptions.Multiline | RegexOptions.Singleline)]
    private static partial Regex File { get; }

    private static readonly string[] pages = ["content/README.md", "src/Vellox/README.md"];

    /// <param name="names">Other ones in place of the guide's, in any case, so that whoever tries it out beside the test has one of their own.</param>
    public static void Follow(this TestContent content, string chapter, params (string Guide, string Own)[] names)
    {
        var files = File.Matches(Read(chapter));
        Assert.NotEmpty(files);
        foreach (Match file in files) content.Write(Renamed(file.Groups[1].Value), Renamed(file.Groups[2].Value));

        string Renamed(string text)
        {
            foreach (var (guide, own) in names)
                text = text.Replace(guide, own).Replace(guide.ToUpperInvariant(), own.ToUpperInvariant()).Replace(guide.ToLowerInvariant(), own.ToLowerInvariant());
            return text;
        }
    }

    private static string Read(string chapter, [CallerFilePath] string here = "")
    {
        var root = Path.Combine(Path.GetDirectoryName(here)!, "../../..");
        var chapters = pages.SelectMany(page => System.IO.File.ReadAllText(Path.Combine(root, page)).Split("\n## "));
        return Assert.Single(chapters, text => text.StartsWith(chapter + "\n", StringComparison.Ordinal));
    }
}
