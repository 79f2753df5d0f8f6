namespace Engine;

/// <summary>Content of a test's own, in rooms, in place of the game's.</summary>
public sealed class ContentFolder : IDisposable
{
    private readonly string usual = Files.Root;

    public string Path { get; } = Directory.CreateTempSubdirectory().FullName;

    public ContentFolder() => Files.Root = Path;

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
        Directory.Delete(Path, true);
    }
}
