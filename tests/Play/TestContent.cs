namespace Engine;

/// <summary>Replaces the game's content during a test.</summary>
/// <remarks>As in the game, each path begins with the name of a content folder.</remarks>
public sealed class TestContent : IDisposable
{
    private readonly string _originalRoot = Files.Root;

    public TestContent() => Files.Root = Path;

    public string Path { get; } = Directory.CreateTempSubdirectory().FullName;

    /// <summary>Adds the content folders of the game to those of the test.</summary>
    public TestContent IncludeGameContent()
    {
        foreach (var folder in Directory.GetDirectories(_originalRoot))
        {
            var link = System.IO.Path.Combine(Path, System.IO.Path.GetFileName(folder));
            Directory.CreateSymbolicLink(link, folder);
        }
        Files.Root = Path;
        return this;
    }

    public void Write(string path, string text)
    {
        var full = System.IO.Path.Combine(Path, path);
        Directory.CreateDirectory(System.IO.Path.GetDirectoryName(full)!);
        File.WriteAllText(full, text);
        Files.Root = Path;                                  // updates the list of files
    }

    public void Dispose()
    {
        Files.Root = _originalRoot;
        foreach (var folder in Directory.GetDirectories(Path))
        {
            // Delete only the link, not the folder behind it.
            if (new DirectoryInfo(folder).LinkTarget is not null) Directory.Delete(folder);
        }
        Directory.Delete(Path, true);
    }
}
