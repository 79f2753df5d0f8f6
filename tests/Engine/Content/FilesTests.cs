namespace Engine.Tests;

public sealed class FilesTests
{
    [Fact]
    public void Packaged_program_detects_missing_content_files()
    {
        using var content = new TestContent();
        AppContext.SetData("PackedFiles", "2");
        try
        {
            content.Write("a/Texts/Hello.txt", "");
            Assert.False(Files.AreWhole);
            content.Write("b/Texts/Hello.txt", "");
            Assert.True(Files.AreWhole);
        }
        finally
        {
            AppContext.SetData("PackedFiles", null);
        }
    }
}
