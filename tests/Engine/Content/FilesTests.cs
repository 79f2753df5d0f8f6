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

    /// <param name="name">
    /// Signing adds the signature at the end of a Windows library. Other files that are too long belong to an older
    /// version.
    /// </param>
    [Theory]
    [InlineData("SDL3.dll", "library and signature", true)]
    [InlineData("SDL3.dll", "libra", false)]
    [InlineData("Hello.txt", "library and signature", false)]
    public void Packaged_program_accepts_libraries_that_were_signed_after_packaging(
        string name,
        string text,
        bool isAccepted)
    {
        using var content = new TestContent();
        AppContext.SetData("PackedFiles", "1");
        try
        {
            content.Write("Files.txt", $"7 libraries/{name}\n7");                // the list itself may be incomplete
            content.Write($"libraries/{name}", text);
            Assert.Equal(isAccepted, Files.AreWhole);
        }
        finally
        {
            AppContext.SetData("PackedFiles", null);
        }
    }

    [Fact]
    public void Packaged_program_ignores_incomplete_files_and_files_of_an_older_version()
    {
        using var content = new TestContent();
        AppContext.SetData("PackedFiles", "3");
        try
        {
            content.Write("Files.txt", "3 b/Texts/Hello.txt\n3 b/Texts\\New.txt\n0 b/Texts/Empty.txt\n");           // a package that was built on Windows lists some folders with a backslash
            content.Write("a/Texts/Hello.txt", "old");
            content.Write("b/Texts/Hello.txt", "new");
            content.Write("b/Texts/Empty.txt", "");
            Assert.False(Files.AreWhole);                    // a leftover file must not hide that a new one is missing
            content.Write("b/Texts/New.txt", "ne");
            Assert.False(Files.AreWhole);
            Assert.Equal(["b/Texts/New.txt"], Files.FindMissing());
            // An incomplete file must not be found: loading an incomplete library would crash the program.
            Assert.Empty(Files.At("Texts/New"));
            content.Write("b/Texts/New.txt", "new");
            Assert.True(Files.AreWhole);
            Assert.Equal("new", Assert.Single(Files.At("Texts/Hello")).ReadText());
        }
        finally
        {
            AppContext.SetData("PackedFiles", null);
        }
    }
}
