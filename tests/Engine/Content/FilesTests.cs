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

    [Fact]
    public void Packaged_program_ignores_files_of_an_older_version_in_its_folder()
    {
        using var content = new TestContent();
        AppContext.SetData("PackedFiles", "2");
        try
        {
            content.Write("Files.txt", "b/Texts/Hello.txt\nb/Texts\\New.txt\n");           // a package that was built on Windows lists some folders with a backslash
            content.Write("a/Texts/Hello.txt", "old");
            content.Write("b/Texts/Hello.txt", "new");
            Assert.False(Files.AreWhole);                    // a leftover file must not hide that a new one is missing
            content.Write("b/Texts/New.txt", "");
            Assert.True(Files.AreWhole);
            Assert.Equal("new", Assert.Single(Files.At("Texts/Hello")).ReadText());
        }
        finally
        {
            AppContext.SetData("PackedFiles", null);
        }
    }
}
