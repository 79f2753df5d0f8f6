namespace Engine;

/// <summary>Content of a test's own, in rooms, in place of the game's.</summary>
public sealed class TestContent : IDisposable
{
    private readonly string usual = Files.Root;

    public string Path { get; } = Directory.CreateTempSubdirectory().FullName;

    public TestContent() => Files.Root = Path;

    /// <summary>The game's own rooms stand beside those of the test.</summary>
    public TestContent IncludeGameContent()
    {
        foreach (var room in Directory.GetDirectories(usual)) Directory.CreateSymbolicLink(System.IO.Path.Combine(Path, System.IO.Path.GetFileName(room)), room);
        Files.Root = Path;
        return this;
    }

    public void Write(string path, string text)
    {
        var full = System.IO.Path.Combine(Path, path);
        Directory.CreateDirectory(System.IO.Path.GetDirectoryName(full)!);
        File.WriteAllText(full, text);
        Files.Root = Path;                                  // look it up anew
    }

    public void Dispose()
    {
        Files.Root = usual;
        foreach (var room in Directory.GetDirectories(Path))
            if (new DirectoryInfo(room).LinkTarget is not null) Directory.Delete(room);      // the link, not what lies behind it
        Directory.Delete(Path, true);
    }
}
