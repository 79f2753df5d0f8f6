using System.Text.RegularExpressions;

namespace Desktop.Tests;

/// <summary>Each developer guide lists the folders that contain other namespaces than their own.</summary>
public sealed partial class NamespaceTests
{
    private static readonly string s_sources = Path.GetFullPath(Path.Combine(Files.Root, "../src"));

    /// <summary>Finds rows such as "| `Sound` | `Kestry.Vellox.Audio` |".</summary>
    [GeneratedRegex(@"^\| (`\w+`(?:, `\w+`)*) \| (`Kestry[\w.]*`.*) \|$", RegexOptions.Multiline)]
    private static partial Regex Rows { get; }

    [GeneratedRegex(@"^namespace ([\w.]+)", RegexOptions.Multiline)]
    private static partial Regex Namespaces { get; }

    [Theory, InlineData("Kestry", "Kestry/README.md", "Kestry"), InlineData("Vellox", "README.md", "Kestry.Vellox")]
    public void Namespaces_match_their_folder_or_the_table_in_the_guide(string project, string guide, string root)
    {
        var text = File.ReadAllText(Path.Combine(s_sources, guide));
        var listed = Rows.Matches(text[text.IndexOf("# Find a namespace")..]).SelectMany(ParseRow).ToArray();
        var found = Directory.GetDirectories(Path.Combine(s_sources, project)).SelectMany(FindNamespaces).ToArray();
        Assert.NotEmpty(listed);
        Assert.DoesNotContain(found, file => !IsOwn(file) && !Array.Exists(listed, row => Covers(row, file)));
        Assert.DoesNotContain(listed, row => !Array.Exists(found, file => Covers(row, file)));

        bool IsOwn((string Folder, string Name) file) => $"{file.Name}.".StartsWith($"{root}.{file.Folder}.");

        // A listed namespace stands for those within it, too, but that of the whole project only for itself.
        bool Covers((string Folder, string Name) row, (string Folder, string Name) file) =>
            row == file || row.Folder == file.Folder && row.Name != root && file.Name.StartsWith($"{row.Name}.");
    }

    private static IEnumerable<(string Folder, string Name)> ParseRow(Match row) =>
        from folder in row.Groups[1].Value.Split(", ")
        from name in row.Groups[2].Value.Split(", ")
        select (folder.Trim('`'), name.Trim('`'));

    private static IEnumerable<(string Folder, string Name)> FindNamespaces(string folder)
    {
        var name = Path.GetFileName(folder);
        if (name is "bin" or "obj") yield break;
        foreach (var file in Directory.EnumerateFiles(folder, "*.cs", SearchOption.AllDirectories))
            foreach (Match match in Namespaces.Matches(File.ReadAllText(file)))
                yield return (name, match.Groups[1].Value);
    }
}
